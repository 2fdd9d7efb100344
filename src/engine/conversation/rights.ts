/*
 * Works out what a person may do in a conversation from their seat and its room in the database.
 * `standingIn` is the base: it maps the conversation to a room, loads both rows at once and throws
 * a `Refusal` for whoever has no place there. `groupOf` adds the check of one right and throws as
 * well, while `objectionTo` catches that refusal and returns it as a line to show. Nothing is kept
 * between calls, so each one reads the current state.
 */
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ConversationRefusal, RoomFlag } from "../../common/codes/conversation.ts";
import { ContentType } from "../../common/codes/message.ts";
import { FILE_ASSISTANT } from "../../common/conversationKind.ts";
import { type GroupRight, type GroupStanding, may } from "../../common/groupRights.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { chatRules } from "../profile/permissions.ts";
import { mayUse } from "../workbench/users.ts";
import { isGroup, peerIn, type RoomId, roomOf } from "./rooms.ts";

/** Role and restrictions of somebody in a conversation. */
export interface Standing extends GroupStanding {
  room: RoomId;
  owner: UserId;
  outside: "none" | "outerConv" | "mvConv";
}

interface StoredStanding extends Pick<Standing, "flag" | "owner" | "outside" | "gag"> {
  keepsName: number;
  isAdmin: number;
}

export function standingIn(organisation: Reader, me: UserId, conversationId: ConversationId): Standing {
  const room = roomOf(conversationId, me);
  const found = organisation.row<StoredStanding>`
    SELECT flag, owner, outside, keeps_name AS keepsName, is_admin AS isAdmin, gag
    FROM seats JOIN rooms ON id = room WHERE person = ${me} AND room = ${room} AND is_member`;
  // A seat with `is_member` off is not found at all, so it ends in the same refusal as no seat.
  // The flag is tested separately because a dismissed room may still have a member, such as its
  // owner.
  if (!found || found.flag & RoomFlag.fMaskDismiss)
    throw new Refusal(ConversationRefusal.notMember, i18n.t("你已不在该群聊中"));
  const { keepsName, isAdmin, ...rest } = found;
  // Ownership is tested first, so an owner whose seat also has `is_admin` set is still "owner".
  const role = found.owner === me ? "owner" : isAdmin ? "administrator" : "member";
  return { ...rest, room, role, isOutside: found.outside !== "none", keepsName: keepsName === 1 };
}

export function forbidden(): Refusal {
  return new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
}

const refusalOf = (right: GroupRight) =>
  right === "writeNotice" ? new Refusal(FAILED, i18n.t("只有群主或管理员才能修改群公告")) : forbidden();

/** The standing of `me` in the group. Throws if they lack the right. */
export function groupOf(
  context: Pick<Context, "me">,
  organisation: Reader,
  conversationId: ConversationId,
  right: GroupRight,
): Standing {
  const standing = standingIn(organisation, context.me, conversationId);
  // Membership was checked above, so an outsider gets `notMember` and only a member gets the
  // refusal for the right. Ids without the prefix R: or E: are refused whatever the role.
  if (!isGroup(conversationId) || !may(right, standing)) throw refusalOf(right);
  return standing;
}

/** Why somebody cannot write in a conversation, as a line below the messages. */
export interface Objection {
  contentType:
    | typeof ContentType.kContentTextControl
    | typeof ContentType.kYouHaveNotChatPermissionsToSendMessage
    | typeof ContentType.kAddFriendTips;
  controlContent: string;
  isMuted: boolean;
}

/** Undefined if the person may write. */
export function objectionTo(organisation: Reader, me: UserId, conversationId: ConversationId): Objection | undefined {
  const object = (
    controlContent: string,
    { isMuted = false, contentType = ContentType.kContentTextControl as Objection["contentType"] } = {},
  ): Objection => ({ contentType, controlContent, isMuted });

  let standing: Standing;
  try {
    standing = standingIn(organisation, me, conversationId);
  } catch (error) {
    // Only a `Refusal` becomes a line for the person. Other errors, such as a failed query, must
    // go on to the caller.
    if (error instanceof Refusal) return object(error.message);
    throw error;
  }
  const peer = peerIn(conversationId, me);
  if (peer) {
    // Without a rule for the peer the chat counts as closed, so a missing answer blocks writing
    // instead of allowing it.
    const rule = chatRules({ organisation, me }, [peer])[0]?.rule ?? "closed";
    if (rule === "ask") {
      const contentType = ContentType.kYouHaveNotChatPermissionsToSendMessage;
      return object(i18n.t("你还没有与对方聊天的权限"), { contentType });
    }
    if (rule === "closed") return object(i18n.t("对方暂时无法接收消息"));
    // Pages then offer to ask for permission.
    return rule === "contactsOnly"
      ? object(i18n.t("你还不是对方的联系人，无法发送消息。"), { contentType: ContentType.kAddFriendTips })
      : undefined;
  }
  if (!isGroup(conversationId)) {
    // In a room with the prefix O: the owner is the number of an application, as text, hence the
    // conversion. Of the remaining conversations only the file assistant can be written to.
    const isWritable = conversationId.startsWith("O:")
      ? mayUse(organisation, me, Number(standing.owner))
      : conversationId === FILE_ASSISTANT;
    return isWritable ? undefined : object(i18n.t("该会话不支持发送消息"));
  }
  // This comes before the check of the right, so it stops owners and administrators too, and
  // `isMuted` stays false.
  if (standing.flag & RoomFlag.fMaskIsPartyRoomClose) return object(i18n.t("该部门群已关闭"));
  if (may("speak", standing)) return undefined;
  // Pages compare the first of these texts: after it they put the message back into the text box.
  const isForAll = standing.flag & RoomFlag.fMaskAllBan;
  // When the ban for all and a personal one apply together, the text for all wins.
  const reason = isForAll ? i18n.t("群主或群管理员已开启“全员禁言”") : i18n.t("你已经被群主或群管理员禁言");
  return object(reason, { isMuted: true });
}
