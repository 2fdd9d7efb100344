import type { ExternalCommands } from "../../bridge/commands/profileExternal.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { ExternalSearchRecord } from "../../bridge/people.ts";
import { CloudService } from "../../common/codes/authorisation.ts";
import { SERVER_ERROR } from "../../common/codes/serverError.ts";
import { ContactSource, ExternalOperateType, kMvCorpId } from "../../common/codes/user.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { digitsOf } from "./codes.ts";
import { tellContacts } from "./favourites.ts";
import { Hidden } from "./hidden.ts";
import { isAuthorised } from "./permissions.ts";
import { policy } from "./policies.ts";
import { recordsOf, sourceTips } from "./records.ts";

export const external: Handlers<ExternalCommands> = {
  "profile/getAllExternalUsers": (_, { organisation, me }) => {
    const contacts = organisation.rows<{ person: UserId }>`SELECT person FROM outside_contacts WHERE owner = ${me}`;
    const records = recordsOf(
      organisation,
      me,
      contacts.map(({ person }) => person),
    );
    return { lists: records.map((user) => ({ ...user, user })) };
  },

  "profile/getAllExternalApplys": (_, { organisation, me }) => {
    const applications = organisation.rows<{ applicant: UserId; reason: string; source: number; isAccepted: number }>`
      SELECT applicant, reason, source, is_accepted AS isAccepted FROM contact_applications
      WHERE person = ${me}
        AND (NOT is_accepted OR applicant IN (SELECT person FROM outside_contacts WHERE owner = ${me}))
      ORDER BY number DESC`;
    const applicants = recordsOf(
      organisation,
      me,
      applications.map(({ applicant }) => applicant),
    );
    const lists = applications.map(({ applicant, reason, source, isAccepted }, place) => ({
      userId: applicant,
      user: applicants[place]!,
      isAccepted: isAccepted === 1,
      applyReason: reason,
      friendSourceInfo: { sourceTips: sourceTips(source) },
    }));
    return { lists };
  },

  "profile/getUnReadExternalApplyCount": (_, { organisation, me }) => {
    const result = unreadCount(organisation, me);
    return new AnswerWithFields({ result }, { result });
  },

  "profile/reportExternalApplyReaded": (_, { organisation, me }) =>
    organisation.commit((change) =>
      tellingUnread(change, me, () => {
        change.run`UPDATE contact_applications SET is_read = 1 WHERE person = ${me}`;
      }),
    ),

  "profile/searchUserFromNet": ({ keyword }, context) => {
    const { organisation, me } = context;
    refuseUnlessOpen(context);
    const found = organisation.rows<Omit<ExternalSearchRecord, "isContact"> & { isContact: number }>`
      SELECT id AS userId, name, open_id AS mv_open_id, company AS corpany_id, avatar AS avator_url,
        EXISTS (SELECT 1 FROM outside_contacts WHERE owner = ${me} AND person = people.id)
          AND EXISTS (SELECT 1 FROM outside_contacts WHERE owner = people.id AND person = ${me}) AS isContact
      FROM people
      WHERE ${digitsOf(keyword)} IN (mobile, calling_code || mobile, '00' || calling_code || mobile) AND mobile <> '' AND is_mobile_verified AND status = 'member'
        AND NOT hides_outside & ${Hidden.mobile} AND company <> (SELECT company FROM people WHERE id = ${me})
      ORDER BY id`;
    return found.map((person) => ({ ...person, isContact: person.isContact === 1 }));
  },

  "profile/operateExternalUserOrApply": (operation, context) => {
    const other = personMeant(context, operation);
    switch (operation.operateType) {
      case ExternalOperateType.kCheckContact:
        return check(context, other, operation.addSource);
      case ExternalOperateType.kAdd:
        return add(context, other, operation.addSource, operation.reason);
      case ExternalOperateType.kAgree:
        return agree(context, other);
      case ExternalOperateType.kDeleteFriend:
        return removeContact(context, other);
      case ExternalOperateType.kDeleteApply:
        return removeApplication(context, other);
      default:
        throw new Refusal(FAILED);
    }
  },

  "profile/isStranger": ({ userId }, context) => ({
    isStranger: !areContacts(context, userId),
  }),

  "profile/isOnlyOtherSideFriend": ({ userId }, { organisation, me }) => ({
    isOnlyOtherSideFriend: hasContact(organisation, userId, me) && !hasContact(organisation, me, userId),
  }),

  "profile/canChartWithOutContract": (_, context) => mayGoOutside(context),
};

