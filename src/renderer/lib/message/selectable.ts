import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { getIsControlMsg } from "./events.ts";
import { isMinProgrameShareMsg } from "./kinds.ts";
import { isRevoke, isSendFail } from "./state.ts";

/** Whether it can be one of several messages that something is done with. */
export const isSelectable = (message: PageMessage): boolean =>
  !isRevoke(message) &&
  !isSendFail(message) &&
  !isMinProgrameShareMsg(message) &&
  !getIsControlMsg(message.contentType);
