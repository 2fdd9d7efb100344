import type { CallCommands } from "../../bridge/commands/calls.ts";
import { Beside, FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";

/** The organisation holds no meetings yet: nobody is in one. */
export const meetings: Handlers<Pick<CallCommands, "meeting/checkMeetingStatus" | "meeting/fetchMeetingInfoByCode">> = {
  "meeting/checkMeetingStatus": () => new Beside({ message: "" }, undefined),
  "meeting/fetchMeetingInfoByCode": () => {
    throw new Refusal(FAILED);
  },
};
