import { computed, shallowReactive } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import { RoomFlag } from "../../../common/codes/conversation.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { agrees, ask } from "../../lib/appHelper.ts";
import { isExternalConv } from "../../lib/conversation/rules.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { getSwitch } from "../../lib/switches.ts";
import { t } from "../../lib/translator.ts";
import type { Group } from "./useGroup.ts";

/** A rule of the group that is on or off. */
interface Rule {
  name: string;
  desc: string;
  append: string;
  /** The texts when it cannot be turned on, and when it cannot be turned off. */
  failures: [on: string, off: string];
  field: number | "isForbidModify";
  turn: (conversationId: ConversationId, isOn: boolean) => Promise<NativeResult>;
}

const rules = () =>
  ({
    groupManagementAuthority: {
      name: t("管理权限"),
      desc: t("仅群主或管理员可管理"),
      append: t("启用后，其他群成员不能修改群名称、添加成员和编辑群公告"),
      failures: [t("开启仅群主或管理员可管理失败"), t("关闭仅群主或管理员可管理失败")],
      field: RoomFlag.fMaskMasterControl,
      turn: (conversationId, isMasterControl) =>
        requestInTime("conversation/changeConversationMasterControl", { conversationId, isMasterControl }),
    },
    externalForbidModifyGroupName: {
      name: t("禁止改群名"),
      desc: t("禁止改群名"),
      append: t("启用后，其他群成员不能修改群名称，群主或群管理员可以修改"),
      failures: [t("开启禁止改群名失败"), t("关闭禁止改群名失败")],
      field: "isForbidModify",
      turn: (conversationId, isForbid) =>
        requestInTime("conversation/forbidConversationModifyName", { conversationId, isForbid }),
    },
    inviteGroupMemberAuthority: {
      name: t("成员邀请权限"),
      desc: t("群聊邀请确认"),
      append: t("启用后，群成员需群主或群管理员确认才能邀请联系人进群"),
      failures: [t("开启群聊邀请确认失败"), t("关闭群聊邀请确认失败")],
      field: RoomFlag.fMaskConirmAddMember,
      turn: (conversationId, isOpenConfirm) =>
        requestInTime("conversation/openConversationAddMemberConfir", { conversationId, isOpenConfirm }),
    },
    forbidQuitRoomAuthority: {
      name: t("退出群聊"),
      desc: t("禁止退出群聊"),
      append: t("启用后，群成员需由群主或群管理员移除才能退出群聊"),
      failures: [t("开启禁止退出群聊失败"), t("关闭禁止退出群聊失败")],
      field: RoomFlag.fMaskRobiddenQuitRoom,
      turn: (conversationId, isForbid) =>
        requestInTime("conversation/changeConversationForbiddenQuitRoom", { conversationId, isForbid }),
    },
    modifyGroupNameAuthority: {
      name: t("群昵称"),
      desc: t("自定义群昵称"),
      append: t("启用后，群成员可自定义群昵称"),
      failures: [t("开启自定义群昵称失败"), t("关闭自定义群昵称失败")],
      field: RoomFlag.fMaskOpenNickName,
      turn: (conversationId, isOpenNickName) =>
        requestInTime("conversation/openConversationNickName", { conversationId, isOpenNickName }),
    },
  }) satisfies Record<string, Rule>;

type RuleKey = keyof ReturnType<typeof rules>;

const OUTSIDE: RuleKey[] = ["externalForbidModifyGroupName", "inviteGroupMemberAuthority"];
const INSIDE: RuleKey[] = [
  "groupManagementAuthority",
  "inviteGroupMemberAuthority",
  "forbidQuitRoomAuthority",
  "modifyGroupNameAuthority",
];

/** The current rules. One that is being changed already shows its new state. */
export function useSwitches({ record, order }: Group) {
  const all: Record<RuleKey, Rule> = rules();
  const newStates = shallowReactive(new Map<RuleKey, boolean>());
  const canForbidLeaving = shallowReactive({ value: false });
  getSwitch(FeatureSwitchKey.forbidQuitRoom).then((isOffered) => {
    canForbidLeaving.value = Boolean(isOffered);
  });

  const isOn = (key: RuleKey) => holds(record.value, all[key]);

  const shown = computed(() => {
    const keys = isExternalConv(record.value) ? OUTSIDE : INSIDE;
    return keys
      .filter((key) => key !== "forbidQuitRoomAuthority" || canForbidLeaving.value || isOn(key))
      .map((key) => ({ key, ...all[key], checked: newStates.get(key) ?? isOn(key) }));
  });

  async function toggle(key: RuleKey): Promise<void> {
    if (newStates.has(key)) return;
    const wanted = !isOn(key);
    if (wanted && key === "externalForbidModifyGroupName" && record.value.isDefaultName) {
      await ask({ type: "info", title: t("提示"), message: t("你还没设置群名，请先完成设置"), buttons: [t("确定")] });
      return;
    }
    newStates.set(key, wanted);
    try {
      if (wanted && !(await mayTurnOn(key))) return;
      const { field, turn, failures } = all[key];
      const fields =
        field === "isForbidModify"
          ? () => ({ isForbidModify: wanted })
          : ({ flag }: ConversationRecord) => ({ flag: wanted ? flag | field : flag & ~field });
      await order(turn(record.value.conversationId, wanted), fields, failures[wanted ? 0 : 1]);
    } finally {
      newStates.delete(key);
    }
  }

  async function mayTurnOn(key: RuleKey): Promise<boolean> {
    if (key !== "inviteGroupMemberAuthority" || isExternalConv(record.value)) return true;
    if (isOn("groupManagementAuthority")) {
      const message = t("你已开启 “仅群主或群管理员可管理” 功能，群成员已不能邀请成员。");
      await ask({ type: "info", title: t("提示"), message, buttons: [t("知道了")] });
      return true;
    }
    return agrees({ message: t("启用后，群成员将不能邀请成员，“群聊邀请确认” 功能将自动打开") });
  }

  return { shown, toggle };
}

function holds({ flag, isForbidModify }: ConversationRecord, { field }: Rule): boolean {
  return field === "isForbidModify" ? isForbidModify : (flag & field) !== 0;
}
