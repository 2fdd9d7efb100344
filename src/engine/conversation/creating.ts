import { randomBytes } from "node:crypto";
import type { GroupCommands } from "../../bridge/commands/conversation.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ConversationRefusal, RoomFlag } from "../../common/codes/conversation.ts";
import { ContentType } from "../../common/codes/message.ts";
import { SERVER_ERROR } from "../../common/codes/serverError.ts";
import { kMvCorpId } from "../../common/codes/user.ts";
import { SERVICE_NOTIFICATIONS, singleChatOf } from "../../common/conversationKind.ts";
import { LONGEST_GROUP_NAME } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import { orderTime } from "../clock.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { post } from "../message/posting.ts";
import { plainName } from "../names.ts";
import { chatRules, isAuthorised } from "../profile/permissions.ts";
import { readableName } from "../profile/readableName.ts";
import { refuseTooLarge } from "./groupSize.ts";
import { membersLine } from "./lines.ts";
import { isInList, recordsOfRooms } from "./records.ts";
import { isGroup, type RoomId, roomOf } from "./rooms.ts";
import { seatPeople, tellRoom } from "./seats.ts";

type CreatingCommand =
  | "conversation/createConversation"
  | "conversation/createConversationByParam"
  | "conversation/canOpenConversation"
  | "conversation/createConversationBeforeVerifyUserId"
  | "conversation/openFeedback"
  | "conversation/exchangeRoomIdToChatId"
  | "conversation/exchangeChatIdToRoomId";

export const creating: Handlers<Pick<GroupCommands, CreatingCommand>> = {
  "conversation/createConversation": ({ userIds, conversationName, otherUserId }, context) => {
    const others = othersIn(context, userIds);
    const conversationId =
      others.length > 1
        ? createGroup(context, others, { name: conversationName, grownFrom: peopleNamed([otherUserId])[0] })
        : openSingleChat(context, others[0] ?? context.me);
    return { conversationId };
  },

  "conversation/createConversationByParam": ({ groupName, userIdList, saveToContacts, openNickName }, context) => {
    const others = othersIn(context, userIdList);
    const flag = openNickName ? RoomFlag.fMaskOpenNickName : 0;
    const conversationId =
      others.length > 1
        ? createGroup(context, others, { name: groupName, flag, isSaved: saveToContacts })
        : openSingleChat(context, others[0] ?? context.me);
    return { conversationId, roomId: conversationId };
  },

  "conversation/canOpenConversation": ({ userIds }, context) => {
    const { organisation, me } = context;
    const others = reachable(context, othersIn(context, userIds));
    const known = others.length > 1 ? groupOfExactly(organisation, [me, ...others]) : singleChatOf(me, others[0] ?? me);
    const isThere = known && organisation.row`SELECT 1 FROM seats WHERE person = ${me} AND room = ${known}`;
    if (isThere) return { conversationId: known };
    throw new Refusal(ConversationRefusal.notCreated, "", { userIdList: userIds });
  },

  "conversation/createConversationBeforeVerifyUserId": ({ userIds, externalIds = [] }, context) => {
    const { organisation, me } = context;
    const planned = [...new Set([...userIds, ...externalIds])];
    const unreachable = chatRules({ organisation, me }, planned).filter(({ rule }) => rule !== "open");
    if (unreachable.length === 0) return { userIdList: planned };
    const userList = planned.filter((userId) => !unreachable.some((person) => person.userId === userId));
    throw new Refusal(ConversationRefusal.someCannotJoin, "", {
      msg: i18n.t("部分成员无法加入会话，是否继续？"),
      userList,
      userIdList: [],
    });
  },

  "conversation/openFeedback": (_, { organisation, me }) => {
    const conversationId = SERVICE_NOTIFICATIONS;
    organisation.commit((change) => {
      change.run`
        UPDATE seats SET removed_at = NULL, touched = ${orderTime(change)}
        WHERE person = ${me} AND room = ${roomOf(conversationId, me)}`;
      tellRoom(change, roomOf(conversationId, me));
    });
    return { conversationId };
  },

  "conversation/exchangeRoomIdToChatId": ({ roomId, agentId }) => ({
    chatId: Buffer.from(JSON.stringify([roomId, String(agentId || "")])).toString("base64url"),
  }),

  "conversation/exchangeChatIdToRoomId": ({ chatId, agentId }, { organisation, me }) => {
    const [room = "", agent] = readChatId(chatId);
    const isKnown = organisation.row`SELECT 1 FROM seats WHERE person = ${me} AND room = ${room} AND is_member`;
    if (!isKnown || agent !== String(agentId || "")) throw new Refusal(FAILED);
    return { conversationId: room as ConversationId };
  },
};

