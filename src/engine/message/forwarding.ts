/*
 * Sends existing messages on to another conversation in one of three ways: a single file taken out
 * of a forwarded record, all messages combined into one record, or each message by itself. The
 * sources are looked up and filtered first, and the request is refused when none remain. Whichever
 * way is chosen, the contents go through `sendOnce`, and the answer is read back from the ids it
 * returns.
 */
import type { ForwardedFile, Forwarding, MessageCommands } from "../../bridge/commands/message.ts";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type {
  FileContent,
  ForwardedRecord,
  MessageContent,
  MessageRecord,
  PictureContent,
} from "../../bridge/message.ts";
import { ConversationType } from "../../common/codes/conversation.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { getConversationTypeByConversationId } from "../../common/conversationKind.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { contentIn, recordOf, titlePassedOn } from "./combining.ts";
import { messagesIn } from "./keeping.ts";
import { contentOf } from "./outgoing.ts";
import { messagesById } from "./records.ts";
import { sendOnce } from "./sending.ts";

export const forwarding: Handlers<Pick<MessageCommands, "message/forwardMessage">> = {
  "message/forwardMessage": (asked, context) => {
    const { me } = context;
    // Revoked and unforwardable messages drop out silently: of three ids with one revoked, two are
    // still sent.
    const sources = messagesIn(context, idsIn(asked), asked.collectionId).filter(
      ({ flag, isForwardableMessage }) => isForwardableMessage && !(flag & MessageFlag.kIsRevoke),
    );
    if (sources.length === 0) throw new Refusal(FAILED, i18n.t("消息不存在"));
    const { singleMediaForwardMessage: wanted, targetConversationId, clientId } = asked;
    const [first] = sources;
    // Only the first source is searched for the file. If it is not a forwarded record, the request
    // continues as ordinary forwarding.
    if (wanted && first && "forwardMessage" in first) {
      const content = fileInside(first.forwardMessage, wanted);
      if (!content) throw new Refusal(FAILED, i18n.t("消息不存在"));
      return {
        messages: messagesById(context, me, [sendOnce(context, targetConversationId, () => content, clientId)]),
      };
    }
    // A combined record becomes a list with one content, so that both ways share the sending
    // below.
    const contents =
      asked.isCombinedAsSingleMessage || asked.isShareHistory
        ? [
            {
              ...recordOf(context, sources, {
                isShareHistory: asked.isShareHistory === true,
                // An empty result means that no name is given for this message.
                nameGiven: (message) => nameGiven(asked, message, me),
              }),
              ...titlePassedOn(context, { sourceConversationId: sources[0]!.conversationId }),
            },
          ]
        : sources.map((message) => ({ ...contentIn(message), ...titlePassedOn(context, message) }));
    // Each content needs an id of its own: with client id `c`, three contents get `c`, `c.1` and
    // `c.2`. Without a client id, all stay without one.
    const ids = contents.map((content, at) =>
      sendOnce(context, targetConversationId, () => content, clientId && at > 0 ? `${clientId}.${at}` : clientId),
    );
    return { messages: messagesById(context, me, ids) };
  },
};

function idsIn(asked: Forwarding): MessageId[] {
  return "messageSenderNameDictionary" in asked
    ? asked.messageSenderNameDictionary.map(({ messageId }) => messageId)
    : [asked.messageId];
}

/** Finds a file in a forwarded record, at any level. */
function fileInside({ messages }: ForwardedRecord, wanted: ForwardedFile): MessageContent | undefined {
  // The nested record is split off and searched before the item itself, so the search goes depth
  // first and the first match wins.
  for (const { forwardMessage, ...item } of messages) {
    const found = forwardMessage && fileInside(forwardMessage, wanted);
    if (found) return found;
    // Each default builds on the one before: an item with only the url `u` also gets `u` as
    // `fileId` and `videoId`. Defaults replace undefined values only.
    const { url, fileId = url, videoId = fileId, name = wanted.name, size = 0, width = 0, height = 0 } = item;
    // Items without a url are passed over. A wanted file without an id is looked up by its url,
    // and either may match any of the three.
    if (typeof url !== "string" || ![url, fileId, videoId].includes(wanted.fileId || wanted.url)) continue;
    const given = { url, fileId, name, size, width, height } as Pick<PictureContent, "width" | "height"> &
      Pick<FileContent, "url" | "fileId" | "name" | "size">;
    const content: MessageContent =
      item.type === ContentType.IMAGE
        ? { ...given, contentType: ContentType.IMAGE, path: "" }
        : contentOf({ file: { ...given, isFolder: item.type === ContentType.CONTENT_FLODER } });
    // `given` does not carry this status, so it is copied from the item afterwards.
    return Object.assign(content, { netStatus: item.netStatus });
  }
  return undefined;
}

/**
 * A name for the sender. Only applications may have one, because they write under many ids and pages know their names.
 * Other people's names cannot be changed.
 */
function nameGiven(asked: Forwarding, { messageId, conversationId, sender }: MessageRecord, me: UserId): string {
  // What counts is the conversation the message comes from, not the one it is sent to.
  const isOfApplication = getConversationTypeByConversationId(conversationId) === ConversationType.App;
  if (!isOfApplication || sender === me || !("messageSenderNameDictionary" in asked)) return "";
  // If a message is listed twice, the first name applies.
  return asked.messageSenderNameDictionary.find((given) => given.messageId === messageId)?.senderName ?? "";
}
