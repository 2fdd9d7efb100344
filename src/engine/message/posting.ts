import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { keepAtTop, organisationTime } from "../clock.ts";
import type { RoomId } from "../conversation/rooms.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { switchValue } from "../data/switches.ts";
import { checked, type Sentence } from "./checking.ts";
import { nextId } from "./ids.ts";
import { addToIndex, type Indexed, removeFromIndex } from "./searchIndex.ts";
import { allWordsOf, wordsOf } from "./words.ts";

export interface Post {
  room: RoomId;
  sender: UserId;
  content: MessageContent;
  /** For events without a text in pages. */
  sentence?: Sentence;
  /** The translated texts of a card. Searches use the ones in the content. */
  wording?: Record<string, Sentence>;
  flag?: number;
  /** Id that the sending page has given it. */
  clientId?: string;
  /** The only person who gets it. */
  reader?: UserId;
  /** "sending": only the sender sees it, until its file is uploaded. */
  state?: "sending" | "sent";
  /** The sender's session. Its client gets another push than all others. */
  session: string | undefined;
}

/** Adds a message and tells everybody who gets it. The caller has to tell that the conversation has changed. */
export function post(change: Change, given: Post): MessageId {
  return postChecked(change, { ...given, content: checked(given.content) });
}

/** The same for a content that was checked before. */
export function postChecked(change: Change, { session, ...given }: Post): MessageId {
  const id = nextId(change);
  const time = organisationTime(change);
  addToIndex(change, store(change, { ...given, id, time }));
  keepAtTop(change, given.room, time);
  if (given.state !== "sending") change.announce("messagesSent", { ids: [id], session: session ?? "" });
  return id;
}

export interface StoredPost extends Omit<Post, "session"> {
  id: MessageId;
  time: number;
}

/**
 * Stores a message and returns what has to be added to the search index. If there are many, that is faster for all at
 * once.
 */
export function store(change: Writer, given: StoredPost): Indexed {
  const { room, sender, content, sentence, wording, flag = 0, clientId = "", reader = "", state = "sent" } = given;
  const { id, time } = given;
  // Records of calls need no read receipts.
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

/** The number of the newest message. Later ones have higher numbers. */
export function newestNumber(organisation: Reader): number {
  return organisation.row<{ number: number | null }>`SELECT max(number) AS number FROM messages`?.number ?? 0;
}

/** Gives a message that was being sent the time and number of its arrival, so that it comes after all others. */
export function moveToEnd(change: Change, id: MessageId): void {
  const { number } = change.row<{ number: number }>`SELECT number FROM messages WHERE id = ${id}`!;
  const time = organisationTime(change);
  const { content, ...moved } = change.row<Omit<Indexed, "words"> & { content: string }>`
    UPDATE messages SET number = ${newestNumber(change) + 1}, time = ${time} WHERE id = ${id}
    RETURNING number, room, sender, kind, content`!;
  keepAtTop(change, moved.room, time);
  removeFromIndex(change, number);
  addToIndex(change, { ...moved, words: allWordsOf(change, moved.room, JSON.parse(content)) });
}
