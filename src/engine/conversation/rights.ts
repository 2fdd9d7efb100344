import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { RoomFlag } from "../../common/codes/conversation.ts";
import { ContentType } from "../../common/codes/message.ts";
import { FILE_ASSISTANT } from "../../common/conversationKind.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { chatRules } from "../profile/permissions.ts";
import { isGroup, peerIn, type RoomId, roomOf } from "./rooms.ts";

/** What somebody is in a conversation. */
export interface Standing {
  room: RoomId;
  flag: number;
  owner: UserId;
  outside: "none" | "outerConv" | "mvConv";
  keepsName: boolean;
  isOwner: boolean;
  /** The owner too. */
  manages: boolean;
  gag: 0 | 1 | 2;
}

/** A group that was left or dismissed, by its own code. */
const NOT_A_MEMBER = 72;

interface StoredStanding extends Pick<Standing, "flag" | "owner" | "outside" | "gag"> {
  keepsName: number;
  isAdmin: number;
}

export function standingIn(organisation: Reader, me: UserId, conversationId: ConversationId): Standing {
  const room = roomOf(conversationId, me);
  const found = organisation.row<StoredStanding>`
    SELECT flag, owner, outside, keeps_name AS keepsName, is_admin AS isAdmin, gag
    FROM seats JOIN rooms ON id = room WHERE person = ${me} AND room = ${room} AND is_member`;
  if (!found || found.flag & RoomFlag.fMaskDismiss) throw new Refusal(NOT_A_MEMBER, i18n.t("你已不在该群聊中"));
  const { keepsName, isAdmin, ...rest } = found;
  const isOwner = found.owner === me;
  return { ...rest, room, keepsName: keepsName === 1, isOwner, manages: isOwner || isAdmin === 1 };
}

export function forbidden(): Refusal {
  return new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
}

export function groupOf(
  context: Pick<Context, "me">,
  organisation: Reader,
  conversationId: ConversationId,
  role: "member" | "manager" | "owner",
): Standing {
  const standing = standingIn(organisation, context.me, conversationId);
  const isAllowed = { member: true, manager: standing.manages, owner: standing.isOwner }[role];
  if (!isGroup(conversationId) || !isAllowed) throw forbidden();
  return standing;
}

/** The line that tells somebody why they cannot write here. */
export interface Objection {
  contentType:
    | typeof ContentType.kContentTextControl
    | typeof ContentType.kYouHaveNotChatPermissionsToSendMessage
    | typeof ContentType.kAddFriendTips;
  controlContent: string;
  isMuted: boolean;
}

/** Nothing when this person may write here. */
export function objectionTo(organisation: Reader, me: UserId, conversationId: ConversationId): Objection | undefined {
  const object = (
    controlContent: string,
    { isMuted = false, contentType = ContentType.kContentTextControl as Objection["contentType"] } = {},
  ): Objection => ({ contentType, controlContent, isMuted });

  let standing: Standing;
  try {
    standing = standingIn(organisation, me, conversationId);
  } catch (error) {
    if (error instanceof Refusal) return object(error.message);
    throw error;
  }
  const peer = peerIn(conversationId, me);
  if (peer) {
    const rule = chatRules({ organisation, me }, [peer])[0]?.rule ?? "closed";
    if (rule === "ask") {
      const contentType = ContentType.kYouHaveNotChatPermissionsToSendMessage;
      return object(i18n.t("你还没有与对方聊天的权限"), { contentType });
    }
    if (rule === "closed") return object(i18n.t("对方暂时无法接收消息"));
    const isStranger =
      standing.outside !== "none" &&
      !organisation.row`SELECT 1 FROM outside_contacts WHERE owner = ${peer} AND person = ${me}`;
    // Pages let the application follow.
    return isStranger
      ? object(i18n.t("你还不是对方的联系人，无法发送消息。"), { contentType: ContentType.kAddFriendTips })
      : undefined;
  }
  if (!isGroup(conversationId)) {
    const isWritable = conversationId === FILE_ASSISTANT || conversationId.startsWith("O:");
    return isWritable ? undefined : object(i18n.t("该会话不支持发送消息"));
  }
  const { flag, gag, manages } = standing;
  if (flag & RoomFlag.fMaskIsPartyRoomClose) return object(i18n.t("该部门群已关闭"));
  if (manages) return undefined;
  // Pages know this very line: they put the refused text back into the box.
  if (flag & RoomFlag.fMaskAllBan && gag !== 2) {
    return object(i18n.t("群主或群管理员已开启“全员禁言”"), { isMuted: true });
  }
  return gag === 1 ? object(i18n.t("你已经被群主或群管理员禁言"), { isMuted: true }) : undefined;
}
