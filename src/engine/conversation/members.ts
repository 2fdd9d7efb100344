import { randomUUID } from "node:crypto";
import type { GroupCommands } from "../../bridge/commands/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { ControlContent } from "../../bridge/message.ts";
import { RoomFlag } from "../../common/codes/conversation.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { UserType } from "../../common/codes/user.ts";
import { mayRemove } from "../../common/groupRights.ts";
import { LONGEST_INVITATION_REASON } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { readable } from "../message/checking.ts";
import { post } from "../message/posting.ts";
import { recordsOf } from "../profile/records.ts";
import { makeOwner } from "./administration.ts";
import { addGroup, groupOfExactly, invited, othersIn, outsideOf, refuseUnlessConnected } from "./creating.ts";
import { refuseTooLarge } from "./groupSize.ts";
import { membersLine, tipLine } from "./lines.ts";
import { forbidden, groupOf, type Standing, standingIn } from "./rights.ts";
import { conversationOf, isGroup, type RoomId, roomOf } from "./rooms.ts";
import { membersIn, seatPeople, tellRoom, unseatPeople } from "./seats.ts";

type MembersCommand =
  | "conversation/addConversationMembers"
  | "conversation/removeConversationMembers"
  | "conversation/requestAddMemebers"
  | "conversation/allowAddMembers"
  | "conversation/exitGroupConversation"
  | "conversation/dismissGroupConversation"
  | "conversation/checkConversationLeaveMember"
  | "conversation/reportReginedMembers"
  | "profile/getGroupMembersDisplayInfo"
  | "profile/getConversationMembersEmail"
  | "conversation/getConversationMembersAccount";

const FIRST_PLACE = 1_000_000;

