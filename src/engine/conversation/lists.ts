import { setImmediate as otherCalls } from "node:timers/promises";
import type { ConversationListCommands } from "../../bridge/commands/conversation.ts";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId } from "../../bridge/ids.ts";
import { APP_FOLDER, EXTERNAL_FOLDER } from "../../common/conversationKind.ts";
import type { Context, Handlers } from "../context.ts";
import { isInList, recordsOfRooms, roomsInside } from "./records.ts";
import { type RoomId, roomOf } from "./rooms.ts";
import type { SearchingCommand } from "./search.ts";

type ReadingCommand = Exclude<keyof ConversationListCommands, SearchingCommand>;

const ROOMS_AT_ONCE = 100;

export const lists: Handlers<Pick<ConversationListCommands, ReadingCommand>> = {
  "conversation/getConversations": async ({ filterType, conversationIds = [] }, context) => {
    const { organisation, me } = context;
    switch (filterType) {
      case "ids":
        return { conversations: recordsByIds(context, conversationIds) };
      case "hiddenApp":
        return { conversations: listed(context, roomsInside(organisation, me, APP_FOLDER)) };
      case "outerActive":
        return { conversations: listed(context, roomsInside(organisation, me, EXTERNAL_FOLDER)) };
      case "allActive":
        return { conversations: await listedInTurns(context, ownRooms(context)) };
    }
  },

  "conversation/getAllCollected": (_, context) => ({
    conversations: recordsOfRooms(context.organisation, context.me, savedRooms(context)),
  }),

  "conversation/hasCollectSaasConversation": (_, context) => ({
    result: savedRooms(context).some((room) => room.startsWith("E:")),
  }),

  "conversation/getConversationUnreadCount": ({ conversationId }, context) => ({
    unreadCount: recordsByIds(context, [conversationId])[0]?.unreadCount ?? 0,
  }),
};

function recordsByIds({ organisation, me }: Context, conversationIds: readonly ConversationId[]): ConversationRecord[] {
  return recordsOfRooms(
    organisation,
    me,
    conversationIds.map((id) => roomOf(id, me)),
  );
}

/**
 * Lists conversations in parts, so that other commands, such as those of visible rows, need not wait for thousands of
 * records. What changes meanwhile is pushed.
 */
async function listedInTurns({ organisation, me }: Context, rooms: RoomId[]): Promise<ConversationRecord[]> {
  const records: ConversationRecord[] = [];
  for (let from = 0; from < rooms.length; from += ROOMS_AT_ONCE) {
    if (from > 0) await otherCalls();
    records.push(...recordsOfRooms(organisation, me, rooms.slice(from, from + ROOMS_AT_ONCE)));
  }
  return records.filter(isInList);
}

function listed({ organisation, me }: Context, rooms: RoomId[]): ConversationRecord[] {
  return recordsOfRooms(organisation, me, rooms).filter(isInList);
}

/** Conversations at the top level: internal ones, and the folders that contain the others. */
function ownRooms({ organisation, me }: Context): RoomId[] {
  const rooms = organisation.rows<{ room: RoomId }>`
    SELECT room FROM seats JOIN rooms ON id = room
    WHERE person = ${me} AND outside = 'none' AND NOT is_hidden_app`;
  return rooms.map(({ room }) => room);
}

function savedRooms({ organisation, me }: Context): RoomId[] {
  const rooms = organisation.rows<{ room: RoomId }>`
    SELECT room FROM seats WHERE person = ${me} AND is_saved AND is_member`;
  return rooms.map(({ room }) => room);
}
