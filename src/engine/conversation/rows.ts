/*
 * Builds the short rows that represent conversations in a list, using one query for all requested
 * rooms. `rowsOfRooms` starts from the viewer's own seats, so a room where they never had one
 * yields no row. Groups that are over take their row from `recordsOfRooms`, and the rest go
 * through `shown`, which parses the JSON columns and turns numbers into booleans.
 */
import type { ConversationInRow, MemberInRow } from "../../bridge/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";
import { UserType } from "../../common/codes/user.ts";
import type { Reader } from "../data/database.ts";
import { flagOf, NAMES_IN_A_TITLE, recordsOfRooms } from "./records.ts";
import { conversationOf, isGroup, type RoomId } from "./rooms.ts";

interface Row {
  room: RoomId;
  name: string;
  owner: UserId;
  flag: number;
  outside: ConversationInRow["externalType"];
  isMember: number;
  isSaved: number;
  count: number;
  members: string;
  titleIds: string;
  icon: string | null;
}

/**
 * Only the fields that a row shows, in the order of `rooms`: a search finds hundreds of groups with thousands of
 * members.
 */
export function rowsOfRooms(organisation: Reader, viewer: UserId, rooms: readonly RoomId[]): ConversationInRow[] {
  // The count is all members minus the programs among them: 12 seats with 2 programs give 10.
  // CROSS JOIN makes SQLite keep the written order, so that subtraction looks up one seat per
  // program instead of walking through every member. People who have left the organisation are
  // missing from `members` but still counted while their seat is active.
  const rows = organisation.rows<Row>`
    WITH programs AS MATERIALIZED (SELECT id FROM people WHERE type >= ${UserType.kApp})
    SELECT own.room, coalesce(app_name(apps.id, apps.name), rooms.name) AS name, owner, rooms.flag, outside, own.is_member AS isMember,
      own.is_saved AS isSaved, apps.icon,
      (SELECT count(*) FROM seats INDEXED BY members_of_room WHERE room = own.room AND is_member)
        - (SELECT count(*) FROM programs CROSS JOIN seats ON person = id AND room = own.room AND is_member) AS count,
      (SELECT json_group_array(json_object('userId', id, 'nickName', nick_name, 'userType', type)) FROM (
        SELECT id, nick_name, type FROM seats INDEXED BY members_of_room CROSS JOIN people ON id = person
        WHERE room = own.room AND is_member AND type < ${UserType.kApp} AND status <> 'left'
        ORDER BY place LIMIT ${NAMES_IN_A_TITLE})
      ) AS members,
      CASE WHEN rooms.name <> '' THEN '[]' ELSE (SELECT json_group_array(person) FROM (
        SELECT person FROM seats INDEXED BY members_of_room WHERE room = own.room AND is_member
        ORDER BY place LIMIT ${NAMES_IN_A_TITLE})
      ) END AS titleIds
    FROM json_each(${JSON.stringify(rooms)}) AS wanted
    CROSS JOIN seats AS own ON own.person = ${viewer} AND own.room = wanted.value
    JOIN rooms ON rooms.id = own.room
    LEFT JOIN apps ON rooms.id GLOB 'O:*' AND apps.id = CAST(owner AS INTEGER)
    ORDER BY wanted.key`;
  // Of a group that is over for the viewer the record knows who was there. There are few, and those are rarely large.
  const over = rows.filter(({ room, isMember, count }) => isGroup(room) && (!isMember || count <= 1));
  // A group is picked when the viewer's seat is inactive or at most one member who is no program
  // remains. With an active seat and a count of 2 it keeps the plain row.
  const records = recordsOfRooms(
    organisation,
    viewer,
    over.map(({ room }) => room),
  );
  const known = new Map(records.map((record) => [record.conversationId, record]));
  // Records carry conversation ids, not room ids, so the room is converted before the lookup. A
  // room without a record falls back to the plain row.
  return rows.map((row) => known.get(conversationOf(row.room)) ?? shown(row));
}

function shown(row: Row): ConversationInRow {
  // Only groups get a title made from member ids. Another conversation with an empty name keeps
  // it, and its `titleIdList` stays empty.
  const isDefaultName = isGroup(row.room) && row.name === "";
  const members: Omit<MemberInRow, "isUserDeleted">[] = JSON.parse(row.members);
  // `isUserDeleted` can be fixed to false because the query already drops people whose status is
  // 'left'. `appId` and `iconUrl` appear together or not at all, depending on the icon.
  return {
    conversationId: conversationOf(row.room),
    name: row.name,
    isDefaultName,
    titleIdList: isDefaultName ? JSON.parse(row.titleIds) : [],
    memberList: members.map((member) => ({ ...member, isUserDeleted: false })),
    count: row.count,
    creatorId: row.owner,
    flag: flagOf(row),
    externalType: row.outside,
    isNotInConversation: row.isMember === 0,
    isCollect: row.isSaved === 1,
    ...(row.icon !== null && { appId: row.owner, iconUrl: row.icon }),
  };
}
