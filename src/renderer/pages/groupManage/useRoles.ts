/*
 * Derives the roles of a group from its record and changes them by requests. Each request goes
 * through `order`, which waits for the answer, shows a failure and otherwise applies the given
 * change to the record, from which the lists are computed again. Picking goes from `pick` through
 * `openPicker` to `submit`, which selects the request by the role stored in the open picker.
 */
import { computed, shallowRef } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { ipcCloseCurrentWindow } from "../../../bridge/pageHelpers.ts";
import type { Choice, StaticPickerResult } from "../../../bridge/selectors.ts";
import { RoomFlag } from "../../../common/codes/conversation.ts";
import { UserType } from "../../../common/codes/user.ts";
import { MOST_ADMINISTRATORS } from "../../../common/limits.ts";
import { agrees, ask } from "../../lib/appHelper.ts";
import { isConversationForbiddenTalk } from "../../lib/conversation/rules.ts";
import { userDisplayName } from "../../lib/conversation/userNames.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { leadToField } from "../../lib/typingAhead.ts";
import { unitMixin } from "../../store/unitMixin.ts";
import { currentViewer } from "../../store/viewer.ts";
import { choicesFor, PickedFor } from "./choices.ts";
import { type Group, membersWith } from "./useGroup.ts";

interface OpenPicker {
  part: PickedFor;
  choices: Choice[];
  /** The state when the picker was opened. If somebody else changes it, people picked to speak must not be muted. */
  isAllMuted: boolean;
}

/**
 * The roles in a group: owner, administrators, and muted people or those who may speak although all others are muted.
 */