export const members: Handlers<Pick<GroupCommands, MembersCommand>> = {
  "conversation/addConversationMembers": ({ conversationId, userIds }, context) =>
    context.organisation.commit((change) => {
      const standing = groupOf(context, change, conversationId, "addMembers");
      return { conversationId: addPeople(context, change, standing, othersIn(context, userIds)) };
    }),

  "conversation/removeConversationMembers": ({ conversationId, userIds }, context) => {
    const { organisation, me, session } = context;
    organisation.commit((change) => {
      const { room, role } = groupOf(context, change, conversationId, "manage");
      const present = membersIn(change, room);
      const removed = [...new Set(userIds)].filter((userId) => userId !== me && present.includes(userId));
      const roleOf = (userId: UserId) => standingIn(change, userId, conversationId).role;
      if (removed.some((userId) => !mayRemove(role, roleOf(userId)))) throw forbidden();
      if (removed.length === 0) return;

      const from = { room, sender: me, session: session.fingerprint };
      const told = { contentType: ContentType.kKickMember, controlContent: "" } as const;
      for (const reader of removed) {
        post(change, { ...from, reader, content: told, sentence: { text: "你已被移出群聊" } });
      }
      unseatPeople(change, room, removed);
      post(change, { ...from, content: membersLine(change, ContentType.kDeleteRoomMember, removed) });
      tellRoom(change, room, { former: removed });
    });
  },

  "conversation/requestAddMemebers": ({ conversationId, userIds, reason }, context) => {
    const { organisation, me, session } = context;
    const memberList = invited(context, othersIn(context, userIds));
    organisation.commit((change) => {
      const { room } = groupOf(context, change, conversationId, "askToAddMembers");
      const content: ControlContent = {
        contentType: ContentType.kContentRoomConfirmMsg,
        controlContent: "",
        confirmAddMemberMessageInfo: {
          fromvid: me,
          memberList,
          reason: reason.trim().slice(0, LONGEST_INVITATION_REASON),
        },
        ticket: randomUUID(),
      };
      const sentence = { text: "{name}邀请{count}人加入群聊", person: me, values: { count: memberList.length } };
      const managers = managersOf(change, room);
      for (const reader of managers) {
        post(change, { room, sender: me, content, sentence, reader, session: session.fingerprint });
      }
      tellRoom(change, room, { only: managers });
    });
  },

  "conversation/allowAddMembers": ({ conversationId, newMemberIds, serverId, ticket }, context) =>
    context.organisation.commit((change) => {
      const standing = groupOf(context, change, conversationId, "manage");
      const { room } = standing;
      const asked = invitationOf(change, room, serverId);
      if (asked?.ticket !== ticket || asked.isSettled) throw new Refusal(FAILED, i18n.t("此申请已处理"));
      // Each manager has a message with the invitation. All of them are marked as settled.
      const settled = change.rows<{ id: MessageId }>`
        UPDATE messages SET flag = flag | ${MessageFlag.kHasRead}
        WHERE room = ${room} AND kind = 1029 AND CASE WHEN json_valid(content) THEN content ->> 'ticket' = ${ticket} END
        RETURNING id`;
      change.announce("messagesRewritten", { ids: settled.map(({ id }) => id) });
      tellRoom(change, room, { only: managersOf(change, room) });
      const added = asked.memberList.filter((userId) => newMemberIds.includes(userId));
      const joined = addPeople(context, change, standing, added, asked.inviter);
      if (joined !== conversationId) {
        const sentence = { text: "外部联系人不能加入本群。你邀请的人和全体群成员在一个外部群中" };
        post(change, {
          room,
          sender: context.me,
          reader: asked.inviter,
          content: tipLine(change),
          sentence,
          session: "",
        });
        tellRoom(change, room, { only: [asked.inviter] });
      }
      return { conversationId: joined };
    }),

  "conversation/exitGroupConversation": ({ conversationId }, context) => {
    const { organisation, me } = context;
    organisation.commit((change) => {
      const { room, role } = groupOf(context, change, conversationId, "leave");
      if (role === "owner") passOn(change, room, [me]);
      unseatPeople(change, room, [me], { bySelf: true });
      tellRoom(change, room, { former: [me] });
    });
  },

  "conversation/dismissGroupConversation": ({ conversationId }, context) => {
    const { organisation, me, session } = context;
    organisation.commit((change) => {
      const { room } = groupOf(context, change, conversationId, "dismiss");
      const former = membersIn(change, room).filter((userId) => userId !== me);
      const content = { contentType: ContentType.kContentRoomDismissGeneral, controlContent: "" } as const;
      const sentence = { text: "群主已解散该群聊" };
      post(change, { room, sender: me, content, sentence, session: session.fingerprint });
      change.run`UPDATE rooms SET flag = flag | ${RoomFlag.fMaskDismiss} WHERE id = ${room}`;
      unseatPeople(change, room, former);
      tellRoom(change, room, { former });
    });
  },

  "conversation/checkConversationLeaveMember": ({ conversationId }, context) => dropDeleted(context, conversationId),

  // The client's list is ignored: the directory knows who has left the company.
  "conversation/reportReginedMembers": ({ conversationId }, context) => dropDeleted(context, conversationId),

  "profile/getGroupMembersDisplayInfo": ({ conversationId }, { organisation, me }) => {
    const { room } = standingIn(organisation, me, conversationId);
    const places = organisation.rows<{ person: UserId; place: number; hasOrder: number }>`
      SELECT person, place, has_order AS hasOrder FROM seats JOIN rooms ON id = room
      WHERE room = ${room} AND is_member ORDER BY place`;
    const users = recordsOf(
      organisation,
      me,
      places.map(({ person }) => person),
    );
    return {
      users: users.map((user, index) => {
        const { place, hasOrder } = places[index]!;
        return { ...user, od: hasOrder ? FIRST_PLACE - place : 0, jt: place };
      }),
    };
  },

  "profile/getConversationMembersEmail": ({ conversationId }, { organisation, me }) => {
    const { room } = standingIn(organisation, me, conversationId);
    const users = recordsOf(organisation, me, membersIn(organisation, room));
    return Object.fromEntries(users.filter(({ emailAddr }) => emailAddr).map((user) => [user.userId, user.emailAddr]));
  },

  // Names for signing in are told to colleagues only.
  "conversation/getConversationMembersAccount": ({ userIds }, { organisation, me }) => ({
    userStr: recordsOf(organisation, me, userIds)
      .map(({ account, isExternal }) => (isExternal ? "" : account))
      .filter(Boolean)
      .join(";"),
  }),
};

