import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { MemberPickerOptions, PickerType } from "../../../bridge/selectors.ts";
import { UserType } from "../../../common/codes/user.ts";
import { MOST_IN_GROUP, MOST_INVITED_TO_MEETING } from "../../../common/limits.ts";
import type { ContactRecord } from "../../lib/directory/nodes.ts";
import { t } from "../../lib/translator.ts";

const MAKE_GROUPS: PickerType[] = [
  "CreateConversationType",
  "CreateGroupFromCurrentSingleConversationType",
  "AddGroupMemberType",
];
const DEFAULT_LIMIT = 5000;
const MOST_INVITED_AT_ONCE = 40;
const MOST_REMINDED = 20;

export interface Situation {
  options: MemberPickerOptions;
  /** The group to which people are added. */
  group?: { isExternal: boolean; hasMessengerUser: boolean };
  /** The largest possible number of members in any group. */
  largestGroup: number;
  /** All picked entries, including those that cannot be removed. */
  picked: readonly ContactRecord[];
  /** The number of picked people without those that cannot be removed. */
  invitedCount: number;
}

const makesGroup = ({ pickerType = "DefaultType" }: MemberPickerOptions) => MAKE_GROUPS.includes(pickerType);
const isExternal = (record: ContactRecord) => "isExternal" in record && record.isExternal;
export const isMessengerUser = (record: ContactRecord): boolean =>
  "userType" in record && record.userType === UserType.kOuterUser;

export const hasMessengerUser = ({ memberList }: ConversationRecord): boolean =>
  memberList.some(({ userType }) => userType === UserType.kOuterUser);

/** The text for too many people; nothing if `count` is allowed. */
export function overLimit(count: number, { options, largestGroup }: Situation): string | undefined {
  const { maxSelectCount = DEFAULT_LIMIT, maxSelectCountTips, pickerType, notforconversation } = options;
  const limit = makesGroup(options) && !notforconversation ? Math.min(maxSelectCount, largestGroup) : maxSelectCount;
  if (count <= limit) return undefined;
  if (maxSelectCountTips) return maxSelectCountTips;
  return pickerType === "AddGroupMemberType"
    ? t("添加失败，人数不能超过{a}", { a: limit })
    : t("超过人数限制，无法创建群聊");
}

/** The limit for a chat with other companies. */
export const mostOutside = (hasMessengerUser: boolean): number =>
  hasMessengerUser ? MOST_IN_GROUP.withConsumers : MOST_IN_GROUP.withOtherCompanies;

/** Why these people cannot be added to the picked ones. */
export function objectionTo(
  joining: readonly ContactRecord[],
  { options, group, picked, invitedCount }: Situation,
): string | undefined {
  const together = [...picked, ...joining];
  const count = together.length;
  if (options.excludeExternalContact && joining.some(isExternal)) return t("暂不支持选择外部联系人");
  if (makesGroup(options)) {
    if (group?.hasMessengerUser || together.some(isMessengerUser)) {
      if (invitedCount + joining.length > MOST_INVITED_AT_ONCE) {
        return t("含Mivora的群聊，同时最多邀请{a}名联系人，无法选择更多联系人", { a: MOST_INVITED_AT_ONCE });
      }
      if (count > mostOutside(true)) return t("含有Mivora的外部聊天，暂仅支持{a}人", { a: mostOutside(true) });
    }
    if ((group?.isExternal || together.some(isExternal)) && count > mostOutside(false)) {
      return t("外部聊天暂仅支持{a}人", { a: mostOutside(false) });
    }
  }
  if (options.pickerType === "notaroRemindType" && count > MOST_REMINDED) {
    return t("提醒人不能超过{a}人", { a: MOST_REMINDED });
  }
  if (options.pickerType === "meetingInviteType" && count > MOST_INVITED_TO_MEETING) {
    return t("选择失败，参与人不可超过{a}人", { a: MOST_INVITED_TO_MEETING });
  }
  return undefined;
}
