import { setImmediate as nextTurn } from "node:timers/promises";
import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { ConversationId, MessageId } from "../../bridge/ids.ts";
import type { MessageContent, MessageRecord } from "../../bridge/message.ts";
import type { Pushes } from "../../bridge/pushes.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { Beside, FAILED, Refusal } from "../answers.ts";
import { organisationTime, warnOfSlowClock } from "../clock.ts";
import type { Context, Handlers } from "../context.ts";
import { objectionTo } from "../conversation/rights.ts";
import { conversationOf, type RoomId, roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import { netStatusOf } from "../setting/network.ts";
import { warnOfFullDisk } from "../warnings.ts";
import { answerSoon } from "./colleagues.ts";
import { Cancelled } from "./files.ts";
import { contentOf } from "./outgoing.ts";
import { newestNumber, post } from "./posting.ts";
import { messagesById } from "./records.ts";
import { needsUpload, uploaded } from "./uploading.ts";
import { hasSensitiveWords } from "./words.ts";

type SendingCommand =
  | "message/sendMessage"
  | "message/resendMessage"
  | "message/cancelUpload"
  | "message/cancelCompress"
  | "message/canSendSessionMessage"
  | "message/checkCanSendMessage";

/** Callers tell a transfer that was stopped from one that failed. */
const CANCELLED = 2;

/** Whoever sends a picture and a word about it wants both in this order. Nobody waits for a film. */
const LARGEST_AWAITED = 10 * 1024 * 1024;

const uploads = new Map<MessageId, AbortController>();
/** A full disk takes not even the word that a message has failed. The next sign-in makes up for it. */
const unmarkedFailures = new Set<MessageId>();
/** What is being sent in each room and has to arrive before what comes after it. */
const ahead = new Map<RoomId, Promise<unknown>>();

export const sending: Handlers<Pick<MessageCommands, SendingCommand>> = {
  "message/sendMessage": ({ conversationId, isNeedConfirm, clientId, ...given }, context) => {
    const content = { ...contentOf(given), ...(clientId && { clientId }) };
    const flag = isNeedConfirm ? MessageFlag.kEnterNeedReadMode : 0;
    return { messageId: send(context, conversationId, content, flag) };
  },

  "message/resendMessage": ({ messageId }, context) => {
    const { organisation, me } = context;
    const state = unmarkedFailures.has(messageId) ? "sending" : "failed";
    organisation.commit((change) => {
      const failed = change.row<{ room: RoomId; isForbidden: number | null }>`
        UPDATE messages SET state = 'sending', time = ${organisationTime(change)}
        WHERE id = ${messageId} AND sender = ${me} AND state = ${state} RETURNING room, content ->> 'isContainSensitiveWords' AS isForbidden`;
      if (!failed) throw new Refusal(FAILED);
      if (failed.isForbidden) throw new Refusal(FAILED, i18n.t("因包含企业设置的敏感词，该消息无法发送"));
      refuseToWrite(change, context, conversationOf(failed.room));
    });
    unmarkedFailures.delete(messageId);
    deliver(context, messageId);
    return { messageId };
  },

  "message/cancelUpload": ({ messageId }) => uploads.get(messageId)?.abort(),
  "message/cancelCompress": ({ messageId }) => uploads.get(messageId)?.abort(),

  "message/canSendSessionMessage": ({ conversationId }, { organisation, me }) => {
    const objection = objectionTo(organisation, me, conversationId);
    if (!objection) return new Beside({}, undefined);
    const { controlContent, contentType } = objection;
    throw new Refusal(FAILED, "", {}, { controlContent, contentType });
  },

  "message/checkCanSendMessage": ({ conversationId }, { organisation, me }) => {
    const objection = objectionTo(organisation, me, conversationId);
    if (objection) throw new Refusal(FAILED, objection.controlContent);
  },
};

/** Answers as soon as the message is accepted. Files follow on their own. */
export function send(context: Context, conversationId: ConversationId, given: MessageContent, flag = 0): MessageId {
  const { organisation, me, session } = context;
  // What is passed on stays of the network where it was made, or a copy would open what the rules keep shut.
  const netStatus = ("netStatus" in given && given.netStatus) || netStatusOf(context);
  const isContainSensitiveWords = hasSensitiveWords(organisation, given);
  const content = {
    ...given,
    ...(netStatus && { netStatus }),
    ...(isContainSensitiveWords && { isContainSensitiveWords }),
  };
  const room = roomOf(conversationId, me);
  refuseAloud(context, conversationId);
  warnOfSlowClock(context);
  const waits = needsUpload(content) || ahead.has(room) || isContainSensitiveWords;
  const id = organisation.commit((change) => {
    const state = waits ? "sending" : "sent";
    const added = post(change, { room, sender: me, content, flag, state, session: session.fingerprint });
    change.run`DELETE FROM typing WHERE room = ${room} AND person = ${me}`;
    tellRoom(change, room, waits ? { only: [me] } : {});
    return added;
  });
  if (waits) deliver(context, id);
  else {
    tell(context, "message/sending", id, { sendStatus: "sending", serverId: "0", serviceId: "" });
    letColleaguesAnswer(context, room, content);
  }
  return id;
}

function letColleaguesAnswer(context: Context, room: RoomId, content: MessageContent): void {
  answerSoon(context, conversationOf(room), content).catch((error) =>
    context.log.note(3, `[engine] colleagues: ${error}`),
  );
}

/** Whoever is muted also gets a line in the chat: pages give the text back to its writer when they see it. */
function refuseAloud(context: Context, conversationId: ConversationId): void {
  const { organisation, me } = context;
  const objection = objectionTo(organisation, me, conversationId);
  if (!objection) return;
  const { contentType, controlContent, isMuted } = objection;
  const isLine = isMuted || contentType !== ContentType.kContentTextControl;
  if (isLine) {
    organisation.commit((change) => {
      const room = roomOf(conversationId, me);
      const line: MessageContent =
        contentType === ContentType.kContentTextControl
          ? { contentType, controlContent, controlType: 0, linkText: "", extraContent: "" }
          : { contentType, controlContent };
      // From nobody's session: it comes like a message from the group.
      post(change, { room, sender: me, reader: me, content: line, session: undefined });
      tellRoom(change, room, { only: [me] });
    });
  }
  throw new Refusal(FAILED, controlContent);
}

function refuseToWrite(change: Change, { me }: Context, conversationId: ConversationId): void {
  const objection = objectionTo(change, me, conversationId);
  if (objection) throw new Refusal(FAILED, objection.controlContent);
}

type SendPush = "message/sending" | "message/sendEnd" | "message/sendFailed";

/** To the sending client alone. */
function tell(context: Context, eventName: SendPush, id: MessageId, more: Partial<MessageRecord> = {}): void {
  const messages = messagesById(context.organisation, context.me, [id]);
  if (messages.length === 0) return;
  const eventData: Pushes[SendPush] = {
    messages: messages.map((message) => ({ ...message, ...more }) as MessageRecord),
  };
  context.push({ eventName, eventData });
}

interface Waiting {
  content: string;
  room: RoomId;
}

/** Others get it once it is complete, and in the order in which it was written. */
function deliver(context: Context, id: MessageId): void {
  const stored = context.organisation.row<Waiting>`SELECT content, room FROM messages WHERE id = ${id}`;
  if (!stored) return;
  const { room } = stored;
  const content: MessageContent = JSON.parse(stored.content);
  const controller = new AbortController();
  uploads.set(id, controller);
  const isPacked = needsUpload(content) && content.contentType === ContentType.CONTENT_FLODER;
  tell(context, "message/sending", id, isPacked ? { sendStatus: "compressFile" } : {});
  const before = ahead.get(room);
  // The answer comes first: pages connect what follows with it.
  const delivery = nextTurn()
    .then(() => finish(context, { id, room, content, before, signal: controller.signal }))
    .finally(() => uploads.delete(id));
  if (needsUpload(content) && content.size > LARGEST_AWAITED) return;
  // One that fails early has others before it still.
  const all = Promise.all([before, delivery]).finally(() => {
    if (ahead.get(room) === all) ahead.delete(room);
  });
  ahead.set(room, all);
}

interface Delivery {
  id: MessageId;
  room: RoomId;
  content: MessageContent;
  before: Promise<unknown> | undefined;
  signal: AbortSignal;
}

async function finish(context: Context, { id, room, content, before, signal }: Delivery): Promise<void> {
  const { organisation, push, session, log } = context;
  try {
    if ("isContainSensitiveWords" in content) throw new Error("It holds a word that the organisation forbids");
    const sent = needsUpload(content) ? await uploaded(context, id, content, signal) : content;
    await before;
    organisation.commit((change) => {
      // It arrives now, whatever was said since it was begun.
      change.run`
        UPDATE messages SET number = ${newestNumber(change) + 1}, state = 'sent', reader = '',
          content = ${JSON.stringify(sent)} WHERE id = ${id}`;
      change.announce("messagesSent", { ids: [id], session: session.fingerprint ?? "" });
      tellRoom(change, room);
    });
    letColleaguesAnswer(context, room, sent);
  } catch (error) {
    log.note(3, `[engine] message ${id} was not sent: ${error instanceof Error ? error.message : error}`);
    warnOfFullDisk(context, error);
    markAsFailed(context, id);
    if (!(error instanceof Cancelled)) return tell(context, "message/sendFailed", id, { sendStatus: "sendFail" });
    const messages = messagesById(organisation, context.me, [id]);
    push({
      eventName: "message/sendEnd",
      eventData: { code: CANCELLED, messages, data: JSON.stringify({ messages }) },
    });
  }
}

function markAsFailed({ organisation }: Context, id: MessageId): void {
  try {
    organisation.commit((change) => change.run`UPDATE messages SET state = 'failed' WHERE id = ${id}`);
  } catch {
    unmarkedFailures.add(id);
  }
}