interface NewGroup {
  name?: string;
  flag?: number;
  isSaved?: boolean;
  /** The peer in the single chat from which the group was made. */
  grownFrom?: UserId;
}

function createGroup(context: Context, others: UserId[], group: NewGroup): ConversationId {
  return context.organisation.commit((change) => addGroup(context, change, invited(context, others), group));
}

export function addGroup(
  context: Context,
  change: Change,
  others: readonly UserId[],
  { name: wanted = "", flag = 0, isSaved = false, grownFrom }: NewGroup = {},
): ConversationId {
  const name = plainName(wanted);
  const { me, session } = context;
  if (name.length > LONGEST_GROUP_NAME) throw new Refusal(FAILED, i18n.t("群名称过长"));
  const outside = outsideOf(change, me, others);
  refuseTooLarge(change, outside, others.length + 1, i18n.t("超过人数限制，无法创建群聊"));
  refuseUnlessConnected(context, outside);
  const conversationId = newGroupId(outside !== "none");
  const room = roomOf(conversationId, me);
  change.run`
    INSERT INTO rooms (id, name, owner, flag, outside) VALUES (${room}, ${name}, ${me}, ${flag}, ${outside})`;
  seatPeople(change, room, [me, ...others]);
  if (isSaved) change.run`UPDATE seats SET is_saved = 1 WHERE person = ${me} AND room = ${room}`;
  const origin = grownFrom && { originUidOfSConv: grownFrom, singleConversationId: singleChatOf(me, grownFrom) };
  const content = membersLine(change, ContentType.kCreateRoom, others, {
    isShareHistoryMsg: Boolean(origin),
    ...origin,
  });
  post(change, { room, sender: me, content, session: session.fingerprint });
  tellRoom(change, room);
  return conversationId;
}

/** The peer's list does not show the chat before the first message. */
function openSingleChat(context: Context, other: UserId): ConversationId {
  const { organisation, me } = context;
  refuseUnlessConnected(context, outsideOf(organisation, me, [other]));
  const conversationId = singleChatOf(me, other);
  organisation.commit((change) => {
    const room = provideSingleChat(change, me, other);
    // A chat that is in the list keeps its place there.
    if (!recordsOfRooms(change, me, [room]).some(isInList)) {
      change.run`
        UPDATE seats SET removed_at = NULL, touched = ${orderTime(change)}
        WHERE person = ${me} AND room = ${room}`;
    }
    tellRoom(change, room, { only: [me] });
  });
  return conversationId;
}

export function provideSingleChat(change: Change, one: UserId, other: UserId): RoomId {
  const room = singleChatOf(one, other) as string as RoomId;
  const outside = outsideOf(change, one, [other]);
  change.run`INSERT OR IGNORE INTO rooms (id, owner, outside) VALUES (${room}, ${one}, ${outside})`;
  for (const person of new Set([one, other])) {
    change.run`INSERT OR IGNORE INTO seats (person, room, removed_at) VALUES (${person}, ${room}, 0)`;
  }
  return room;
}

export function outsideOf(
  organisation: Reader,
  me: UserId,
  others: readonly UserId[],
): "none" | "outerConv" | "mvConv" {
  const companies = organisation.rows<{ company: string }>`
    SELECT DISTINCT company FROM people WHERE id IN (SELECT value FROM json_each(${JSON.stringify(others)}))
      AND company <> (SELECT company FROM people WHERE id = ${me})`;
  if (companies.length === 0) return "none";
  return companies.some(({ company }) => company === kMvCorpId) ? "mvConv" : "outerConv";
}

