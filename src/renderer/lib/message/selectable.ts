import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { getIsControlMsg } from "./events.ts";
import { isMinProgrameShareMsg } from "./kinds.ts";
import { isRevoke, isSendFail } from "./state.ts";

/** Whether the message can be selected together with others. */
export const isSelectable = (message: PageMessage): boolean =>
  !isRevoke(message) &&
  !isSendFail(message) &&
  !isMinProgrameShareMsg(message) &&
  !getIsControlMsg(message.contentType);
