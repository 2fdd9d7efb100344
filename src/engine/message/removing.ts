import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import { minutesToRecall } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { forgetMissed } from "../conversation/missed.ts";
import { standingIn } from "../conversation/rights.ts";
import { conversationOf, type RoomId, roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";
import { steadyClock } from "../timekeeping.ts";
import { newestNumber } from "./posting.ts";
import { removeFromIndex } from "./searchIndex.ts";

type RemovingCommand =
  | "message/isMessageCanRevoke"
  | "message/revokeMessage"
  | "message/deleteMessages"
  | "message/deleteConversationMessages";

export const removing: Handlers<Pick<MessageCommands, RemovingCommand>> = {
  "message/isMessageCanRevoke": ({ messageId }, { organisation, me }) => ({
    isMessageCanRevoke: revocable(organisation, me, messageId) !== undefined,
  }),

  "message/revokeMessage": ({ messageId }, { organisation, me }) =>
    organisation.commit((change) => {
      const room = revocable(change, me, messageId);
      if (!room) {
        const written = change.row<{ room: RoomId }>`SELECT room FROM messages WHERE id = ${messageId}`;
        if (written) standingIn(change, me, conversationOf(written.room)); // refuses whoever is no longer in the group
        throw new Refusal(FAILED, i18n.t("消息已超过可撤回的时间"));
      }
      const { number } = change.row<{ number: number }>`
        UPDATE messages SET revoked = unixepoch() WHERE id = ${messageId} RETURNING number`!;
      removeFromIndex(change, number);
      change.announce("messagesRevoked", { ids: [messageId] });
      tellRoom(change, room);
    }),

  "message/deleteMessages": ({ messageIds }, { organisation, me }) =>
    organisation.commit((change) => {
      const asked = change.rows<{ id: MessageId; room: RoomId }>`
        SELECT messages.id, messages.room FROM json_each(${JSON.stringify(messageIds)}) AS asked
        CROSS JOIN messages ON messages.id = asked.value
        CROSS JOIN seats ON seats.person = ${me} AND seats.room = messages.room
        WHERE reader IN ('', ${me})`;
      const ids = JSON.stringify(asked.map(({ id }) => id));
      change.run`
        INSERT INTO marks (message, person, is_deleted)
        SELECT number, ${me}, 1 FROM messages WHERE id IN (SELECT value FROM json_each(${ids}))
        ON CONFLICT DO UPDATE SET is_deleted = 1`;
      const push = { eventName: "message/didDelete", eventData: { messageIds } } as const;
      if (asked.length > 0) change.announce("pushTo", { userIds: [me], push });
      // Its last message may be another one now, and less may be new in it.
      for (const room of new Set(asked.map(({ room }) => room))) tellRoom(change, room, { only: [me] });
    }),

  "message/deleteConversationMessages": ({ conversationId }, { organisation, me }) =>
    organisation.commit((change) => {
      const room = roomOf(conversationId, me);
      const now = newestNumber(change);
      const cleared = change.row`
        UPDATE seats SET after = ${now}, read_to = ${now}, marks_seen_to = ${now}, is_marked_unread = 0,
          touched = max(touched, coalesce((SELECT max(time) FROM messages WHERE messages.room = ${room}), 0))
        WHERE person = ${me} AND room = ${room} RETURNING room`;
      if (!cleared) return;
      forgetMissed(change, [room], [me]);
      const push = { eventName: "conversation/batchMessagesDidDelete", eventData: { conversationId } } as const;
      change.announce("pushTo", { userIds: [me], push });
      tellRoom(change, room, { only: [me] });
    }),
};

/** The room of a message, if its sender may still recall it. */
function revocable(organisation: Reader, me: UserId, messageId: MessageId): RoomId | undefined {
  const sent = organisation.row<{ room: RoomId; time: number; isOutside: number }>`
    SELECT messages.room, time, outside <> 'none' AS isOutside FROM messages JOIN rooms ON rooms.id = messages.room
    JOIN seats ON seats.person = ${me} AND seats.room = messages.room AND is_member
    WHERE messages.id = ${messageId} AND sender = ${me} AND state = 'sent' AND counts`;
  if (!sent) return undefined;
  const minutes = minutesToRecall(switchValue(organisation, "qz254_revoke_time_setting"), Boolean(sent.isOutside));
  return steadyClock.now() / 1000 - sent.time <= minutes * 60 ? sent.room : undefined;
}
