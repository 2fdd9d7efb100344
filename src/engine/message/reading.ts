import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import { withFirstOfRecord } from "../../common/largeRecords.ts";
import type { Handlers } from "../context.ts";
import { roomOf } from "../conversation/rooms.ts";
import { switchValue } from "../data/switches.ts";
import { messagesIn } from "./keeping.ts";
import { keepReading } from "./keptReadings.ts";
import { messagesById } from "./records.ts";

type ReadingCommand =
  | "message/getConversationMessages"
  | "message/getMessages"
  | "message/isReadReceiptMode"
  | "message/confirmMessage"
  | "message/getConfirmMessageReaders"
  | "message/getConfirmMessageUnreadUsers"
  | "message/getMessageSensitiveWords";

const PAGE = 21;

export const reading: Handlers<Pick<MessageCommands, ReadingCommand>> = {
  "message/getConversationMessages": (asked, context) => {
    const { organisation, me } = context;
    const { conversationId, count = PAGE, firstMessageId, isNew, isBrief } = asked;
    const room = roomOf(conversationId, me);
    const anchor = String(firstMessageId || "0");
    const known = organisation.row<{ number: number }>`
      SELECT number FROM messages WHERE id = ${anchor} AND room = ${room}`?.number;
    // Without a known message: from the newest on.
    const number = known ?? Number.MAX_SAFE_INTEGER;
    const ids = isNew
      ? organisation.rows<{ id: MessageId }>`
          SELECT id FROM messages JOIN seats ON seats.person = ${me} AND seats.room = messages.room
          WHERE messages.room = ${room} AND number > max(after, ${number}) AND number <= until AND reader IN ('', ${me})
            AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = number AND person = ${me})
          ORDER BY number LIMIT ${count}`.reverse()
      : organisation.rows<{ id: MessageId }>`
          SELECT id FROM messages JOIN seats ON seats.person = ${me} AND seats.room = messages.room
          WHERE messages.room = ${room} AND number > after AND number <= until AND number < ${number}
            AND reader IN ('', ${me})
            AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = number AND person = ${me})
          ORDER BY number DESC LIMIT ${count}`;
    const messages = messagesById(
      context,
      me,
      ids.map(({ id }) => id),
    );
    return { messages: isBrief ? messages.map(withFirstOfRecord) : messages };
  },

  "message/getMessages": ({ messageIds, isBrief, collectionId }, context) => {
    const ids = messageIds.map((id) => String(id) as MessageId);
    const messages = messagesIn(context, ids, collectionId);
    return { messages: isBrief ? messages.map(withFirstOfRecord) : messages };
  },

  "message/isReadReceiptMode": (_, { organisation }) => ({
    isReadReceiptMode: switchValue(organisation, "isReadReceiptMode") === true,
  }),

  "message/confirmMessage": ({ messageIds }, context) => keepReading(context, { kind: "confirmed", messageIds }),

  "message/getConfirmMessageReaders": ({ messageId }, { organisation, me }) => ({
    users: organisation.rows<{ userId: UserId }>`
      SELECT marks.person AS userId FROM messages JOIN marks ON message = number AND is_confirmed
      JOIN seats AS own ON own.person = ${me} AND own.room = messages.room AND number > own.after AND number <= own.until
      WHERE id = ${messageId}`,
  }),

  "message/getConfirmMessageUnreadUsers": ({ messageId }, { organisation, me }) => {
    const people = organisation.rows<{ person: UserId }>`
      SELECT seats.person FROM messages
      JOIN seats ON seats.room = messages.room AND number > seats.after AND number <= seats.until
      JOIN seats AS own ON own.person = ${me} AND own.room = messages.room AND number > own.after AND number <= own.until
      WHERE id = ${messageId} AND seats.person <> sender
        AND NOT EXISTS (SELECT 1 FROM marks WHERE message = number AND marks.person = seats.person AND is_confirmed)
        AND NOT EXISTS (SELECT 1 FROM absences WHERE absences.person = seats.person AND absences.room = messages.room
          AND number > absences.after AND number <= absences.until)
      ORDER BY seats.place`;
    return { userIdList: people.map(({ person }) => person) };
  },

  // Nothing to load: the list is read for each message.
  "message/getMessageSensitiveWords": () => {},
};
