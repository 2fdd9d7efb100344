import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { getIsControlMsg } from "./events.ts";
import { isMinProgrameShareMsg } from "./kinds.ts";
import { isRevoke, isSendFail } from "./state.ts";

/** Whether it is what somebody has said, and not a line about an event or in place of a recalled message. */
export const isSaid = (message: PageMessage): boolean => !isRevoke(message) && !getIsControlMsg(message.contentType);

/** Whether the message can be selected together with others. */
export const isSelectable = (message: PageMessage): boolean =>
  isSaid(message) && !isSendFail(message) && !isMinProgrameShareMsg(message);