interface Outsider {
  userId: UserId;
  company: string;
  rule: "open" | "ask" | "closed";
  isAuthorised: number;
}

function personMeant({ organisation, me }: Context, operation: { userId?: UserId; openId?: string }): Outsider {
  const { userId = "", openId = "" } = operation;
  const other = organisation.row<Outsider>`
    SELECT id AS userId, company, contact_rule AS rule, cloud_id <> '0' AS isAuthorised FROM people
    WHERE (id = ${userId} OR ${userId} = '' AND ${openId} <> '' AND open_id = ${openId})
      AND status <> 'left' AND company <> (SELECT company FROM people WHERE id = ${me})`;
  if (!other) throw new Refusal(FAILED, i18n.t("用户不存在"));
  return other;
}

function check(context: Context, other: Outsider, source?: number): { isStranger: boolean } {
  if (areContacts(context, other.userId)) return { isStranger: false };
  refuseUnlessAddable(context, other, source);
  if (needsConsent(context, other)) throw new Refusal(SERVER_ERROR.KAddNeedVerify);
  return { isStranger: true };
}

function add(
  context: Context,
  other: Outsider,
  source: number = ContactSource.none,
  reason = "",
): Record<string, never> {
  const { organisation, me } = context;
  if (areContacts(context, other.userId)) return {};
  refuseUnlessAddable(context, other, source);
  const asksFirst = needsConsent(context, other);
  organisation.commit((change) => {
    if (!asksFirst) return connect(change, me, other.userId);
    tellingUnread(change, other.userId, () => {
      change.run`
        INSERT OR REPLACE INTO contact_applications (applicant, person, reason, source)
        VALUES (${me}, ${other.userId}, ${reason}, ${source})`;
    });
    change.announce("peopleChanged", { userIds: [me], viewer: other.userId });
    if (other.isAuthorised) return;
    change.announce("invited", { invited: other.userId, sender: me, service: CloudService.outsideContact });
  });
  return {};
}

function agree({ organisation, me }: Context, { userId }: Outsider): Record<string, never> {
  organisation.commit((change) => {
    if (!hasApplied(change, userId, me)) throw new Refusal(FAILED, i18n.t("此申请已处理"));
    connect(change, me, userId);
  });
  return {};
}

/** Removes a contact on one side. The other person keeps it, but no longer sees how `me` can be reached. */
function removeContact({ organisation, me }: Context, { userId }: Outsider): Record<string, never> {
  organisation.commit((change) => {
    const removed = change.row`
      DELETE FROM outside_contacts WHERE owner = ${me} AND person = ${userId} RETURNING person`;
    if (!removed) return;
    tellList(change, me);
    tellEachOther(change, me, userId);
    const favourite = change.row`DELETE FROM favourite_people WHERE owner = ${me} AND person = ${userId} RETURNING person`;
    if (favourite) tellContacts(change, me);
  });
  return {};
}

function removeApplication({ organisation, me }: Context, { userId }: Outsider): Record<string, never> {
  organisation.commit((change) =>
    tellingUnread(change, me, () => {
      change.run`DELETE FROM contact_applications WHERE applicant = ${userId} AND person = ${me}`;
    }),
  );
  return {};
}

/** Makes two people contacts of each other, and settles open requests between them. */
function connect(change: Change, one: UserId, other: UserId): void {
  change.run`
    UPDATE contact_applications SET is_accepted = 1
    WHERE applicant = ${one} AND person = ${other} OR applicant = ${other} AND person = ${one}`;
  const added = change.rows<{ owner: UserId }>`
    INSERT OR IGNORE INTO outside_contacts (owner, person)
    VALUES (${one}, ${other}), (${other}, ${one}) RETURNING owner`;
  for (const { owner } of added) tellList(change, owner);
  if (added.length > 0) tellEachOther(change, one, other);
}

