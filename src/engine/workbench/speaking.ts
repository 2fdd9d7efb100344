import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import type { AppId } from "../../bridge/workbench.ts";
import { getConversationTypeByConversationId } from "../../common/conversationKind.ts";
import { roomOf } from "../conversation/rooms.ts";
import { seatAtOwnRooms, tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import { type Post, post } from "../message/posting.ts";

/** What an application tells people comes into the conversation that each of them has with it. */
export function sayAsApp(
  change: Change,
  app: AppId,
  people: readonly UserId[],
  content: MessageContent,
  wording?: Post["wording"],
): MessageId[] {
  return people.map((person) => {
    const room = roomOf(conversationOf(app), person);
    // Who has not signed in since there is this application has no seat there.
    if (!change.row`SELECT 1 FROM seats WHERE person = ${person} AND room = ${room}`) seatAtOwnRooms(change, person);
    const id = post(change, { room, sender: String(app) as UserId, content, wording, session: undefined });
    tellRoom(change, room);
    return id;
  });
}

/** Some applications are known by a kind of conversation of their own. */
export function conversationOf(app: AppId): ConversationId {
  const own = `Y:${app}` as ConversationId;
  return getConversationTypeByConversationId(own) ? own : (`O:${app}` as ConversationId);
}
