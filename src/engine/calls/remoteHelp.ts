import type { CallCommands } from "../../bridge/commands/calls.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";

type HelpCommand = "voip/sendRemoteAssistOperations" | "voip/sendRemoteAssistQuality";

export const remoteHelp: Handlers<Pick<CallCommands, HelpCommand>> = {
  "voip/sendRemoteAssistOperations": () => {
    throw new Refusal(FAILED);
  },
  "voip/sendRemoteAssistQuality": () => {
    throw new Refusal(FAILED);
  },
};
