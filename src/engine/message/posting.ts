import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { organisationTime } from "../clock.ts";
import type { RoomId } from "../conversation/rooms.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { switchValue } from "../data/switches.ts";
import { checked, type Sentence } from "./checking.ts";
import { addToIndex, type Indexed, removeFromIndex } from "./searchIndex.ts";
import { allWordsOf, wordsOf } from "./words.ts";

/** Clients number the files inside a forwarded record from its own id on: the next message must not come near. */
const GAP = 10_000n;
const MS = 100n * GAP;

export interface Post {
  room: RoomId;
  sender: UserId;
  content: MessageContent;
  /** Of an event that pages have no sentence for. */
  sentence?: Sentence;
  /** Of a card. What stands in its place in the content is searched. */
  wording?: Record<string, Sentence>;
  flag?: number;
  /** The sender's own name for it. */
  clientId?: string;
  /** The only one who gets it. */
  reader?: UserId;
  /** An upload is not finished when its message appears at its sender's. */
  state?: "sending" | "sent";
  /** The sender's session, whose client is told differently from all others. */
  session: string | undefined;
}

/** Adds a message and tells everybody who gets it. The conversation's own change is for the caller to tell. */
export function post(change: Change, given: Post): MessageId {
  return postChecked(change, { ...given, content: checked(given.content) });
}

/** For whoever had to look into the content before. */
export function postChecked(change: Change, { session, ...given }: Post): MessageId {
  const id = nextId(change);
  addToIndex(change, store(change, { ...given, id, time: organisationTime(change) }));
  if (given.state !== "sending") change.announce("messagesSent", { ids: [id], session: session ?? "" });
  return id;
}

export interface StoredPost extends Omit<Post, "session"> {
  id: MessageId;
  time: number;
}

/** Answers what the index has to learn: of one message at once, of many when all are there. */
export function store(change: Writer, given: StoredPost): Indexed {
  const { room, sender, content, sentence, wording, flag = 0, clientId = "", reader = "", state = "sent" } = given;
  const { id, time } = given;
  // Nobody waits for others to read of a call.
  const isOrdinary = content.contentType < 1000 && content.contentType !== ContentType.kPVMergeSingleMsg;
  const wantsReceipts = isOrdinary && switchValue(change, "isReadReceiptMode") === true;
  const { number } = change.row<{ number: number }>`
    INSERT INTO messages (id, client_id, room, sender, kind, flag, time, state, reader, recipients, content, words) VALUES (
      ${id}, ${clientId}, ${room}, ${sender}, ${content.contentType},
      ${flag | (wantsReceipts ? MessageFlag.kReadModeReceipt | MessageFlag.kIsReceipt : 0)}, ${time}, ${state},
      ${state === "sending" ? sender : reader},
      (SELECT count(*) FROM seats WHERE room = ${room} AND is_member AND person <> ${sender}),
      ${JSON.stringify({ ...content, sentence, wording })}, ${wordsOf(content)}
    ) RETURNING number`!;
  for (const person of mentionsIn(content)) {
    change.run`INSERT OR IGNORE INTO mentions (room, message, person) VALUES (${room}, ${number}, ${person})`;
  }
  return { number, room, sender, kind: content.contentType, words: allWordsOf(change, room, content) };
}

function mentionsIn(content: MessageContent): string[] {
  if (!("richMessage" in content)) return [];
  return content.richMessage.flatMap((item) => ("atUserId" in item ? [item.atUserId] : []));
}

/** Ids grow with time, by whichever client they are given. */
export function nextId(organisation: Reader): MessageId {
  const newest = organisation.row<{ id: string }>`SELECT max(id) AS id FROM messages`?.id ?? "0";
  const now = BigInt(Date.now()) * MS;
  const next = BigInt(newest) + GAP;
  return String(now > next ? now : next) as MessageId;
}

/** For messages of the past; the count tells apart those of one moment. */
export function idAt(seconds: number, count: number): MessageId {
  return String(
    (BigInt(seconds) * 1000n + BigInt(count % 1000)) * MS + BigInt(Math.floor(count / 1000) % 100) * GAP,
  ) as MessageId;
}

/** The number of the newest message: what comes next has a greater one. */
export function newestNumber(organisation: Reader): number {
  return organisation.row<{ number: number | null }>`SELECT max(number) AS number FROM messages`?.number ?? 0;
}

/** What arrives later than it was written is as new as its arrival, and comes after all that was said meanwhile. */
export function moveToEnd(change: Change, id: MessageId): void {
  const { number } = change.row<{ number: number }>`SELECT number FROM messages WHERE id = ${id}`!;
  const { content, ...moved } = change.row<Omit<Indexed, "words"> & { content: string }>`
    UPDATE messages SET number = ${newestNumber(change) + 1}, time = ${organisationTime(change)} WHERE id = ${id}
    RETURNING number, room, sender, kind, content`!;
  removeFromIndex(change, number);
  addToIndex(change, { ...moved, words: allWordsOf(change, moved.room, JSON.parse(content)) });
}
