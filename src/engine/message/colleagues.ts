import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { PresenceCode, UserType } from "../../common/codes/user.ts";
import type { Context } from "../context.ts";
import { isGroup, peerIn, type RoomId, roomOf } from "../conversation/rooms.ts";
import { ASSISTANT_APP } from "../conversation/sampleNews.ts";
import { officeTalks, projectTalks } from "../conversation/sampleTalk.ts";
import { tellRoom } from "../conversation/seats.ts";
import { tellTyping } from "../conversation/typing.ts";
import type { Reader } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import { post } from "./posting.ts";
import { assistantReplyTo, replyTo } from "./replies.ts";
import { contentWritten } from "./written.ts";

const READ_AFTER_MS = 900;
const TYPE_FOR_MS = 1800;
const BETWEEN_LINES_MS = 9000;
const BETWEEN_TALKS_MS = 4 * 60_000;
/** Somebody may be in thousands of groups. */
const GROUPS_TRIED = 20;
const TALKS = [...projectTalks, ...officeTalks];

/** Lets sample colleagues read and answer a message. */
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
    return say(organisation, room, String(ASSISTANT_APP) as UserId, assistantReplyTo(context, content, new Date()));
  }
  const present = speakersIn(organisation, room, me);
  if (present.length === 0) return;
  readAll(organisation, room, me, present);
  const speaker = answering(present, conversationId, content, me);
  if (!speaker) return;
  for (const line of replyTo(content)) {
    typing(organisation, conversationId, speaker, me, true);
    await wait(TYPE_FOR_MS);
    typing(organisation, conversationId, speaker, me, false);
    if (!isHere() || !speakersIn(organisation, room, me).includes(speaker)) return;
    say(organisation, room, speaker, line);
    await wait(TYPE_FOR_MS);
  }
}

/** Lets sample colleagues write to each other now and then, while this person is there to read it. */
export async function letColleaguesTalk({ session, organisation, me }: Context): Promise<void> {
  const { fingerprint } = session;
  const isHere = () => session.fingerprint === fingerprint && session.userId === me;
  let next = Math.floor(Math.random() * TALKS.length);
  while (session.hasLiveColleagues) {
    await wait(BETWEEN_TALKS_MS);
    if (!isHere()) return;
    if (!organisation.row`SELECT 1 FROM presences WHERE person = ${me} AND status = ${PresenceCode.online}`) continue;
    const talk = TALKS[next++ % TALKS.length]!;
    const voices = Math.max(...talk.map(({ speaker }) => speaker)) + 1;
    const groups = organisation.rows<{ room: RoomId }>`
      SELECT room FROM seats WHERE person = ${me} AND is_member AND NOT is_muted AND room GLOB 'R:*'
      ORDER BY random() LIMIT ${GROUPS_TRIED}`;
    const group = groups.find(({ room }) => speakersIn(organisation, room, me).length >= voices);
    if (!group) continue;
    const speakers = speakersIn(organisation, group.room, me);
    for (const { speaker, text } of talk) {
      if (!speakersIn(organisation, group.room, me).includes(speakers[speaker]!)) break;
      say(organisation, group.room, speakers[speaker]!, text, speakers);
      await wait(BETWEEN_LINES_MS);
      if (!isHere()) return;
    }
  }
}

/**
 * Members who read and write by themselves: people whom the sample has made, and as whom nobody has ever signed in. Where
 * `me` meets another real person there are none, for nobody could tell who of them means what they say.
 */
export function speakersIn(organisation: Reader, room: RoomId, me: UserId): UserId[] {
  const others = organisation.rows<{ person: UserId; isMadeUp: 0 | 1 | null }>`
    SELECT person, made_up_name = name
      AND NOT EXISTS (SELECT 1 FROM devices WHERE devices.person = people.id AND is_known) AS isMadeUp
    FROM seats JOIN people ON people.id = person
    WHERE room = ${room} AND is_member AND person <> ${me} AND type < ${UserType.kApp} ORDER BY seats.place`;
  return others.every(({ isMadeUp }) => isMadeUp) ? others.map(({ person }) => person) : [];
}

function answering(
  present: readonly UserId[],
  conversationId: ConversationId,
  content: MessageContent,
  me: UserId,
): UserId | undefined {
  if (!isGroup(conversationId)) return present.find((userId) => userId === peerIn(conversationId, me));
  const items = "richMessage" in content ? content.richMessage : [];
  const called = items.flatMap((item) => ("atUserId" in item ? [item.atUserId] : []));
  return present.find((userId) => called.includes(userId)) ?? present[Math.floor(Math.random() * present.length)];
}

function readAll(organisation: Organisation, room: RoomId, me: UserId, readers: readonly UserId[]): void {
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
  organisation: Organisation,
  conversationId: ConversationId,
  userId: UserId,
  me: UserId,
  isTyping: boolean,
): void {
  if (isGroup(conversationId)) return;
  organisation.commit((change) => tellTyping(change, { conversationId, userId, peer: me, isTyping }));
}

function say(
  organisation: Organisation,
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
