/*
 * Turns stored chat events into pushes for the person signed in at this client. The events carry
 * mostly ids; the handlers read the records themselves, through `recordsOfRooms` for conversations
 * and `messagesById` for messages, and return an empty list when the event does not concern this
 * person. Large groups leave this path: their handler returns nothing, and `tellOfCrowd` pushes
 * through the context at its own pace.
 */
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { paced } from "../../common/paced.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { EventHandlers, Push } from "../events.ts";
import { messagesById } from "../message/records.ts";
import { folderOf, recordsOfRooms } from "./records.ts";
import { type RoomId, roomOf } from "./rooms.ts";
import type { RoomChange } from "./seats.ts";

export interface ChatEvents {
  conversationChanged: RoomChange;
  /** New messages, for everybody who can read them. */
  messagesSent: { ids: MessageId[]; session: string };
  messagesRevoked: { ids: MessageId[] };
  /** The content of these messages has changed. */
  messagesRewritten: { ids: MessageId[] };
  permissionApproved: { id: MessageId; userIds: UserId[] };
  conversationSaved: { conversationId: ConversationId; userId: UserId };
  /** Read receipts, for a few people only. */
  messagesRead: { ids: MessageId[]; userIds: UserId[]; msgtype: 0 | 1 };
}

/** Records of conversations differ from person to person, so each client makes them for its own person. */
export const chatEventHandlers: EventHandlers<ChatEvents> = {
  // `only` narrows the event to the people listed and also spares them the membership check.
  // Without it, members are told, and so are those in `former`, who no longer have a member's
  // seat.
  conversationChanged: ({ room, only, former = [] }, context) => {
    const { organisation, session } = context;
    const { userId: me } = session;
    if (!me || (only && !only.includes(me))) return [];
    const isMember = organisation.row`SELECT 1 FROM seats WHERE person = ${me} AND room = ${room} AND is_member`;
    if (!isMember && !only && !former.includes(me)) return [];
    if (!isCrowded(organisation, room)) return updatesOf(room, context);
    tellOfCrowd(room, context);
    return [];
  },

  conversationSaved: ({ conversationId, userId }, { session, organisation }) => {
    if (session.userId !== userId) return [];
    const conversations = recordsOfRooms(organisation, userId, [roomOf(conversationId, userId)]);
    return [{ eventName: "conversation/setCollected", eventData: { conversations } }];
  },

  messagesSent: ({ ids, session: sender }, context) => {
    // Sessions are compared here, not people. This still holds for merged events, because
    // `condensed` never joins messages of this session with those of others.
    const eventName = context.session.fingerprint === sender ? "message/sendEnd" : "message/receiveEnd";
    return pushesOf(eventName, seen(ids, context));
  },

  messagesRevoked: ({ ids }, context) => pushesOf("message/didRevoked", seen(ids, context)),

  messagesRewritten: ({ ids }, context) =>
    seen(ids, context).map((eventData) => ({ eventName: "conversation/sysMessageUpdate", eventData })),

  // Everybody in `userIds` gets the record as the first of them reads it, so the first must be
  // somebody who can read the request.
  permissionApproved: ({ id, userIds }, context) => {
    const { session } = context;
    if (!session.userId || !userIds.includes(session.userId)) return [];
    // The applicant is not in the conversation that contains the request.
    const messages = messagesById(context, userIds[0]!, [id]);
    return [{ eventName: "message/approvedPermission", eventData: { messages } }];
  },

  messagesRead: ({ ids, userIds, msgtype }, context) => {
    if (!context.session.userId || !userIds.includes(context.session.userId)) return [];
    // The conversation is taken from the first message found, so the ids of one event must belong
    // to one conversation.
    const [first] = seen(ids, context);
    if (!first) return [];
    const eventData = { conversationId: first.conversationId, messageIdList: ids, msgtype };
    return [{ eventName: "message/changeMessageState", eventData }];
  },
};

function updatesOf(room: RoomId, { session, organisation }: Context): Push[] {
  const { userId: me } = session;
  const [record] = me ? recordsOfRooms(organisation, me, [room]) : [];
  if (!me || !record) return [];
  const folder = folderOf(record);
  // A conversation inside a folder also brings the folder's own record up to date, as a second
  // push.
  const around = folder ? recordsOfRooms(organisation, me, [roomOf(folder, me)]) : [];
  return [record, ...around].map((conversation) => ({
    eventName: "conversation/update",
    eventData: { conversations: [conversation] },
  }));
}

const CROWD = 200;
/**
 * Kept per room across events, since the pace only works if successive changes call the same
 * function.
 */
const crowds = new Map<RoomId, () => void>();

function isCrowded(organisation: Reader, room: RoomId): boolean {
  // Skips 200 members and looks for one more: a group of 200 is not crowded, one of 201 is. No
  // full count is needed.
  return organisation.row`SELECT 1 FROM seats WHERE room = ${room} AND is_member LIMIT 1 OFFSET ${CROWD}` !== undefined;
}

/** The record of a large group contains all its members, so it is not sent with each message but at intervals. */
function tellOfCrowd(room: RoomId, context: Context): void {
  const tell =
    crowds.get(room) ?? paced(() => updatesOf(room, context).forEach(context.push), { everyMs: 500, atOnce: 3 });
  crowds.set(room, tell);
  tell();
}

function seen(ids: MessageId[], context: Context): MessageRecord[] {
  const { userId } = context.session;
  return userId ? messagesById(context, userId, ids) : [];
}

/** Groups messages by conversation, as pages expect them. */
function pushesOf(
  eventName: "message/sendEnd" | "message/receiveEnd" | "message/didRevoked",
  messages: MessageRecord[],
): Push[] {
  // Groups follow the first appearance of their conversation: messages from x, y, x give two
  // pushes, x with two messages and then y with one.
  const byConversation = Map.groupBy(messages, ({ conversationId }) => conversationId);
  return [...byConversation.values()].map((together) => ({ eventName, eventData: { messages: together } }));
}