function tellList(change: Change, owner: UserId): void {
  const push = { eventName: "profile/externalListChange", eventData: {} } as const;
  change.announce("pushTo", { userIds: [owner], push });
}

/** What two people see of each other depends on the contacts of both. */
function tellEachOther(change: Change, one: UserId, other: UserId): void {
  change.announce("peopleChanged", { userIds: [other], viewer: one });
  change.announce("peopleChanged", { userIds: [one], viewer: other });
}

/**
 * Tells the number of unread requests if `work` has changed it. Otherwise nothing is sent, because pages answer each
 * push with a command.
 */
function tellingUnread(change: Change, userId: UserId, work: () => void): void {
  const before = unreadCount(change, userId);
  work();
  const unread = unreadCount(change, userId);
  if (unread === before) return;
  const push = { eventName: "profile/applyUserChange", eventData: { unreadCount: unread } } as const;
  change.announce("pushTo", { userIds: [userId], push });
}

/** Where nobody may have contacts outside, earlier requests are shown nowhere. */
function unreadCount(organisation: Reader, userId: UserId): number {
  if (!policy(organisation, "allowsOutsideContacts")) return 0;
  return organisation.row<{ unread: number }>`
    SELECT count(*) AS unread FROM contact_applications WHERE person = ${userId} AND NOT is_read`!.unread;
}

function hasContact(organisation: Reader, owner: UserId, person: UserId): boolean {
  return Boolean(organisation.row`SELECT 1 FROM outside_contacts WHERE owner = ${owner} AND person = ${person}`);
}

/** Whether each has the other one. Whoever has been removed keeps their own side, and can ask again. */
function areContacts({ organisation, me }: Context, other: UserId): boolean {
  return hasContact(organisation, me, other) && hasContact(organisation, other, me);
}

function hasApplied(organisation: Reader, applicant: UserId, person: UserId): boolean {
  return Boolean(organisation.row`
    SELECT 1 FROM contact_applications WHERE applicant = ${applicant} AND person = ${person} AND NOT is_accepted`);
}

/** Whoever was removed has to ask, also where everybody else is added at once. */
function needsConsent({ organisation, me }: Context, { userId, rule }: Outsider): boolean {
  if (hasContact(organisation, userId, me) || hasApplied(organisation, userId, me)) return false;
  return rule === "ask" || hasContact(organisation, me, userId);
}

function refuseUnlessAddable(context: Context, { company, rule }: Outsider, source?: number): void {
  const { organisation, me } = context;
  refuseUnlessOpen(context);
  if (!isAuthorised(context)) throw new Refusal(SERVER_ERROR.QZErrQZMVNeedRefreshToken);
  if (source !== undefined && !Object.values<number>(ContactSource).includes(source)) {
    throw new Refusal(SERVER_ERROR.QZErrInvalidAddFriendSource);
  }
  const hasRealName = organisation.row`SELECT 1 FROM people WHERE id = ${me} AND is_real_name_verified`;
  if (company === kMvCorpId && !hasRealName) {
    throw new Refusal(SERVER_ERROR.KAddNeedVerifyRealName, i18n.t("添加前需完成实名认证"));
  }
  if (rule === "closed") throw new Refusal(forbiddenCode(source), i18n.t("对方不允许添加"));
}

function forbiddenCode(source?: number): number {
  if (source === ContactSource.group) return SERVER_ERROR.KAddForbiddenFromRoom;
  if (source === ContactSource.card) return SERVER_ERROR.KAddForbiddenFromCard;
  return SERVER_ERROR.KAddForbidden;
}

function refuseUnlessOpen(context: Context): void {
  const { isOpenOutContact, isSelfOpenOutContact } = mayGoOutside(context);
  if (!isOpenOutContact || !isSelfOpenOutContact) throw new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
}

function mayGoOutside({ organisation, me }: Context) {
  return {
    isOpenOutContact: policy(organisation, "allowsOutsideContacts"),
    isSelfOpenOutContact: Boolean(organisation.row`SELECT 1 FROM people WHERE id = ${me} AND may_go_outside`),
  };
}