/** Adds people and returns the group in which they are now. It may be a new one. */
function addPeople(
  context: Context,
  change: Change,
  { room, outside }: Standing,
  userIds: readonly UserId[],
  inviter = context.me,
): ConversationId {
  const { me, session } = context;
  const present = membersIn(change, room);
  const added = invited(
    { organisation: change, me: inviter },
    userIds.filter((userId) => !present.includes(userId)),
  );
  const comeFrom = outsideOf(change, me, added);
  refuseUnlessConnected(context, comeFrom);
  // People of other companies cannot join an internal group: all members meet them in another one.
  if (outside === "none" && comeFrom !== "none") {
    // Lists name the new group by its first people. The invited ones tell it from the group of another supplier.
    const others = [...added, ...present.filter((userId) => userId !== me)];
    // It may be there from an earlier invitation.
    const known = inviter === me ? undefined : groupOfExactly(change, [me, ...others]);
    return known ?? addGroup(context, change, others);
  }
  if (added.length > 0) {
    const future = comeFrom === "mvConv" ? comeFrom : outside;
    refuseTooLarge(change, future, present.length + added.length, i18n.t("人数达上限，无法邀请成员加入"));
    if (comeFrom === "mvConv") change.run`UPDATE rooms SET outside = 'mvConv' WHERE id = ${room}`;
    seatPeople(change, room, added);
    const content = membersLine(change, ContentType.kAddRoomMember, added, { isShareHistoryMsg: true });
    post(change, { room, sender: inviter, content, session: inviter === me ? session.fingerprint : undefined });
    tellRoom(change, room);
  }
  return conversationOf(room);
}

interface Invitation {
  inviter: UserId;
  ticket: string;
  memberList: UserId[];
  isSettled: boolean;
}

function invitationOf(organisation: Reader, room: RoomId, id: string): Invitation | undefined {
  const stored = organisation.row<{ content: string; flag: number }>`
    SELECT content, flag FROM messages WHERE id = ${id} AND room = ${room} AND kind = 1029`;
  const content = stored && readable(stored.content);
  if (!content || !("ticket" in content)) return undefined;
  const { ticket, confirmAddMemberMessageInfo } = content;
  const { fromvid: inviter, memberList } = confirmAddMemberMessageInfo;
  const isSettled = (stored.flag & MessageFlag.kHasRead) !== 0;
  return { inviter, ticket, memberList, isSettled };
}

function managersOf(organisation: Reader, room: RoomId): UserId[] {
  const managers = organisation.rows<{ person: UserId }>`
    SELECT person FROM seats JOIN rooms ON id = room WHERE room = ${room} AND is_member AND (is_admin OR person = owner)`;
  return managers.map(({ person }) => person);
}

/**
 * Makes somebody else the owner before these people leave: a colleague of the present owner, if there is one. The first
 * administrator comes before the first member.
 */
function passOn(change: Change, room: RoomId, leaving: readonly UserId[]): void {
  const heir = change.row<{ person: UserId; former: UserId }>`
    SELECT person, owner AS former FROM seats JOIN people ON people.id = person JOIN rooms ON rooms.id = room
    WHERE room = ${room} AND is_member AND person NOT IN (SELECT value FROM json_each(${JSON.stringify(leaving)}))
    ORDER BY type >= ${UserType.kApp}, company <> (SELECT company FROM people AS owners WHERE owners.id = owner),
      is_admin DESC, place LIMIT 1`;
  if (heir) makeOwner(change, room, heir.person, { sender: heir.former, session: undefined });
}

function dropDeleted({ organisation, me }: Context, conversationId: ConversationId): void {
  organisation.commit((change) => {
    const room = roomOf(conversationId, me);
    if (!change.row`SELECT 1 FROM seats WHERE person = ${me} AND room = ${room} AND is_member`) return;
    const gone = change.rows<{ person: UserId }>`
      SELECT person FROM seats JOIN people ON people.id = person
      WHERE room = ${room} AND is_member AND status = 'left'`;
    if (gone.length === 0 || !isGroup(room)) return;
    const leaving = gone.map(({ person }) => person);
    const losesOwner = change.row`
      SELECT 1 FROM rooms JOIN seats ON room = rooms.id AND person = owner WHERE rooms.id = ${room}
        AND (NOT is_member OR person IN (SELECT value FROM json_each(${JSON.stringify(leaving)})))`;
    if (losesOwner) passOn(change, room, leaving);
    unseatPeople(change, room, leaving);
    tellRoom(change, room);
  });
}
