import type { GroupCommands } from "../../bridge/commands/conversation.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ConversationRefusal, RoomFlag } from "../../common/codes/conversation.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { type GroupRight, isNamedByManagers } from "../../common/groupRights.ts";
import { LONGEST_GROUP_NAME, LONGEST_NICK_NAME, MOST_ADMINISTRATORS } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import { type Post, post } from "../message/posting.ts";
import { plainName } from "../names.ts";
import { tipLine } from "./lines.ts";
import { forbidden, groupOf, objectionTo, type Standing } from "./rights.ts";
import type { RoomId } from "./rooms.ts";
import { membersIn, peopleIn, tellRoom } from "./seats.ts";

type AdministrationCommand =
  | "conversation/addConversationAdmin"
  | "conversation/removeConversationAdmin"
  | "conversation/changeConversationMaster"
  | "conversation/resortConversationMember"
  | "conversation/modifyConversationMemberGapType"
  | "conversation/modifyConversationNickName"
  | "conversation/updateConversationName"
  | "conversation/publishConversationNotice"
  | "conversation/changeConversationGag"
  | "conversation/operationDepartmentConversationTag"
  | "conversation/changeConversationForbiddenQuitRoom"
  | "conversation/changeConversationMasterControl"
  | "conversation/openConversationAddMemberConfir"
  | "conversation/openConversationNickName"
  | "conversation/forbidConversationModifyName";

export const administration: Handlers<Pick<GroupCommands, AdministrationCommand>> = {
  "conversation/addConversationAdmin": ({ conversationId, userIds }, context) =>
    changeAdministrators(context, conversationId, userIds, true),

  "conversation/removeConversationAdmin": ({ conversationId, userIds }, context) =>
    changeAdministrators(context, conversationId, userIds, false),

  "conversation/changeConversationMaster": ({ conversationId, newAdminId }, context) =>
    changeGroup(context, conversationId, "appoint", (change, { room }) => {
      if (!peopleIn(change, room).includes(newAdminId)) throw new Refusal(FAILED, i18n.t("对方已不在该群聊中"));
      makeOwner(change, room, newAdminId, { sender: context.me, session: context.session.fingerprint });
    }),

  "conversation/resortConversationMember": ({ conversationId, userIds }, context) =>
    changeGroup(context, conversationId, "manage", (change, { room }) => {
      change.run`UPDATE rooms SET has_order = 1 WHERE id = ${room}`;
      const sorted = userIds.filter((userId, index) => userIds.indexOf(userId) === index);
      const others = membersIn(change, room).filter((userId) => !sorted.includes(userId));
      change.run`
        UPDATE seats SET place = key + 1 FROM json_each(${JSON.stringify([...sorted, ...others])})
        WHERE room = ${room} AND person = value`;
    }),

  "conversation/modifyConversationMemberGapType": ({ conversationId, userIds, disableSendMsg, isRemove }, context) =>
    changeGroup(context, conversationId, "manage", (change, { room }) => {
      const gag = isRemove ? 0 : disableSendMsg ? 1 : 2;
      change.run`
        UPDATE seats SET gag = ${gag}
        WHERE room = ${room} AND person IN (SELECT value FROM json_each(${JSON.stringify(userIds)}))`;
    }),

  "conversation/modifyConversationNickName": ({ conversationId, nickName: wanted }, context) =>
    changeGroup(context, conversationId, "useNickName", (change, { room }) => {
      const nickName = plainName(wanted);
      if (nickName.length > LONGEST_NICK_NAME) throw new Refusal(FAILED, i18n.t("昵称过长"));
      change.run`UPDATE seats SET nick_name = ${nickName} WHERE room = ${room} AND person = ${context.me}`;
    }),

  "conversation/updateConversationName": ({ conversationId, conversationName: wanted }, context) =>
    changeGroup(context, conversationId, "rename", (change, { room, isOutside, role }, say) => {
      const isLarge = isNamedByManagers({ isOutside, size: membersIn(change, room).length });
      if (isLarge && role === "member") throw forbidden();
      const conversationName = plainName(wanted);
      if (conversationName === "") throw new Refusal(FAILED, i18n.t("群名称不能为空"));
      if (conversationName.length > LONGEST_GROUP_NAME) throw new Refusal(FAILED, i18n.t("群名称过长"));
      change.run`UPDATE rooms SET name = ${conversationName} WHERE id = ${room}`;
      const sentence = {
        text: "{name}修改群名为“{groupName}”",
        person: context.me,
        values: { groupName: conversationName },
      };
      say({ contentType: ContentType.kChangeRoomName, controlContent: "" }, { sentence });
    }),

  "conversation/publishConversationNotice": ({ conversationId, notice }, context) =>
    changeGroup(context, conversationId, "writeNotice", (change, { room }, say) => {
      const objection = objectionTo(change, context.me, conversationId);
      if (objection) throw new Refusal(FAILED, objection.controlContent);
      const text = notice.map(({ content }) => content).join("");
      const author = text ? context.me : "";
      change.run`
        UPDATE rooms SET notice = ${JSON.stringify(text ? [{ type: "text", content: text }] : [])}, notice_author = ${author},
          notice_time = CASE WHEN ${author} = '' THEN 0 ELSE unixepoch() END
        WHERE id = ${room}`;
      if (!text) return;
      // The space is a part of its own, so that the longest notice still fits into the part for text.
      const richMessage = [{ atUserId: "0" as UserId }, { text: " " }, { text }];
      say({ contentType: ContentType.TEXT, richMessage }, { flag: MessageFlag.kRoomNotice });
    }),

  "conversation/changeConversationGag": ({ conversationId, isOpen }, context) =>
    changeGroup(context, conversationId, "manage", (change, { room }, say) => {
      setFlag(change, room, RoomFlag.fMaskAllBan, isOpen);
      change.run`UPDATE seats SET gag = 0 WHERE room = ${room} AND is_member`;
      const text = isOpen ? "本群已设为仅群主和群管理员可发言" : "本群已恢复全员发言";
      say(tipLine(change), { sentence: { text } });
    }),

  "conversation/operationDepartmentConversationTag": ({ conversationId, isOpen }, context) =>
    changeGroup(context, conversationId, "closeDepartmentGroup", (change, { room }) => {
      setFlag(change, room, RoomFlag.fMaskIsPartyRoomClose, isOpen);
    }),

  "conversation/changeConversationForbiddenQuitRoom": ({ conversationId, isForbid }, context) =>
    switchFlag(context, conversationId, RoomFlag.fMaskRobiddenQuitRoom, isForbid),

  "conversation/changeConversationMasterControl": ({ conversationId, isMasterControl }, context) =>
    switchFlag(context, conversationId, RoomFlag.fMaskMasterControl, isMasterControl),

  "conversation/openConversationAddMemberConfir": ({ conversationId, isOpenConfirm }, context) =>
    switchFlag(context, conversationId, RoomFlag.fMaskConirmAddMember, isOpenConfirm),

  "conversation/openConversationNickName": ({ conversationId, isOpenNickName }, context) =>
    switchFlag(context, conversationId, RoomFlag.fMaskOpenNickName, isOpenNickName),

  "conversation/forbidConversationModifyName": ({ conversationId, isForbid }, context) =>
    changeGroup(context, conversationId, "manage", (change, { room, isOutside }) => {
      if (!isOutside) throw forbidden();
      change.run`UPDATE rooms SET keeps_name = ${Number(isForbid)} WHERE id = ${room}`;
    }),
};

