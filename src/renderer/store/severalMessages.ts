import type { PageForwardedMessage, PageMessage } from "../../bridge/pageMessage.ts";
import { isSingleConversation } from "../lib/conversation/rules.ts";
import { canPastDragBlueMsg } from "../lib/message/forwarding.ts";
import { getCurrConv } from "../lib/message/rights.ts";
import { getForwardMsgTitle } from "../lib/messageAccess/briefs.ts";
import { useUser } from "./modules/User.ts";

/**
 * The fields of a message's content in a record. Its sender is stored separately. By `serverId` it is left out when it
 * is recalled before the record is sent.
 */
const KEPT = [
  "serverId",
  "richMessage",
  "url",
  "name",
  "size",
  "fileId",
  "width",
  "height",
  "title",
  "description",
  "previewImageUrl",
  "address",
  "longitude",
  "latitude",
  "zoom",
  "notaro",
  "emotionDescription",
  "forwardMessage",
  "videoId",
  "videoDuration",
  "videoWidth",
  "videoHeight",
  "previewImgUrl",
  "corpanyId",
  "netStatus",
] as const satisfies (keyof PageMessage)[];

const SEVERAL = 1001;

/**
 * Makes one message of the picked ones, for dragging and copying. Several become a record, without those that may not
 * be forwarded. Nothing if none is left.
 */
export function asOne(messages: readonly PageMessage[]): PageMessage | undefined {
  const [first, second] = messages;
  if (!second) return first?.isNetworkLimited ? undefined : first;
  const joining = messages.filter(
    (message) =>
      !message.isNetworkLimited &&
      canPastDragBlueMsg(message) &&
      message.isForwardableMessage &&
      message.isCombinedableMessage,
  );
  const conversation = first && getCurrConv(first);
  if (joining.length === 0 || !conversation) return undefined;
  const peer = isSingleConversation(conversation) ? useUser().currUserInfo : undefined;
  const title = getForwardMsgTitle(conversation, peer);
  const forwardMessage = { title, count: joining.length, isShareHistory: false, messages: joining.map(itemOf) };
  return { innerCustomCopy: SEVERAL, conversationId: conversation.conversationId, forwardMessage } as PageMessage;
}

/** Leaves out fields that pages have only added for display, because a draft can contain thousands of messages. */
function itemOf(message: PageMessage): PageForwardedMessage {
  const { contentType, sendTime, sender, sendUser, senderName, conversationId } = message;
  const from = sendUser?.name || senderName;
  const content = Object.fromEntries(KEPT.map((field) => [field, message[field]]));
  return {
    ...content,
    name: message.name || from,
    type: contentType,
    time: sendTime,
    sender,
    uin: sender,
    from,
    conversationId,
  } as PageForwardedMessage;
}
