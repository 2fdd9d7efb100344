import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { CHAT_APPLICATIONS } from "../../common/conversationKind.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { provideSingleChat } from "../conversation/creating.ts";
import { type RoomId, roomOf } from "../conversation/rooms.ts";
import { seatAtOwnRooms, tellRoom } from "../conversation/seats.ts";
import { post } from "./posting.ts";

/** Commands for people who want to be asked before others write to them. */
export const chatPermissions: Handlers<
  Pick<MessageCommands, "message/sendChatPermissionsApply" | "message/confirmChatPermissions">
> = {
  "message/sendChatPermissionsApply": ({ userId, description }, { organisation, me, session }) =>
    organisation.commit((change) => {
      const applicant = change.row<{ name: string }>`SELECT name FROM people WHERE id = ${me}`!;
      const asked = change.row`SELECT 1 FROM people WHERE id = ${userId} AND chat_rule = 'ask'`;
      if (!asked) throw new Refusal(FAILED, i18n.t("用户不存在"));
      seatAtOwnRooms(change, userId);
      const room = roomOf(CHAT_APPLICATIONS, userId);
      const content = {
        contentType: ContentType.kChatPermissionsApply,
        applyUserId: me,
        applyTitle: i18n.t("{name}申请与你聊天", { name: applicant.name }),
        applyContent: description,
        applyState: 0,
      } as const;
      const wording = { applyTitle: { text: "{name}申请与你聊天", person: me } };
      post(change, { room, sender: me, content, wording, session: session.fingerprint });
      tellRoom(change, room);
    }),

  "message/confirmChatPermissions": ({ messageId }, { organisation, me, session }) =>
    organisation.commit((change) => {
      const application = change.row<{ room: RoomId; applicant: UserId }>`
        UPDATE messages SET content = json_set(content, '$.applyState', 1)
        WHERE id = ${messageId} AND room = ${roomOf(CHAT_APPLICATIONS, me)} AND kind = 63
        RETURNING room, sender AS applicant`;
      if (!application) throw new Refusal(FAILED, i18n.t("此申请已处理"));
      const { room, applicant } = application;
      const isNew = change.row`
        INSERT OR IGNORE INTO chat_permissions (applicant, person) VALUES (${applicant}, ${me}) RETURNING person`;
      change.announce("permissionApproved", { id: messageId, userIds: [me, applicant] });
      if (!isNew) return;
      const chat = provideSingleChat(change, me, applicant);
      // These texts are translated when they are read, and pages turn a part of them into a link.
      const say = (content: Parameters<typeof post>[1]["content"], reader: UserId) =>
        post(change, { room: chat, sender: me, reader, content, session: session.fingerprint });
      say(
        {
          contentType: ContentType.kAgreeChatPermissionsApplyNotify,
          controlContent: "你已同意对方的聊天申请，可收藏联系人方便下次联系",
        },
        me,
      );
      say(
        {
          contentType: ContentType.kApprovedChatPermissionsApplyNotify,
          controlContent: "对方已同意你的聊天申请，可收藏联系人方便下次联系",
        },
        applicant,
      );
      tellRoom(change, chat);
      tellRoom(change, room);
    }),
};
