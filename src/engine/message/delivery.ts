/**
 * Sends messages that cannot be delivered immediately, because their file has to be uploaded or an earlier one is still
 * on its way.
 */
import { existsSync } from "node:fs";
import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent, MessageRecord } from "../../bridge/message.ts";
import type { Pushes } from "../../bridge/pushes.ts";
import { ContentType, TransferFailure } from "../../common/codes/message.ts";
import { TooLarge } from "../../fileSystem/packing.ts";
import { Cancelled } from "../../fileSystem/progress.ts";
import type { Context } from "../context.ts";
import { conversationOf, type RoomId } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import { warnOfTrouble } from "../warnings.ts";
import { commitIfAllowed } from "./allowing.ts";
import { answerAsColleagues } from "./colleagues.ts";
import { deliveries, markAsFailed } from "./deliveryStates.ts";
import { beginAgain, noteStopped } from "./fileCheck.ts";
import { isFromHere } from "./outgoingFiles.ts";
import { moveToEnd, post } from "./posting.ts";
import { messagesById } from "./records.ts";
import { needsUpload, uploaded } from "./uploading.ts";

/**
 * Later messages wait for files up to this size, so that a picture comes before the text about it. They do not wait for
 * larger ones.
 */
const LARGEST_AWAITED = 10 * 1024 * 1024;

const MOMENT_MS = 1000;
const LOOK_EVERY_MS = 50;

/** For each room, the deliveries for which the next message has to wait. */
const ahead = new Map<RoomId, Promise<unknown>>();

export const hasDeliveryAhead = (room: RoomId): boolean => ahead.has(room);

/**
 * Whether messages are still on their way, so that they would fail if the client ended now. Most arrive within a moment,
 * which is awaited.
 */
export async function isDelivering(): Promise<boolean> {
  for (let waited = 0; deliveries.size > 0 && waited < MOMENT_MS; waited += LOOK_EVERY_MS) await sleep(LOOK_EVERY_MS);
  return deliveries.size > 0;
}

export const cancelDelivery = (id: MessageId): void => deliveries.get(id)?.abort();

export function letColleaguesAnswer(context: Context, room: RoomId, content: MessageContent): void {
  answerAsColleagues(context, conversationOf(room), content).catch((error) =>
    context.log.note(3, `[engine] colleagues: ${error}`),
  );
}

type SendPush = "message/sending" | "message/sendEnd" | "message/sendFailed";

export function tellSender(
  context: Context,
  eventName: SendPush,
  id: MessageId,
  more: Partial<MessageRecord> = {},
): void {
  const messages = messagesById(context, context.me, [id]);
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

/** Delivers a message when its file is complete, and after those that were sent before it. */
export function deliver(context: Context, id: MessageId): void {
  const stored = context.organisation.row<Waiting>`SELECT content, room FROM messages WHERE id = ${id}`;
  if (!stored) return;
  const { room } = stored;
  const sender = context.me;
  const content: MessageContent = JSON.parse(stored.content);
  const controller = new AbortController();
  const { isAccepted } = beginAgain(id);
  deliveries.set(id, controller);
  const isPacked = needsUpload(content) && content.contentType === ContentType.CONTENT_FLODER;
  tellSender(context, "message/sending", id, isPacked ? { sendStatus: "compressFile" } : {});
  const before = ahead.get(room);
  // The answer to the command has to come first: pages need its id for the pushes that follow.
  const delivery = nextTurn()
    .then(() => finish(context, { id, sender, room, content, before, isAccepted, signal: controller.signal }))
    .finally(() => deliveries.delete(id));
  if (needsUpload(content) && content.size > LARGEST_AWAITED) return;
  // If this delivery fails early, the next one still has to wait for those before it.
  const all = Promise.all([before, delivery]).finally(() => {
    if (ahead.get(room) === all) ahead.delete(room);
  });
  ahead.set(room, all);
}

interface Delivery {
  id: MessageId;
  /** The sender, who may have signed out before the upload has ended. */
  sender: UserId;
  room: RoomId;
  content: MessageContent;
  before: Promise<unknown> | undefined;
  isAccepted: boolean;
  signal: AbortSignal;
}

async function finish(context: Context, delivery: Delivery): Promise<void> {
  const { id, sender, room, content, before, isAccepted, signal } = delivery;
  const { organisation, push, session, log } = context;
  try {
    if ("isContainSensitiveWords" in content) throw new Error("It holds a word that the organisation forbids");
    // Since it was stored, other programs may have changed it.
    if (!isFromHere(context, room, content)) throw new Error("It names a file that was not sent from here");
    let linkCount = 0;
    const leftOut = (count: number) => {
      linkCount = count;
    };
    const sent = needsUpload(content)
      ? await uploaded(context, id, content, { sender, signal, isAccepted, leftOut })
      : content;
    await before;
    commitIfAllowed({ organisation, me: sender }, conversationOf(room), (change) => {
      // Its time and place are those of its arrival, not of the beginning of the upload.
      change.run`
        UPDATE messages SET state = 'sent', reader = '', content = ${JSON.stringify(sent)} WHERE id = ${id}`;
      moveToEnd(change, id);
      change.announce("messagesSent", { ids: [id], session: session.fingerprint ?? "" });
      if (linkCount > 0) tellOfLinks(change, { room, sender, name: "name" in content ? content.name : "", linkCount });
      tellRoom(change, room);
    });
    letColleaguesAnswer(context, room, sent);
  } catch (error) {
    log.note(3, `[engine] message ${id} was not sent: ${error instanceof Error ? error.message : error}`);
    warnOfTrouble(context, error);
    deliveries.delete(id);
    markAsFailed(context, id, failureBy(error, content));
    noteStopped(id, error);
    if (session.userId !== sender) return;
    if (!(error instanceof Cancelled)) return tellSender(context, "message/sendFailed", id, { sendStatus: "sendFail" });
    const messages = messagesById(context, context.me, [id]);
    push({
      eventName: "message/sendEnd",
      eventData: { code: TransferFailure.cancelled, messages, data: JSON.stringify({ messages }) },
    });
  }
}

/** Adds a line that only the sender sees. */
function tellOfLinks(
  change: Change,
  { room, sender, name, linkCount }: Pick<Delivery, "room" | "sender"> & { name: string; linkCount: number },
): void {
  const line = { controlContent: "", controlType: 0, linkText: "", extraContent: "" };
  post(change, {
    room,
    sender,
    reader: sender,
    session: undefined,
    content: { contentType: ContentType.kContentTextControl, ...line },
    sentence: { text: "“{a}”中有{b}个链接没有发送", values: { a: name, b: linkCount } },
  });
}

function failureBy(error: unknown, content: MessageContent) {
  if (error instanceof Cancelled) return TransferFailure.cancelled;
  if (error instanceof TooLarge) return TransferFailure.tooLarge;
  return needsUpload(content) && !existsSync(content.path) ? TransferFailure.missing : TransferFailure.failed;
}
