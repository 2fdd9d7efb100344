import type { Context } from "../context.ts";
import { letColleaguesTalk } from "../message/colleagues.ts";
import { isInList, recordsOfRooms } from "./records.ts";
import type { RoomId } from "./rooms.ts";
import { seatAtOwnRooms } from "./seats.ts";
import { endTyping } from "./typing.ts";

/** Records that are sent before the whole list, for the first picture. */
const FIRST_BATCH = 20;
const LONG_LIST = 500;

/** After a sign-in: creates missing conversations with applications, and sends the latest ones. */
export function beginConversations(context: Context): void {
  const { organisation, me, push, log } = context;
  organisation.commit((change) => {
    seatAtOwnRooms(change, me);
    // Left over from a client that ended while it was sending.
    change.run`UPDATE messages SET state = 'failed' WHERE sender = ${me} AND state = 'sending'`;
    endTyping(change, me);
  });
  const latest = organisation.rows<{ room: RoomId }>`
    SELECT seats.room, (SELECT max(number) FROM messages WHERE messages.room = seats.room) AS newest
    FROM seats JOIN rooms ON rooms.id = seats.room
    WHERE person = ${me} AND outside = 'none' AND NOT is_hidden_app AND (removed_at IS NULL OR newest > removed_at)
    ORDER BY is_pinned DESC,
      max(touched, coalesce((SELECT time FROM messages WHERE number = newest), 0)) DESC, newest DESC
    LIMIT ${FIRST_BATCH}`;
  const conversations = recordsOfRooms(
    organisation,
    me,
    latest.map(({ room }) => room),
  ).filter(isInList);
  const isLongList = Boolean(organisation.row`SELECT 1 FROM seats WHERE person = ${me} LIMIT 1 OFFSET ${LONG_LIST}`);
  push({ eventName: "conversation/initBatchUpdate", eventData: { conversations, isLongList } });
  letColleaguesTalk(context).catch((error) => log.note(3, `[engine] colleagues: ${error}`));
}