/** Makes somebody the owner of a group, and says so there. */
export function makeOwner(change: Change, room: RoomId, person: UserId, from: Pick<Post, "sender" | "session">): void {
  change.run`UPDATE rooms SET owner = ${person} WHERE id = ${room}`;
  change.run`UPDATE seats SET is_admin = 0 WHERE room = ${room} AND person = ${person}`;
  const sentence = { text: "{name}已成为新的群主", person };
  post(change, { ...from, room, content: tipLine(change, [person]), sentence });
}

type Say = (content: Post["content"], more?: Pick<Post, "flag" | "sentence">) => void;

/** Changes a group in one transaction and tells all members once. */
function changeGroup(
  context: Context,
  conversationId: ConversationId,
  right: GroupRight,
  work: (change: Change, standing: Standing, say: Say) => void,
): void {
  const { organisation, me, session } = context;
  organisation.commit((change) => {
    const standing = groupOf(context, change, conversationId, right);
    const { room } = standing;
    work(change, standing, (content, more) =>
      post(change, { room, sender: me, content, ...more, session: session.fingerprint }),
    );
    tellRoom(change, room);
  });
}

function switchFlag(context: Context, conversationId: ConversationId, flag: number, isOn: boolean): void {
  changeGroup(context, conversationId, "manage", (change, standing) => {
    if (((standing.flag & flag) !== 0) === isOn) throw new Refusal(ConversationRefusal.unchanged);
    setFlag(change, standing.room, flag, isOn);
  });
}

function setFlag(change: Change, room: string, flag: number, isOn: boolean): void {
  change.run`UPDATE rooms SET flag = (flag & ~${flag}) | ${isOn ? flag : 0} WHERE id = ${room}`;
}

function changeAdministrators(
  context: Context,
  conversationId: ConversationId,
  userIds: readonly UserId[],
  isAdded: boolean,
): void {
  changeGroup(context, conversationId, "appoint", (change, { room, owner }, say) => {
    const people = peopleIn(change, room);
    const named = isAdded ? userIds.filter((userId) => people.includes(userId)) : userIds;
    const changed = change.rows<{ person: UserId }>`
      UPDATE seats SET is_admin = ${Number(isAdded)}
      WHERE room = ${room} AND is_member AND person <> ${owner} AND is_admin <> ${Number(isAdded)}
        AND person IN (SELECT value FROM json_each(${JSON.stringify(named)})) RETURNING person`;
    const { count } = change.row<{ count: number }>`
      SELECT count(*) AS count FROM seats
      WHERE room = ${room} AND is_admin AND person IN (SELECT value FROM json_each(${JSON.stringify(people)}))`!;
    if (count > MOST_ADMINISTRATORS) {
      throw new Refusal(FAILED, i18n.t("最多设置{count}名群管理员", { count: MOST_ADMINISTRATORS }));
    }
    if (changed.length === 0) return;
    const adminList = changed.map(({ person }) => person);
    say({
      contentType: ContentType.kRoomAdminModifyMessage,
      controlContent: "",
      modifyAdminInfo: { adminList, cmdType: isAdded ? 0 : 1, masterId: owner },
    });
  });
}
