import type { ForwardedFile, Forwarding } from "../../../../bridge/commands/message.ts";
import type { ConversationId, MessageId, UserId } from "../../../../bridge/ids.ts";
import type { NativeResult } from "../../../../bridge/native.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import type { ChatTarget } from "../../../../bridge/relayedMessages.ts";
import { error } from "../../../lib/log.ts";
import type { SendMessagePayload } from "../../../lib/messageAccess/messages.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { useUser } from "../User.ts";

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

interface Needs {
  openId(): ConversationId | "";
  sendMessage(payload: SendMessagePayload): Promise<boolean>;
  createConversation(wanted: { userIds: UserId[] }): Promise<{ conversationId: ConversationId } | null>;
  setCurrConversation(id: ConversationId): unknown;
}

/**
 * Sends what is not written in a text box, such as forwarded files. The chats get it by the engine's pushes, like
 * everything that is sent.
 */
export function passingOnActions({ openId, sendMessage, createConversation, setCurrConversation }: Needs) {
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

  /**
   * Sends one file to several chats. The open chat gets it first; the others follow in reverse, so that the one chosen
   * first ends up on top of the list.
   */
  async function sendLogMessage({ items, path }: { items: ChatTarget[]; path: string }): Promise<void> {
    const { userId: me } = useUser().currUserInfo;
    if (!me) return;
    const [found] = await ipcInvoke("look_at_files", [path]);
    const name = path.slice(path.lastIndexOf("/") + 1);
    const file = { path, name, size: found?.size ?? 0, isNeedUploadProgress: true };
    const targets: ConversationId[] = [];
    for (const item of items) {
      const target = "userId" in item ? await createConversation({ userIds: [item.userId, me] }) : item;
      if (target) targets.push(target.conversationId);
    }
    const open = openId();
    if (!open && targets[0]) await setCurrConversation(targets[0]);
    const inOrder = [...targets.filter((id) => id === open), ...targets.filter((id) => id !== open).reverse()];
    for (const conversationId of inOrder) await sendMessage({ conversationId, file });
  }

  return { forwardMessage, sendLogMessage };
}

function fileOf(medium: Medium | undefined): ForwardedFile | undefined {
  if (!medium?.fileId) return undefined;
  const { messageType, name, path, netStatus, serverId, previewImgUrl, videoDuration, size: videoSize } = medium;
  const fileId = medium.fileIdWithownerId || medium.fileId;
  const file = { fileId, name, path, url: medium.videoId || medium.url, netStatus };
  if (messageType === 3) return { ...file, messageType, serverId, previewImgUrl, videoDuration, videoSize };
  return messageType === 0 || messageType === 1 ? { ...file, messageType } : undefined;
}
