import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { getIsControlMsg } from "./events.ts";
import { isMeetingInviteMsg, isMeetingMsg, isMinProgrameShareMsg } from "./kinds.ts";
import { isRevoke, isSendFail } from "./state.ts";

/** Whether the message can be selected together with others. */
export const isSelectable = (message: PageMessage): boolean =>
  !isRevoke(message) &&
  !isSendFail(message) &&
  !isMinProgrameShareMsg(message) &&
  // Who is asked to a meeting is known to the meeting: its cards are sent from there.
  !isMeetingMsg(message) &&
  !isMeetingInviteMsg(message) &&
  !getIsControlMsg(message.contentType);
