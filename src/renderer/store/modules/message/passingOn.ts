import type { ForwardedFile, Forwarding } from "../../../../bridge/commands/message.ts";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { NativeResult } from "../../../../bridge/native.ts";
import { error } from "../../../lib/log.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";

/** A picture, file or video out of a record of forwarded messages. */
interface Medium extends Omit<ForwardedFile, "messageType" | "videoSize"> {
  messageType: number;
  fileIdWithownerId?: string;
  videoId?: string;
  size?: number;
}

type Forward = Omit<Forwarding, "singleMediaForwardMessage"> & {
  messageId?: MessageId;
  senderName?: string;
  messageSenderNameDictionary?: { messageId: MessageId; senderName: string }[];
  src?: Medium;
};

/**
 * Sends what is not written in a text box, such as forwarded files. The chats get it by the engine's pushes, like
 * everything that is sent.
 */
export function passingOnActions() {
  async function forwardMessage({ src, messageId, senderName = "", ...given }: Forward): Promise<NativeResult> {
    const { isCombinedAsSingleMessage = false, isShareHistory = false, isForwardChatPermission, clientId } = given;
    const { targetConversationId, messageSenderNameDictionary = messageId ? [{ messageId, senderName }] : [] } = given;
    const asked: Forwarding =
      isForwardChatPermission && messageId
        ? { targetConversationId, isForwardChatPermission, messageId, clientId }
        : { ...given, isCombinedAsSingleMessage, isShareHistory, messageSenderNameDictionary };
    const single = { singleMediaForwardMessage: fileOf(src) };
    const answer = await requestInTime("message/forwardMessage", { ...asked, ...single });
    if (answer.code !== 0) error(`[forwardMessage] ${targetConversationId}: ${answer.code}`);
    return answer;
  }

  return { forwardMessage };
}

function fileOf(medium: Medium | undefined): ForwardedFile | undefined {
  if (!medium?.fileId) return undefined;
  const { messageType, name, path, netStatus, serverId, previewImgUrl, videoDuration, size: videoSize } = medium;
  const fileId = medium.fileIdWithownerId || medium.fileId;
  const file = { fileId, name, path, url: medium.videoId || medium.url, netStatus };
  if (messageType === 3) return { ...file, messageType, serverId, previewImgUrl, videoDuration, videoSize };
  return messageType === 0 || messageType === 1 ? { ...file, messageType } : undefined;
}
