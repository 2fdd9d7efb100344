import type { PageForwardedMessage } from "../../../bridge/pageMessage.ts";
import { LARGEST_OUTSIDE, MB } from "../../../common/limits.ts";
import { t } from "../translator.ts";
import {
  isCaboraFileMsg,
  isCommunicationMsg,
  isFileMsg,
  isForwardMsg,
  isMeetingInviteMsg,
  isMeetingMsg,
  isNotaroMsg,
  isP2pFile,
  isPersonalCardMsg,
  isRedPacket,
  isVideoMsg,
  isVoiceMsg,
  type SomeMessage,
} from "./kinds.ts";
import { formatMsgItem } from "./records.ts";

/** Passed by the caller, because these functions do not ask the host. */
type IsFileExist = (path: string | undefined) => boolean;

export function canForwardMsg(message: SomeMessage, isFileExist: IsFileExist): boolean {
  return (
    canPastDragBlueMsg(message) &&
    !isVoiceMsg(message) &&
    !isCommunicationMsg(message) &&
    !isMeetingMsg(message) &&
    !isMeetingInviteMsg(message) &&
    !isP2pFileAndNotExist(message, isFileExist)
  );
}

export function isP2pFileAndNotExist(message: SomeMessage, isFileExist: IsFileExist): boolean {
  return isP2pFile(message) && !isFileExist(message?.fileLocalPath);
}

export function isP2pFileExist(message: SomeMessage, isFileExist: IsFileExist): boolean {
  return isP2pFile(message) && isFileExist(message?.fileLocalPath);
}

/** Whether it can be among several messages that are pasted into the text box. */
export function canPastDragBlueMsg(message: SomeMessage): boolean {
  return !isPersonalCardMsg(message) && !isRedPacket(message);
}

/** Why a message cannot be sent to other companies; nothing when it can. For a forwarded record its contents decide. */
export function checkMsgCanForward(given: PageForwardedMessage): string | undefined {
  const message = given.contentType === undefined ? formatMsgItem(given) : given;
  if (isForwardMsg(message)) {
    for (const item of message.forwardMessage?.messages ?? []) {
      const refusal = checkMsgCanForward(item);
      if (refusal) return refusal;
    }
    return undefined;
  }
  const { size = 0 } = message;
  if (isFileMsg(message) && size > LARGEST_OUTSIDE.file) return tooLargeOutside("file");
  if (isVideoMsg(message) && size > LARGEST_OUTSIDE.video) return tooLargeOutside("video");
  return isOfDrive(message) ? t("Cabora消息暂不支持发送到外部聊天") : undefined;
}

/** The text for what is too large for other companies. */
export function tooLargeOutside(kind: keyof typeof LARGEST_OUTSIDE): string {
  const a = LARGEST_OUTSIDE[kind] / MB;
  return kind === "file" ? t("外部沟通时，最大支持{a}M的文件", { a }) : t("外部沟通时，最大支持{a}M的视频", { a });
}

const isOfDrive = (message: SomeMessage) => isNotaroMsg(message) || isCaboraFileMsg(message);

/** At any depth. */
export function isForwardMessagehasCaboraMsg(message: SomeMessage): boolean {
  const items = message?.forwardMessage?.messages ?? [];
  return items.map(formatMsgItem).some((item) => isOfDrive(item) || isForwardMessagehasCaboraMsg(item));
}
