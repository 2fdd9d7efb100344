import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { SpecialConversationId } from "../../common/codes/conversation.ts";
import { UserType } from "../../common/codes/user.ts";
import { APP_FOLDER } from "../../common/conversationKind.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { newestNumber } from "../message/posting.ts";
import { forgetMissed } from "./missed.ts";
import { type RoomId, roomOf } from "./rooms.ts";

/**
 * Adds people to a conversation. They see messages from now on, and those of earlier times at which they were members.
 */
export function seatPeople(change: Writer, room: RoomId, userIds: readonly UserId[]): void {
  const now = newestNumber(change);
  noteAbsence(change, room, userIds, now);
  const { place } = change.row<{ place: number }>`
    SELECT coalesce(max(place), 0) AS place FROM seats WHERE room = ${room} AND is_member`!;
  forgetMissed(change, [room], userIds);
  change.run`
    INSERT INTO seats (person, room, place, after, read_to, marks_seen_to)
    SELECT value, ${room}, ${place} + 1 + key, ${now}, ${now}, ${now} FROM json_each(${JSON.stringify(userIds)}) WHERE true
    ON CONFLICT DO UPDATE SET place = excluded.place, read_to = ${now}, marks_seen_to = ${now},
      until = ${Number.MAX_SAFE_INTEGER}, is_member = 1, left_by_self = 0, removed_at = NULL, is_admin = 0, gag = 0,
      nick_name = '', is_marked_unread = 0
      WHERE NOT is_member`;
}

function noteAbsence(change: Writer, room: RoomId, userIds: readonly UserId[], now: number): void {
  change.run`
    INSERT INTO absences (person, room, after, until)
    SELECT person, room, until, ${now} FROM seats
    WHERE room = ${room} AND NOT is_member AND until < ${now}
      AND person IN (SELECT value FROM json_each(${JSON.stringify(userIds)}))`;
}

/** Removes people from a conversation. They keep its messages up to now, and know it as it is now. */
export function unseatPeople(change: Writer, room: RoomId, userIds: readonly UserId[], { bySelf = false } = {}): void {
  change.run`
    UPDATE seats SET is_member = 0, is_admin = 0, left_by_self = ${Number(bySelf)}, until = ${newestNumber(change)},
      left_after_event = coalesce((SELECT seq FROM sqlite_sequence WHERE name = 'events'), 0)
    WHERE room = ${room} AND is_member AND person IN (SELECT value FROM json_each(${JSON.stringify(userIds)}))`;
}

export function membersIn(organisation: Reader, room: RoomId): UserId[] {
  const members = organisation.rows<{ person: UserId }>`
    SELECT person FROM seats WHERE room = ${room} AND is_member ORDER BY place`;
  return members.map(({ person }) => person);
}

/** Members that are people. Applications and robots cannot manage a group. */
export function peopleIn(organisation: Reader, room: RoomId): UserId[] {
  const members = organisation.rows<{ person: UserId }>`
    SELECT person FROM seats JOIN people ON people.id = person
    WHERE room = ${room} AND is_member AND type < ${UserType.kApp} ORDER BY place`;
  return members.map(({ person }) => person);
}

/**
 * Adds the conversations that everybody has with applications and assistants. The list shows them after their first
 * message.
 */
export function seatAtOwnRooms(change: Writer, person: UserId): void {
  const apps = change.rows<{ id: string; isHidden: number }>`
    SELECT CAST(id AS TEXT) AS id, id IN (SELECT app FROM hidden_apps) AS isHidden FROM apps`;
  const fixed = [...Object.values(SpecialConversationId), APP_FOLDER].map((id) => ({ id, owner: "", isHidden: 0 }));
  const ofApps = apps
    .filter(({ id }) => !Object.hasOwn(SpecialConversationId, id))
    .map(({ id, isHidden }) => ({ id: `O:${id}`, owner: id, isHidden }));
  for (const { id, owner, isHidden } of [...fixed, ...ofApps]) {
    const room = roomOf(id as ConversationId, person);
    change.run`INSERT OR IGNORE INTO rooms (id, owner, is_hidden_app) VALUES (${room}, ${owner}, ${isHidden})`;
    change.run`INSERT OR IGNORE INTO seats (person, room, removed_at) VALUES (${person}, ${room}, 0)`;
  }
}

/** Whom a change of a conversation concerns. */
export interface RoomChange {
  room: RoomId;
  /** Tells only these people. */
  only?: UserId[];
  /** People who are no longer members, but have to be told. */
  former?: UserId[];
}

export function tellRoom(change: Change, room: RoomId, concerned: Omit<RoomChange, "room"> = {}): void {
  change.announce("conversationChanged", { room, ...concerned });
}
