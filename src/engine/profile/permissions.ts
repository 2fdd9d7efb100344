import type { PermissionCommands } from "../../bridge/commands/profileExternal.ts";
import type { UserId } from "../../bridge/ids.ts";
import { CloudService } from "../../common/codes/authorisation.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Push } from "../events.ts";
import { personalValue, setPersonalValue } from "./personal.ts";
import { pictureFile } from "./pictures.ts";
import { policy } from "./policies.ts";
import { recordsOf } from "./records.ts";

type ChatCommand =
  | "profile/filterApplyChatUserIds"
  | "profile/isNeedApplyChatPermission"
  | "profile/canUseVoip"
  | "profile/canUseVoipMeeting";

export const permissions: Handlers<Pick<PermissionCommands, ChatCommand>> = {
  "profile/filterApplyChatUserIds": ({ userIds }, context) => {
    const rules = chatRules(context, userIds);
    const idsOf = (wanted: string) => rules.filter(({ rule }) => rule === wanted).map(({ userId }) => userId);
    return new AnswerWithFields({ applyUserIds: idsOf("ask"), noPermissionUserIds: idsOf("closed") }, undefined);
  },

  "profile/isNeedApplyChatPermission": ({ userId }, context) => ({
    result: chatRules(context, [userId]).some(({ rule }) => rule === "ask"),
  }),

  "profile/canUseVoip": (_, { organisation }) => ({ isSupportVoip: policy(organisation, "allowsCalls") }),

  "profile/canUseVoipMeeting": (_, { organisation }) => ({ canUseMeeting: policy(organisation, "allowsMeetings") }),
};

/**
 * For each of these people, whether `me` may write to them and draw them into new groups, has to ask first, or cannot
 * reach them. People of other companies are reached by their contacts only.
 */
export function chatRules({ organisation, me }: { organisation: Reader; me: UserId }, userIds: readonly UserId[]) {
  return organisation.rows<{ userId: UserId; rule: "open" | "ask" | "contactsOnly" | "closed" }>`
    SELECT people.id AS userId, CASE
        WHEN status = 'left' THEN 'closed'
        WHEN people.id = ${me} THEN 'open'
        WHEN chat_rule = 'closed' OR chat_rule = 'ask' AND NOT EXISTS (
          SELECT 1 FROM chat_permissions WHERE applicant = ${me} AND person = people.id) THEN chat_rule
        WHEN company <> (SELECT company FROM people WHERE id = ${me}) AND NOT EXISTS (
          SELECT 1 FROM outside_contacts WHERE owner = people.id AND person = ${me}) THEN 'contactsOnly'
        ELSE 'open'
      END AS rule
    FROM json_each(${JSON.stringify(userIds)}) AS asked CROSS JOIN people ON people.id = asked.value
    ORDER BY asked.key`;
}

type CloudCommand = Exclude<keyof PermissionCommands, ChatCommand>;

/** Commands for the cloud service on which calls, meetings and contacts outside depend. Each person allows it once. */
export const cloudService: Handlers<Pick<PermissionCommands, CloudCommand>> = {
  "profile/needActiveAuthorization": (_, context) =>
    new AnswerWithFields({ needAuth: !isAuthorised(context) }, undefined),

  "profile/isSaasServiceLogin": (_, context) => ({ isLogin: isAuthorised(context) }),

  // There is no phone for a confirmation, so the request is granted at once.
  "profile/authSaasService": (_, { organisation, me, push }) => {
    push({ eventName: "profile/saasServiceGetKeySucceedNoti", eventData: {} });
    organisation.commit((change) => {
      const authorised = change.row`
        UPDATE people SET cloud_id = CAST(CAST(id AS INTEGER) + 10000000 AS TEXT)
        WHERE id = ${me} AND cloud_id = '0' RETURNING id`;
      if (!authorised) return;
      change.announce("peopleChanged", { userIds: [me] });
      const push = { eventName: "profile/authSaasServiceSuccessNoti", eventData: {} } as const;
      change.announce("pushTo", { userIds: [me], push });
    });
    return { result: 0 };
  },

  "profile/closeActiveAuthorization": () => undefined,

  "profile/sendCancelAuthMessage": () => undefined,

  "profile/operationIsShowSaasServiceInviteTips": ({ action, boolValue }, context) => {
    if (action === "openCheckBox") setPersonalValue(context, "isInviteChoiceShown", true);
    if (action === "updateChecked") setPersonalValue(context, "wantsInvitations", boolValue === true);
    return {
      isShow: personalValue(context, "isInviteChoiceShown"),
      isChecked: personalValue(context, "wantsInvitations"),
    };
  },
};

/** Somebody tried to reach a person by a service that the person has not allowed yet. */
export interface Invitation {
  invited: UserId;
  sender: UserId;
  service: CloudService;
  meetingId?: string;
}

export function hearInvitation({ invited, sender, service, meetingId = "" }: Invitation, context: Context): Push[] {
  const { session, organisation } = context;
  if (session.userId !== invited || isAuthorised(context) || !personalValue(context, "wantsInvitations")) return [];
  const [person] = recordsOf(organisation, invited, [sender]);
  if (!person) return [];
  const message = {
    iconType: service,
    sender,
    tipsTitle: person.remarkName || person.name,
    avatorUrl: pictureFile(context, person.avatarUrl),
    tipsType: nameOf(service),
    meetingId,
  };
  return [{ eventName: "profile/loginToUseSaasServiceNoti", eventData: { messages: [message], meetingId } }];
}

function nameOf(service: CloudService): string {
  switch (service) {
    case CloudService.meeting:
      return i18n.t("会议");
    case CloudService.call:
      return i18n.t("音视频通话");
    case CloudService.outsideContact:
      return i18n.t("外部沟通");
    case CloudService.remoteAssistance:
      return i18n.t("远程协助");
  }
}

export function isAuthorised({ organisation, me }: Context): boolean {
  return Boolean(organisation.row`SELECT 1 FROM people WHERE id = ${me} AND cloud_id <> '0'`);
}
