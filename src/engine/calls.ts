import type { CallCommands } from "../bridge/commands/calls.ts";
import { Beside, FAILED, Refusal } from "./answers.ts";
import type { Handlers } from "./context.ts";

/** The organisation holds no meetings and no calls yet: nobody is in one, and no room is open. */
export const calls: Handlers<CallCommands> = {
  "meeting/checkMeetingStatus": () => new Beside({ message: "" }, undefined),
  "meeting/fetchMeetingInfoByCode": () => {
    throw new Refusal(FAILED);
  },
  "voip/getCurrentRoom": () => {
    throw new Refusal(FAILED);
  },
  "voip/closeVoipRoom": () => {},
};
