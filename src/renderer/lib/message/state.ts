/*
 * Answers yes-or-no questions about a message from its flag bits, its send and file status and a
 * few other fields. flagRule builds the tests of single bits, and later rules combine these with
 * the kind of message. A missing message is accepted throughout, and isDownloadFailed answers true
 * for it.
 */
import { PVMergeSingleRecordType } from "../../../common/codes/call.ts";
import { MessageFlag, MessageSource } from "../../../common/codes/message.ts";
import {
  isCaboraFileMsg,
  isCommunicationMsg,
  isFileMsg,
  isImageMsg,
  isVideoMsg,
  type MessageRule,
  type SomeMessage,
} from "./kinds.ts";

/**
 * A missing flag counts as 0, so no bit is set. With flag 6, bit 2 gives true and bit 1 gives
 * false.
 */
const flagRule =
  (bit: number): MessageRule =>
  (message) =>
    ((message?.flag ?? 0) & bit) !== 0;

export const isRevoke = flagRule(MessageFlag.kIsRevoke);
export const isReceipt = flagRule(MessageFlag.kIsReceipt);
export const isMsgConfirmed = flagRule(MessageFlag.kHasConfirm);
export const isReadModeMessage = flagRule(MessageFlag.kReadModeReceipt);
export const isGroupNotice = flagRule(MessageFlag.kRoomNotice);
/** Invitations use this bit for being confirmed. */
export const isMemberInviteConfirmed = flagRule(MessageFlag.kHasRead);

const asksForReceipt = flagRule(MessageFlag.kEnterNeedReadMode);
/**
 * Stops being true as soon as the kReadModeReceipt bit is set too, even though the first bit
 * remains.
 */
export const isEnterNeedReadMode: MessageRule = (message) => asksForReceipt(message) && !isReadModeMessage(message);

/** A folder is packed first. */
export const isSending: MessageRule = (message) =>
  message?.sendStatus === "sending" || message?.sendStatus === "compressFile";
/** Received messages have no status. */
export const isUnsent: MessageRule = (message) => Boolean(message?.sendStatus) && message?.sendStatus !== "sendOk";
/**
 * Narrower than isUnsent, which is also true while a message is still being sent.
 */
export const isSendFail: MessageRule = (message) => message?.sendStatus === "sendFail";
/**
 * Only an explicit 0 counts; a message without hasRead is not unread.
 */
export const hasUnRead: MessageRule = (message) => message?.hasRead === 0;

/** A missed call. */
export const hasUnTake: MessageRule = (message) =>
  isCommunicationMsg(message) &&
  (message?.recordType === PVMergeSingleRecordType.kSingle_Record_Cancel ||
    message?.recordType === PVMergeSingleRecordType.kSingle_Record_Missed);

/**
 * Without a status the local path decides. With any status other than "failed" the answer is
 * false, even if there is no path.
 */
export const isDownloadFailed: MessageRule = (message) =>
  !message || message.fileStatus === "failed" || (!message.fileStatus && !message.fileLocalPath);

/**
 * Capital letters in the extension do not matter, and a file without an extension is no picture.
 */
export const fileMsgIsImageType: MessageRule = (message) =>
  isFileMsg(message) && ["jpg", "jpeg", "png", "gif"].includes(message?.fileExt?.toLowerCase() ?? "");

/** The sender has asked the reader for a confirmation. */
export function shouldConfirm(message: SomeMessage): boolean {
  if (!message || message.hasConfirm || message.isSelf) return false;
  // The first two are fields of the message, not the rules of similar names above. Only the
  // receipt is read from the flag bits here.
  return Boolean(message.isEnterNeedReadMode || message.isReadMode || isReceipt(message));
}

/**
 * Any value except zero or an empty one counts, whatever the result was.
 */
const hasVerdict: MessageRule = (message) => Boolean(message?.checkFileResultType);

/** Files and videos show their own progress. */
export const needShowLoding: MessageRule = (message) =>
  isSending(message) && !hasVerdict(message) && !isFileMsg(message) && !isVideoMsg(message);

export function isShowSendFailedBtn(message: SomeMessage, source: MessageSource = MessageSource.main): boolean {
  const isHistory = source === MessageSource.historyMsg || source === MessageSource.sideHistoryMsg;
  // A verdict shows the button on anybody's message, a failed sending only on one's own. Neither
  // does so in the two history views.
  return !isHistory && (hasVerdict(message) || (message?.isSelf === true && isSendFail(message)));
}

/** Kinds of messages that the side bar lists. */
export const needUpdateSideMsg: MessageRule = (message) =>
  isFileMsg(message) || isImageMsg(message) || isVideoMsg(message) || isCaboraFileMsg(message);
