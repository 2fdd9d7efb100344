import type { ConversationStateCommands } from "../../bridge/commands/conversation.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { PresenceCode } from "../../common/codes/user.ts";
import { EXTERNAL_FOLDER } from "../../common/conversationKind.ts";
import { orderTime } from "../clock.ts";
import type { Context, Handlers } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import { keepReading } from "../message/keptReadings.ts";
import { newestNumber, post } from "../message/posting.ts";
import { voiceCommands } from "../message/voices.ts";
import { forgetMissed } from "./missed.ts";
import { recordsOfRooms, roomsInside } from "./records.ts";
import { peerIn, type RoomId, roomOf } from "./rooms.ts";
import { tellRoom } from "./seats.ts";
import { hearTyping, tellTyping } from "./typing.ts";

export const state: Handlers<ConversationStateCommands> = {
  "conversation/topConversation": ({ conversationId, isTop }, context) =>
    changeSeat(context, conversationId, (change, room, me) => {
      change.run`UPDATE seats SET is_pinned = ${Number(isTop)} WHERE person = ${me} AND room = ${room}`;
    }),

  "conversation/blockConversation": ({ conversationId, isBlocked }, context) =>
    changeSeat(context, conversationId, (change, room, me) => {
      change.run`UPDATE seats SET is_muted = ${Number(isBlocked)} WHERE person = ${me} AND room = ${room}`;
    }),

  "conversation/setCollected": ({ conversationId, isCollect }, context) => {
    const { organisation, me } = context;
    organisation.commit((change) => {
      const saved = change.row`
        UPDATE seats SET is_saved = ${Number(isCollect)} WHERE person = ${me} AND room = ${roomOf(conversationId, me)}
        RETURNING room`;
      if (saved) change.announce("conversationSaved", { conversationId, userId: me });
    });
  },

  "conversation/markAsUnread": ({ conversationId }, context) =>
    changeSeat(context, conversationId, (change, room, me) => {
      change.run`UPDATE seats SET is_marked_unread = 1 WHERE person = ${me} AND room = ${room}`;
    }),

  "conversation/takeBackUnreadMark": ({ conversationId }, context) =>
    keepReading(context, { kind: "unmarked", conversationId }),

  "conversation/clearConversationUnreadCount": ({ conversationId, seenIds, givenUpTo }, context) => {
    if (seenIds || givenUpTo) {
      return keepReading(context, { kind: "seen", conversationId, seenIds: seenIds ?? [], givenUpTo });
    }
    changeSeat(context, conversationId, (change, room, me) => {
      // The folder has no unread count of its own: the conversations in it are marked as read.
      const inside = conversationId === EXTERNAL_FOLDER ? unreadInside(change, me) : [];
      const rooms = [room, ...inside];
      change.run`
        UPDATE seats SET read_to = ${newestNumber(change)}, is_marked_unread = 0
        WHERE person = ${me} AND room IN (SELECT value FROM json_each(${JSON.stringify(rooms)}))`;
      forgetMissed(change, rooms, [me]);
      for (const read of inside) tellRoom(change, read, { only: [me] });
    });
  },

  "conversation/clearConfirmInviteMessageCount": ({ conversationId }, context) =>
    changeSeat(context, conversationId, (change, room, me) => {
      change.run`UPDATE seats SET marks_seen_to = ${newestNumber(change)} WHERE person = ${me} AND room = ${room}`;
    }),

  "conversation/removeConversation": ({ conversationId }, context) =>
    changeSeat(context, conversationId, (change, room, me) => {
      const now = newestNumber(change);
      change.run`
        UPDATE seats SET removed_at = ${now}, read_to = ${now}, marks_seen_to = ${now}, is_marked_unread = 0
        WHERE person = ${me} AND room = ${room}`;
      forgetMissed(change, [room], [me]);
    }),

  "conversation/updateConversationTime": ({ conversationIds }, context) => {
    for (const conversationId of conversationIds) {
      changeSeat(context, conversationId, (change, room, me) => {
        // Whoever uses a removed conversation again finds it in the list from then on.
        change.run`
          UPDATE seats SET touched = ${orderTime(change)}, removed_at = NULL
          WHERE person = ${me} AND room = ${room}`;
      });
    }
  },

  "conversation/saveModelMessageAndNotify": ({ conversationId, messageContent }, context) =>
    changeSeat(context, conversationId, (change, room, me) => {
      post(change, {
        room,
        sender: me,
        reader: me,
        content: {
          contentType: ContentType.kContentTextControl,
          controlContent: messageContent,
          controlType: 0,
          linkText: "",
          extraContent: "",
        },
        session: context.session.fingerprint,
      });
    }),

  "conversation/AddUserFreqByConversation": ({ userId }, { organisation, me }) =>
    organisation.commit(
      (change) => change.run`
        INSERT INTO contact_counts (owner, person, count) SELECT ${me}, id, 1 FROM people WHERE id = ${userId}
        ON CONFLICT DO UPDATE SET count = count + 1`,
    ),

  "conversation/setTypingConversationStatus": ({ conversationId, conversationTypingStatus }, context) => {
    const { organisation, me } = context;
    const peer = peerIn(conversationId, me);
    if (!peer || conversationTypingStatus === ENTERED) return;
    organisation.commit((change) => {
      if (!change.row`SELECT 1 FROM seats WHERE person = ${me} AND room = ${conversationId}`) return;
      tellTyping(change, { conversationId, userId: me, peer, isTyping: conversationTypingStatus === BEGINS });
    });
    if (conversationTypingStatus === BEGINS) hearTyping();
  },

  "conversation/getMemberTypingStatusInConversation": ({ conversationId }, { organisation, me }) => ({
    // People who have gone offline are not typing.
    userTypeStatus: organisation.rows<{ userId: UserId; typeStatus: 1 }>`
      SELECT typing.person AS userId, 1 AS typeStatus FROM typing
      JOIN seats ON seats.person = ${me} AND seats.room = typing.room
      JOIN presences ON presences.person = typing.person AND presences.status <> ${PresenceCode.offline}
      WHERE typing.room = ${roomOf(conversationId, me)} AND typing.person <> ${me}`,
  }),

  ...voiceCommands,

  "conversation/sendReadState": ({ messageId }, context) => keepReading(context, { kind: "heard", messageId }),
};

function unreadInside(change: Change, me: UserId): RoomId[] {
  return recordsOfRooms(change, me, roomsInside(change, me, EXTERNAL_FOLDER))
    .filter(({ unreadCount }) => unreadCount > 0)
    .map(({ conversationId }) => roomOf(conversationId, me));
}

const [ENTERED, , BEGINS] = [0, 1, 2] as const;

/** Changes something that concerns this person only. */
function changeSeat(
  context: Context,
  conversationId: ConversationId,
  work: (change: Change, room: RoomId, me: UserId) => void,
): void {
  const { organisation, me } = context;
  const room = roomOf(conversationId, me);
  organisation.commit((change) => {
    if (!change.row`SELECT 1 FROM seats WHERE person = ${me} AND room = ${room}`) return;
    work(change, room, me);
    tellRoom(change, room, { only: [me] });
  });
}
