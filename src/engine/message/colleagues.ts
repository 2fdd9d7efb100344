import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import type { Context } from "../context.ts";
import { isGroup, peerIn, type RoomId, roomOf } from "../conversation/rooms.ts";
import { ASSISTANT_APP } from "../conversation/sampleNews.ts";
import { officeTalks, projectTalks } from "../conversation/sampleTalk.ts";
import { membersIn, tellRoom } from "../conversation/seats.ts";
import { tellTyping } from "../conversation/typing.ts";
import type { Reader } from "../data/database.ts";
import { post } from "./posting.ts";
import { assistantReplyTo, replyTo } from "./replies.ts";
import { contentWritten } from "./written.ts";

const READ_AFTER_MS = 900;
const TYPE_FOR_MS = 1800;
const BETWEEN_LINES_MS = 9000;
const BETWEEN_TALKS_MS = 4 * 60_000;
const TALKS = [...projectTalks, ...officeTalks];

/** Lets sample colleagues read and answer a message, if nobody is signed in as them. */
export async function answerAsColleagues(
  context: Context,
  conversationId: ConversationId,
  content: MessageContent,
): Promise<void> {
  const { session, organisation, me } = context;
  if (!session.hasLiveColleagues) return;
  const room = roomOf(conversationId, me);
  const isHere = () => session.userId === me;
  await wait(READ_AFTER_MS);
  if (!isHere()) return;
  if (conversationId === `O:${ASSISTANT_APP}`) {
    return say(context, room, String(ASSISTANT_APP) as UserId, assistantReplyTo(context, content, new Date()));
  }
  const idle = idleMembers(organisation, room, me);
  readAll(context, room, idle);
  const speaker = answering(idle, conversationId, content, me);
  if (!speaker) return;
  for (const line of replyTo(content)) {
    typing(context, conversationId, speaker, true);
    await wait(TYPE_FOR_MS);
    if (!isHere()) return;
    typing(context, conversationId, speaker, false);
    say(context, room, speaker, line);
    await wait(TYPE_FOR_MS);
  }
}

/** Lets sample colleagues write to each other now and then, as long as this person is signed in. */
export async function letColleaguesTalk(context: Context): Promise<void> {
  const { session, organisation, me } = context;
  const { fingerprint } = session;
  const isHere = () => session.fingerprint === fingerprint && session.userId === me;
  for (let round = 0; session.hasLiveColleagues; round++) {
    await wait(BETWEEN_TALKS_MS);
    if (!isHere()) return;
    // If several people are signed in, only one of their clients does this.
    if (organisation.row<{ person: UserId }>`SELECT min(person) AS person FROM presences`?.person !== me) continue;
    const talk = TALKS[Math.floor(Math.random() * TALKS.length)]!;
    const voices = Math.max(...talk.map(({ speaker }) => speaker)) + 1;
    const groups = organisation.rows<{ room: RoomId }>`
      SELECT room FROM seats WHERE person = ${me} AND is_member AND NOT is_muted AND room GLOB 'R:*' ORDER BY random()`;
    const group = groups.find(({ room }) => idleMembers(organisation, room, me).length >= voices);
    if (!group) continue;
    const speakers = idleMembers(organisation, group.room, me);
    for (const { speaker, text } of talk) {
      say(context, group.room, speakers[speaker]!, text, speakers);
      await wait(BETWEEN_LINES_MS);
      if (!isHere()) return;
    }
  }
}

function answering(
  idle: readonly UserId[],
  conversationId: ConversationId,
  content: MessageContent,
  me: UserId,
): UserId | undefined {
  if (!isGroup(conversationId)) return idle.find((userId) => userId === peerIn(conversationId, me));
  const items = "richMessage" in content ? content.richMessage : [];
  const called = items.flatMap((item) => ("atUserId" in item ? [item.atUserId] : []));
  return idle.find((userId) => called.includes(userId)) ?? idle[Math.floor(Math.random() * idle.length)];
}

/** Members who are not signed in anywhere. */
function idleMembers(organisation: Reader, room: RoomId, me: UserId): UserId[] {
  const playing = organisation.rows<{ person: UserId }>`SELECT person FROM presences`.map(({ person }) => person);
  return membersIn(organisation, room).filter((userId) => userId !== me && !playing.includes(userId));
}

function readAll({ organisation, me }: Context, room: RoomId, readers: readonly UserId[]): void {
  organisation.commit((change) => {
    const unread = change.rows<{ number: number }>`
      SELECT number FROM messages WHERE room = ${room} AND sender = ${me} AND counts AND confirmations < recipients
      ORDER BY number DESC LIMIT 20`.map(({ number }) => number);
    change.run`
      INSERT INTO marks (message, person, is_confirmed)
      SELECT message.value, reader.value, 1
      FROM json_each(${JSON.stringify(unread)}) AS message, json_each(${JSON.stringify(readers)}) AS reader WHERE true
      ON CONFLICT DO UPDATE SET is_confirmed = 1`;
    const ids = change.rows<{ id: never }>`
      UPDATE messages SET confirmations = min(recipients,
        (SELECT count(*) FROM marks WHERE message = number AND is_confirmed))
      WHERE number IN (SELECT value FROM json_each(${JSON.stringify(unread)})) RETURNING id`.map(({ id }) => id);
    if (ids.length > 0) change.announce("messagesRead", { ids, userIds: [me], msgtype: 1 });
  });
}

function typing(
  { organisation, me }: Context,
  conversationId: ConversationId,
  userId: UserId,
  isTyping: boolean,
): void {
  if (isGroup(conversationId)) return;
  organisation.commit((change) => tellTyping(change, { conversationId, userId, peer: me, isTyping }));
}

function say(
  { organisation }: Context,
  room: RoomId,
  sender: UserId,
  line: string,
  people: readonly UserId[] = [],
): void {
  organisation.commit((change) => {
    post(change, { room, sender, content: contentWritten(change, line, people), session: undefined });
    tellRoom(change, room);
  });
}

function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