export function useRoles({ record, order }: Group) {
  const conversationId = record.value.conversationId;
  const picker = shallowRef<OpenPicker>();

  /** The members without applications and robots. */
  const people = computed(() =>
    record.value.memberList.filter(
      ({ userId, userType = UserType.kNormal }) =>
        userId && (userType === UserType.kNormal || userType === UserType.kOuterUser),
    ),
  );
  const isOwner = (userId: UserId) => userId === record.value.creatorId;
  // The owner is left out even if marked as administrator, and so doesn't count towards the limit
  // in `appoint`.
  const administrators = computed(() => people.value.filter(({ userId, isAdmin }) => isAdmin && !isOwner(userId)));
  const managers = computed(
    () => new Set([record.value.creatorId, ...administrators.value.map(({ userId }) => userId)]),
  );

  const isAllMuted = computed(() => isConversationForbiddenTalk(record.value.flag));
  /** While everybody is muted, those who may speak. */
  const muteList = computed(() =>
    people.value.filter(({ userId, gagType }) => {
      // Managers may speak while everybody is muted, so they are listed then whatever their
      // gagType. Otherwise they are left out: an administrator with gagType 1 is in the list only
      // while all are muted.
      const manages = managers.value.has(userId);
      return isAllMuted.value ? manages || gagType === 2 : gagType === 1 && !manages;
    }),
  );

  // ---------- Picking ----------

  const pick = (part: PickedFor): Promise<boolean> => leadToField(() => openPicker(part));

  async function openPicker(part: PickedFor): Promise<boolean> {
    const answer = await requestInTime("profile/getGroupMembersDisplayInfo", { conversationId });
    // No change is given, so `order` only shows a failure here. It also answers false if the group
    // is no longer shown.
    if (!(await order(Promise.resolve(answer)))) return false;
    // Another call may have opened a picker during the request. That one stays, with its own role.
    if (picker.value) return true;
    // Read after the request, so that the choices and the stored state describe the same moment.
    const state = { order: currentViewer(), isAllMuted: isAllMuted.value };
    const choices = choicesFor(part, answer.data.users, record.value, state);
    picker.value = { part, choices, isAllMuted: isAllMuted.value };
    return true;
  }

  /** The picker stays open until the change has succeeded. */
  async function submit({ selectedUsers }: StaticPickerResult): Promise<void> {
    if (!picker.value) return;
    const { part, isAllMuted } = picker.value;
    const userIds = selectedUsers.map(({ userId }) => userId);
    // These are functions, so that only the order for the picked role is sent. If all were muted
    // at opening, `mute` gets false and the people picked may speak.
    const orders = {
      [PickedFor.administrators]: () => appoint(userIds),
      [PickedFor.muting]: () => mute(userIds, !isAllMuted),
      [PickedFor.owner]: () => handOver(selectedUsers[0]),
    };
    // A failure, a declined question or too many administrators all answer false and leave the
    // picker open.
    if (await orders[part]()) picker.value = undefined;
  }

  async function appoint(userIds: UserId[]): Promise<boolean> {
    // The sum is right only if nobody in `userIds` is an administrator yet, which is why
    // `choicesFor` disables those. Reaching the limit exactly is allowed.
    if (administrators.value.length + userIds.length > MOST_ADMINISTRATORS) {
      const message = t("最多只能添加{a}个群管理员", { a: MOST_ADMINISTRATORS });
      await ask({ type: "info", title: t("提示"), message, buttons: [t("确定")] });
      return false;
    }
    const work = requestInTime("conversation/addConversationAdmin", { conversationId, userIds });
    return order(work, membersWith(userIds, { isAdmin: true }));
  }

  // True mutes people (gagType 1), false lets them speak while others are muted (gagType 2). The
  // local change must match what the request asks for.
  function mute(userIds: UserId[], disableSendMsg: boolean): Promise<boolean> {
    const change = { conversationId, userIds, disableSendMsg };
    const work = requestInTime("conversation/modifyConversationMemberGapType", change);
    return order(work, membersWith(userIds, { gagType: disableSendMsg ? 1 : 2 }));
  }

  async function handOver(successor: Choice | undefined): Promise<boolean> {
    // With nobody selected no request is made, and the picker stays.
    if (!successor) return false;
    const { userId: newAdminId, userInfo = {} } = successor;
    const a = userDisplayName(userInfo, currentViewer()) + unitMixin.unitName(userInfo);
    if (!(await agrees({ message: t("确定选择{a}为新群主，你将自动放弃群主身份", { a }) }))) return false;
    // No local change is given, since the window closes on success. Closing waits for the answer,
    // so that a failure can still be shown.
    const isDone = await order(requestInTime("conversation/changeConversationMaster", { conversationId, newAdminId }));
    if (isDone) ipcCloseCurrentWindow();
    return isDone;
  }

  // ---------- Taking back ----------

  const dismissAdministrators = (userIds: UserId[]) =>
    order(
      requestInTime("conversation/removeConversationAdmin", { conversationId, userIds }),
      membersWith(userIds, { isAdmin: false }),
    );

  // Here `disableSendMsg` is the reverse of what `submit` gives to `mute`: while all are muted,
  // taking back the right to speak sends true. gagType 0 then removes the members from the list,
  // except managers, who stay in it while all are muted.
  function leaveMuteList(userIds: UserId[]): Promise<boolean> {
    const change = { conversationId, userIds, disableSendMsg: isAllMuted.value, isRemove: true };
    const work = requestInTime("conversation/modifyConversationMemberGapType", change);
    return order(work, membersWith(userIds, { gagType: 0 }));
  }

  // ---------- Everybody at once ----------

  const wantedMode = shallowRef<"all" | "none">();
  /** Who may speak. A choice is shown before it is confirmed. */
  const muteMode = computed(() => wantedMode.value ?? (isAllMuted.value ? "none" : "all"));

  async function changeMuteMode(mode: "all" | "none"): Promise<void> {
    // `wantedMode` also serves as a lock: a second choice is ignored until the first is finished.
    if (wantedMode.value || mode === muteMode.value) return;
    wantedMode.value = mode;
    // "none" turns the general muting on, and only this direction asks for agreement.
    const isOpen = mode === "none";
    const message = t("启用后，仅群主、群管理员和指定的成员可以发言");
    try {
      if (isOpen && !(await agrees({ message }))) return;
      // On success only the one bit of `flag` changes. All members go back to gagType 0 in both
      // directions, so nobody keeps a mark from the former mode.
      const work = requestInTime("conversation/changeConversationGag", { conversationId, isOpen });
      await order(work, ({ flag, memberList }) => ({
        flag: isOpen ? flag | RoomFlag.fMaskAllBan : flag & ~RoomFlag.fMaskAllBan,
        memberList: memberList.map((member) => ({ ...member, gagType: 0 })),
      }));
    } finally {
      // Runs after a refusal or failure too, so the shown mode falls back to the real one. After a
      // success the record already has the new flag, and the choice doesn't jump back.
      wantedMode.value = undefined;
    }
  }

  // `managers` is a set of ids including the owner, `administrators` a list of members without the
  // owner.
  return {
    people,
    managers,
    administrators,
    dismissAdministrators,
    muteMode,
    changeMuteMode,
    muteList,
    leaveMuteList,
    picker,
    pick,
    submit,
  };
}
