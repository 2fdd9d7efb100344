/*
 * Brings more people into a running call. onAddMember hands the picker window a callback channel;
 * what comes back passes the checks in onMemberPickerSubmit, and whoever is new goes on to
 * ringPeople. `call.isPicking` spans the time from opening the picker to its answer.
 */
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { ipcFunctionWarp } from "../../../bridge/pageHelpers.ts";
import type { PickedRecord } from "../../../bridge/selectors.ts";
import { UserType } from "../../../common/codes/user.ts";
import { MOST_IN_CALL } from "../../../common/limits.ts";
import { WindowType } from "../../../common/windowConfig.ts";
import { whyNotRung } from "../../components/call/refusals.ts";
import { ask, toast } from "../../lib/appHelper.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";
import type { CallState } from "./callState.ts";
import { isOnMessenger, memberOf } from "./members.ts";

/** Opens the picker for adding people to the call. */
export async function onAddMember(call: CallState): Promise<void> {
  if (isAmongOutsiders(call.convId)) {
    const message = t("暂不支持企业外部的多人语音/视频通话");
    await ask({ title: t("提示"), message, buttons: [t("确定")] });
    return;
  }
  // Members are ticked and locked, so they come back with the selection and count towards the
  // limit.
  const present = call.plist.map(({ userId }) => ({ id: userId, userId, isChecked: true, disabled: true }));
  const { name } = ipcFunctionWarp(({ data }: { data: PickedRecord[] | null }) => {
    // Reset before looking at the data, because null, which rings nobody, also ends the picking.
    call.isPicking = false;
    if (data) onMemberPickerSubmit(call, data);
  });
  // Set before the wait, so that closePicker already works while the picker is being opened.
  call.isPicking = true;
  await windowManager.showContactSelector({
    title: t("选择联系人"),
    cbChannel: name,
    memberPickerOption: {
      pickerType: "voipInviteType",
      isDefaultEditable: false,
      mode: "multi",
      excludeExternalContact: true,
      notforconversation: true,
      defaultCheckedDepartments: [],
      defaultCheckedUsers: present,
      defaultDisabledUsers: [],
    },
  });
}

/** Closes the picker, unless it is used for something else by now. */
export function closePicker(call: CallState): void {
  if (call.isPicking) windowManager.closeWinWithType(WindowType.contactSelector);
}

/**
 * A call without a conversation, or with one that is not in the cache, counts as internal and gets
 * the picker.
 */
const isAmongOutsiders = (id: ConversationId | undefined) =>
  id !== undefined && conversation_cache.peekConv(id)?.externalType === "outerConv";

/** `picked` includes people who are in the call already. */
export async function onMemberPickerSubmit(call: CallState, picked: readonly PickedRecord[]): Promise<void> {
  const people = picked.filter((record) => "userId" in record);
  // Compares the whole call after adding, not just the newcomers; a selection of exactly the limit
  // passes.
  if (people.length > MOST_IN_CALL) return refuse(t("最多支持{a}人同时通话", { a: MOST_IN_CALL }), t("确定"));
  // One unsuitable person refuses the whole selection, so nobody is rung halfway.
  if (people.some((person) => isOutsideCustomer(person) || isOnMessenger(person))) {
    return refuse(t("暂不支持和Mivora联系人发起多人语音/视频通话"), t("我知道了"));
  }
  const isNew = (id: UserId) => !memberOf(call, id);
  // With 1 and 2 in the call and 1, 2 and 3 picked, only 3 is rung. If nobody is new, no request
  // is sent.
  const userIds = people.map(({ userId }) => userId).filter(isNew);
  if (userIds.length > 0) await ringPeople(userIds, call.roomId);
}

/** Calls these people, also those who have left before. Answers whether they are being called; a refusal is shown. */
export async function ringPeople(userIds: UserId[], roomId: string): Promise<boolean> {
  const answer = await requestInTime("voip/voipAddMember", { userIds, roomId });
  if (answer.code !== 0) toast(whyNotRung(answer));
  return answer.code === 0;
}

/**
 * Both conditions must hold; being external alone does not exclude a person here.
 */
const isOutsideCustomer = (person: { isExternal?: boolean; userType?: UserType }) =>
  person.isExternal === true && person.userType === UserType.kOuterUser;

async function refuse(message: string, button: string): Promise<void> {
  await ask({ type: "warning", message, buttons: [button], showMask: false });
}