export function refuseUnlessConnected(context: Context, outside: "none" | "outerConv" | "mvConv"): void {
  if (outside === "none") return;
  const { organisation, me } = context;
  if (!isAuthorised(context)) throw new Refusal(SERVER_ERROR.QZErrQZMVNeedRefreshToken);
  const hasRealName = organisation.row`SELECT 1 FROM people WHERE id = ${me} AND is_real_name_verified`;
  if (outside === "mvConv" && !hasRealName) throw new Refusal(SERVER_ERROR.QZErrQZMVOutRoomNotRealName);
}

function newGroupId(isOutside: boolean): ConversationId {
  const number = randomBytes(8).readBigUInt64BE() | (1n << 63n);
  return `${isOutside ? "E" : "R"}:${number}` as ConversationId;
}

/** The other people in the list, without duplicates. */
export function othersIn(context: Inviter, userIds: readonly UserId[]): UserId[] {
  const asked = [...new Set(userIds)].filter((userId) => userId !== context.me);
  const people = context.organisation.rows<{ id: UserId; hasLeft: number }>`
    SELECT people.id, status = 'left' AS hasLeft FROM json_each(${JSON.stringify(asked)}) AS asked
    CROSS JOIN people ON people.id = asked.value ORDER BY asked.key`;
  if (people.length < asked.length) throw new Refusal(FAILED, i18n.t("用户不存在"));
  const gone = people.filter(({ hasLeft }) => hasLeft).map(({ id }) => id);
  if (gone.length > 0) throw new Refusal(FAILED, i18n.t("管理员已将{a}从单位中删除", { a: listed(context, gone) }));
  return people.map(({ id }) => id);
}

interface Inviter {
  organisation: Reader;
  me: UserId;
}

function reachable(context: Inviter, userIds: UserId[]): UserId[] {
  const isBarred = chatRules(context, userIds).some(({ rule }) => rule === "closed");
  if (isBarred) throw new Refusal(FAILED, i18n.t("对方暂时无法接收消息"));
  return userIds;
}

/** Refuses people to whom the inviter may not write: they cannot be added to groups either. */
export function invited(context: Inviter, userIds: UserId[]): UserId[] {
  const rules = chatRules(context, userIds);
  const refused = rules.filter(({ rule }) => rule !== "open").map(({ userId }) => userId);
  if (refused.length === 0) return userIds;
  throw new Refusal(FAILED, i18n.t("你没有权限邀请{0}进入群聊", { 0: listed(context, refused) }));
}

const listed = ({ organisation, me }: Inviter, userIds: UserId[]): string =>
  userIds.map((userId) => readableName(organisation, me, userId)).join(i18n.t("、"));

function peopleNamed(ids: (UserId | number | undefined)[]): UserId[] {
  return ids
    .filter(Boolean)
    .map((id) => String(id) as UserId)
    .filter((id) => id !== "0");
}

export function groupOfExactly(organisation: Reader, userIds: readonly UserId[]): ConversationId | undefined {
  const wanted = JSON.stringify(userIds);
  const found = organisation.rows<{ room: ConversationId }>`
    SELECT own.room FROM seats AS own JOIN rooms ON rooms.id = own.room
    WHERE own.person = ${userIds[0]!} AND own.is_member AND NOT rooms.flag & ${RoomFlag.fMaskDismiss}
      AND (SELECT count(*) FROM seats WHERE room = own.room AND is_member) = ${userIds.length}
      AND NOT EXISTS (SELECT 1 FROM seats WHERE room = own.room AND is_member
        AND person NOT IN (SELECT value FROM json_each(${wanted})))`;
  return found.find(({ room }) => isGroup(room))?.room;
}

function readChatId(chatId: string): string[] {
  try {
    const parts: unknown = JSON.parse(Buffer.from(chatId, "base64url").toString());
    return Array.isArray(parts) ? parts.map(String) : [];
  } catch {
    return [];
  }
}
