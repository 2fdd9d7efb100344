import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { ConversationId, MessageId } from "../../bridge/ids.ts";
import type { ForwardedMessage } from "../../bridge/message.ts";
import { MessageFlag } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import { warnOfSlowClock } from "../clock.ts";
import type { Context, Handlers } from "../context.ts";
import { objectionTo } from "../conversation/rights.ts";
import { conversationOf, type RoomId, roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { openToReaders } from "../drive/messageRights.ts";
import { netStatusOf } from "../setting/network.ts";
import { commitIfAllowed } from "./allowing.ts";
import { checked, malformed, type StoredContent } from "./checking.ts";
import { titlePassedOn } from "./combining.ts";
import {
  cancelDelivery,
  deliver,
  hasDeliveryAhead,
  isDelivering,
  letColleaguesAnswer,
  tellSender,
} from "./delivery.ts";
import { writeFailures } from "./deliveryStates.ts";
import { refuseLargeFiles } from "./fileLimits.ts";
import { contentOf } from "./outgoing.ts";
import { isFromHere, noteOutgoing } from "./outgoingFiles.ts";
import { moveToEnd, type Post, postChecked } from "./posting.ts";
import { withWords } from "./stickerPackages.ts";
import { needsUpload } from "./uploading.ts";
import { hasSensitiveWords } from "./words.ts";

type SendingCommand =
  | "message/sendMessage"
  | "message/findSent"
  | "message/resendMessage"
  | "message/isDelivering"
  | "message/cancelUpload"
  | "message/cancelCompress"
  | "message/canSendSessionMessage"
  | "message/checkCanSendMessage";

const LONGEST_CLIENT_ID = 100;

export const sending: Handlers<Pick<MessageCommands, SendingCommand>> = {
  "message/sendMessage": ({ conversationId, isNeedConfirm, clientId, ...given }, context) => {
    const flag = isNeedConfirm ? MessageFlag.kEnterNeedReadMode : 0;
    const { organisation } = context;
    const isRecalled = (id: string) =>
      organisation.row`SELECT 1 FROM messages WHERE id = ${id} AND revoked > 0` !== undefined;
    const content = () => ({
      ...withWords(organisation, contentOf(given, isRecalled)),
      ...("forward" in given && titlePassedOn(context, given)),
    });
    return new AnswerWithFields({}, { messageId: sendOnce(context, conversationId, content, clientId, flag) });
  },

  "message/findSent": ({ clientIds }, context) => ({
    clientIds: [...new Set(sentUnder(context, clientIds).map(({ clientId }) => clientId))],
  }),

  "message/resendMessage": ({ messageId }, context) => {
    const { organisation, me } = context;
    writeFailures(context);
    organisation.commit((change) => {
      const failed = change.row<{ room: RoomId; content: string }>`
        UPDATE messages SET state = 'sending', content = json_remove(content, '$.failure')
        WHERE id = ${messageId} AND sender = ${me} AND state = 'failed' RETURNING room, content`;
      if (!failed) throw new Refusal(FAILED);
      const content: StoredContent = JSON.parse(failed.content);
      if ("isContainSensitiveWords" in content)
        throw new Refusal(FAILED, i18n.t("因包含企业设置的敏感词，该消息无法发送"));
      if (!isFromHere(context, failed.room, content)) throw new Refusal(FAILED, i18n.t("文件不存在，请重新选择"));
      refuseToWrite(change, context, conversationOf(failed.room));
      moveToEnd(change, messageId);
    });
    deliver(context, messageId);
    return { messageId };
  },

  "message/isDelivering": async () => ({ isDelivering: await isDelivering() }),
  "message/cancelUpload": ({ messageId }) => cancelDelivery(messageId),
  "message/cancelCompress": ({ messageId }) => cancelDelivery(messageId),

  "message/canSendSessionMessage": ({ conversationId }, { organisation, me }) => {
    const objection = objectionTo(organisation, me, conversationId);
    if (!objection) return new AnswerWithFields({}, undefined);
    const { controlContent, contentType } = objection;
    throw new Refusal(FAILED, "", {}, { controlContent, contentType });
  },

  "message/checkCanSendMessage": ({ conversationId }, { organisation, me }) => {
    const objection = objectionTo(organisation, me, conversationId);
    if (objection) throw new Refusal(FAILED, objection.controlContent);
  },
};

function sentUnder({ organisation, me }: Context, clientIds: readonly string[]) {
  return organisation.rows<{ id: MessageId; clientId: string }>`
    SELECT id, client_id AS clientId FROM messages WHERE sender = ${me} AND client_id <> ''
      AND client_id IN (SELECT value FROM json_each(${JSON.stringify(clientIds)}))`;
}

/** Sends a message, unless one with the same `clientId` was accepted before. */
export function sendOnce(
  context: Context,
  conversationId: ConversationId,
  content: () => StoredContent,
  clientId = "",
  flag = 0,
): MessageId {
  if (typeof clientId !== "string" || clientId.length > LONGEST_CLIENT_ID) throw malformed();
  const [known] = sentUnder(context, [clientId]);
  return known?.id ?? send(context, conversationId, content(), { flag, clientId });
}

/** Returns as soon as the message is stored. Files are uploaded afterwards. */
export function send(
  context: Context,
  conversationId: ConversationId,
  given: StoredContent,
  more: Pick<Post, "flag" | "clientId"> = {},
): MessageId {
  const { organisation, me, session } = context;
  const written = checked(given);
  // A forwarded message keeps the network in which it was first sent. Otherwise a copy would avoid the rules between
  // networks.
  const netStatus = written.netStatus || netStatusOf(context);
  const isContainSensitiveWords = hasSensitiveWords(organisation, written);
  const content = {
    ...written,
    ...(netStatus && { netStatus }),
    ...(isContainSensitiveWords && { isContainSensitiveWords }),
  };
  const room = roomOf(conversationId, me);
  const isOutside = organisation.row`SELECT 1 FROM rooms WHERE id = ${room} AND outside <> 'none'`;
  if (isOutside && (holdsDocument(content) || opensDocument(organisation, content))) {
    throw new Refusal(FAILED, i18n.t("Cabora消息暂不支持发送到外部聊天"));
  }
  refuseLargeFiles(organisation, content, isOutside !== undefined);
  warnOfSlowClock(context);
  noteOutgoing(context, room, content);
  const waits = needsUpload(content) || hasDeliveryAhead(room) || isContainSensitiveWords;
  const id = commitIfAllowed(context, conversationId, (change) => {
    const state = waits ? "sending" : "sent";
    const { wording } = content;
    const post = { room, sender: me, content, wording, state, ...more, session: session.fingerprint } as const;
    const added = postChecked(change, post);
    openToReaders(change, me, added, content);
    change.run`DELETE FROM typing WHERE room = ${room} AND person = ${me}`;
    tellRoom(change, room, waits ? { only: [me] } : {});
    return added;
  });
  if (waits) deliver(context, id);
  else {
    tellSender(context, "message/sending", id, { sendStatus: "sending", serverId: "0", serviceId: "" });
    letColleaguesAnswer(context, room, content);
  }
  return id;
}

/**
 * Whether a message contains an online document, also inside a record. Documents are for members of the company only.
 */
function holdsDocument(content: StoredContent | ForwardedMessage): boolean {
  if ("forwardMessage" in content) return content.forwardMessage?.messages.some(holdsDocument) ?? false;
  return "cabora" in content || ("notaro" in content && content.notaro !== undefined);
}

/** Whether a message contains an address that opens a document, also in a text or link. */
function opensDocument(organisation: Reader, content: StoredContent): boolean {
  const written = JSON.stringify(content);
  return (
    organisation.row`SELECT 1 FROM documents WHERE share_code <> '' AND instr(${written}, share_code)` !== undefined
  );
}

function refuseToWrite(change: Change, { me }: Context, conversationId: ConversationId): void {
  const objection = objectionTo(change, me, conversationId);
  if (objection) throw new Refusal(FAILED, objection.controlContent);
}
