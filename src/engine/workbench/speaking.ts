import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import type { AppId } from "../../bridge/workbench.ts";
import { getConversationTypeByConversationId } from "../../common/conversationKind.ts";
import { roomOf } from "../conversation/rooms.ts";
import { seatAtOwnRooms, tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import { type Post, post } from "../message/posting.ts";

/** Sends a message of an application to people, each in their conversation with it. */
export function sayAsApp(
  change: Change,
  app: AppId,
  people: readonly UserId[],
  content: MessageContent,
  wording?: Post["wording"],
): MessageId[] {
  return people.map((person) => {
    const room = roomOf(conversationOf(app), person);
    // The conversation is missing if the person has not signed in since the application was added.
    if (!change.row`SELECT 1 FROM seats WHERE person = ${person} AND room = ${room}`) seatAtOwnRooms(change, person);
    const id = post(change, { room, sender: String(app) as UserId, content, wording, session: undefined });
    tellRoom(change, room);
    return id;
  });
}

/** Some applications have a special conversation id. */
export function conversationOf(app: AppId): ConversationId {
  const own = `Y:${app}` as ConversationId;
  return getConversationTypeByConversationId(own) ? own : (`O:${app}` as ConversationId);
}
