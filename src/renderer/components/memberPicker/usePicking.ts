import { computed, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { DepartmentRecord, UserInRow } from "../../../bridge/people.ts";
import type { Choice, MemberPickerOptions, PickerType } from "../../../bridge/selectors.ts";
import { ask, toast } from "../../lib/appHelper.ts";
import { currentContactApi } from "../../lib/contactApi.ts";
import { isExternalConv } from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { checkUsersPermission } from "../../lib/directory/contacts.ts";
import { type ContactRecord, NodeKind } from "../../lib/directory/nodes.ts";
import { ACTION, type Action } from "../../lib/permission/constant.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { nodeId } from "../../lib/search/directory.ts";
import { getChatMaxCount } from "../../lib/switches.ts";
import { t } from "../../lib/translator.ts";
import { userPool } from "../../lib/userPool.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import type { TreeNode } from "../contactTree/node.ts";
import { Picks } from "../contactTree/picks.ts";
import type { Turns } from "../pickerFrame/useTurns.ts";
import { hasMessengerUser, isMessengerUser, objectionTo, overLimit, type Situation } from "./limits.ts";

/** Actions for which each picked person needs a permission. */
const actions: Partial<Record<PickerType, Action>> = {
  voipInviteType: ACTION.voipWithPicker,
  meetingInviteType: ACTION.meetingWithPicker,
};

type Given = Choice | DepartmentRecord;

/** The picked people, and all ways to add or remove some. */
export function usePicking(options: () => MemberPickerOptions, { prepare, pick }: Turns) {
  const store = useMessage();
  const picks = shallowRef(new Picks());
  /** People whose permission was refused. The picking person has been told, and is not told again. */
  const refused = new Set<UserId>();

  watch(options, () => prepare(begin), { immediate: true });

  async function begin(): Promise<boolean> {
    const { defaultCheckedUsers = [], defaultCheckedDepartments = [], defaultDisabledUsers = [] } = options();
    const { isAlwaysChooseMyself, isDefaultEditable } = options();
    const me = isAlwaysChooseMyself ? [useUser().currUserInfo as UserInRow] : [];
    const given = await withRecords([...defaultCheckedUsers, ...defaultCheckedDepartments]);
    const defaults = [...given, ...me];
    const next = new Picks();
    next.disable(defaultDisabledUsers.map(idOf));
    if (!isDefaultEditable) next.disable(defaults.map(nodeId));
    const kept = await stillWanted(defaults);
    const isCounted = Promise.all([next.begin(defaults), next.add(kept)]);
    picks.value = next;
    await isCounted;
    return true;
  }

  /** People that were picked by hand stay picked for a new request that allows them. */
  async function stillWanted(defaults: readonly ContactRecord[]): Promise<readonly ContactRecord[]> {
    const { canSelectDepartment = false, canSelectUser = true, mode } = options();
    const arePeopleWanted = canSelectUser || !canSelectDepartment;
    const kept = picks.value.list.filter(
      (record) => !isFixed(nodeId(record)) && ("userId" in record ? arePeopleWanted : canSelectDepartment),
    );
    if (kept.length === 0) return kept;
    if (mode === "single") return defaults.length > 0 ? [] : kept.slice(0, 1);
    const now = { ...(await situation()), picked: defaults, invitedCount: 0 };
    return (overLimit(defaults.length + kept.length, now) ?? objectionTo(kept, now)) ? [] : kept;
  }

  const isFixed = (id: string) => picks.value.isDisabled(id);
  const shown = computed(() => {
    const { list } = picks.value;
    return options().defaultNotEditableShowRight ? list : list.filter((record) => !isFixed(nodeId(record)));
  });

  function groupAddedTo(): ConversationRecord | undefined {
    const { pickerType, addedTo = store.currentConversationId } = options();
    return pickerType === "AddGroupMemberType" && addedTo ? conversation_cache.getConv(addedTo) : undefined;
  }

  async function situation(): Promise<Situation> {
    const group = groupAddedTo();
    return {
      options: options(),
      group: group && {
        isExternal: isExternalConv(group),
        hasMessengerUser: hasMessengerUser(group),
      },
      largestGroup: await getChatMaxCount(),
      picked: options().mode === "single" ? [] : picks.value.list,
      invitedCount: shown.value.length,
    };
  }

  /** The people who may be added. The reasons for others have been shown. Nothing when there are too many. */
  async function admitted(people: readonly UserInRow[]): Promise<UserInRow[] | undefined> {
    if (people.length === 0) toast(t("该部门为空"));
    const joining = people.filter(({ userId }) => !picks.value.has(userId) && !isFixed(userId));
    if (joining.length === 0) return [];
    const now = await situation();
    const tooMany = overLimit(now.picked.length + joining.length, now);
    if (tooMany) return refuse(tooMany);
    const { pickerType = "DefaultType" } = options();
    const allowed =
      pickerType === "DefaultType"
        ? joining
        : await checkUsersPermission(joining, actions[pickerType] ?? ACTION.addGroupMember);
    for (const { userId } of joining) refused.add(userId);
    for (const { userId } of allowed) refused.delete(userId);
    const objection = objectionTo(allowed, now);
    return objection ? refuse(objection) : allowed;
  }

  /** False when they were refused. The person has been told why. */
  async function take(records: readonly ContactRecord[] | undefined): Promise<boolean> {
    if (!records) return false;
    const isSingle = options().mode === "single";
    if (isSingle && records.length > 1) {
      refuse(t("单选模式，不可选多人"));
      return false;
    }
    if (isSingle && records.length > 0) picks.value.clear();
    await picks.value.add(records);
    return true;
  }

  async function toggleDepartment(node: TreeNode, { departmentId, ...rest }: DepartmentRecord): Promise<void> {
    const id = String(departmentId);
    if (options().canSelectDepartment) {
      if (picks.value.has(id)) picks.value.remove([id]);
      else await take([{ departmentId, ...rest }]);
    } else if (picks.value.stateOf(node) === "all") {
      picks.value.remove(picks.value.below(id));
    } else {
      // Checks the number before thousands of records are loaded.
      const tooMany = overLimit(await currentContactApi.getDepartmentUserCount(departmentId), await situation());
      if (tooMany) return refuse(tooMany);
      const members = await currentContactApi.getDepartAllMembers(departmentId);
      const below = picks.value.below(id);
      // If none of the others can be picked, a click has to remove the ticks instead.
      const canGrow = members.some(
        ({ userId }) => !picks.value.has(userId) && !isFixed(userId) && !refused.has(userId),
      );
      const joining = below.length > 0 && !canGrow ? [] : await admitted(members);
      if (joining?.length === 0) picks.value.remove(below);
      else await take(joining);
    }
  }

  async function togglePerson(person: UserInRow): Promise<void> {
    const { userId, isUserDeleted, isExternal } = person;
    const ban = isExternal && options().forbidden?.[NodeKind.external];
    if (isUserDeleted || isFixed(userId)) return;
    if (ban) refuse(ban.tips);
    else if (picks.value.has(userId)) picks.value.remove([userId]);
    else await take(await admitted([person]));
  }

  async function toggleMembers(id: ConversationId): Promise<void> {
    const members = (await currentContactApi.getConvUsers(id)).filter(({ userId }) => !isFixed(userId));
    const ids = members.map(({ userId }) => userId);
    if (ids.every((userId) => picks.value.has(userId))) picks.value.remove(ids);
    else await take(await admitted(members));
  }

  async function toggleRow(node: TreeNode): Promise<void> {
    const { type, record } = node.config;
    if (type === NodeKind.currentConversation) await toggleMembers(store.currentConversationId as ConversationId);
    else if (!record) return;
    else if ("conversationId" in record) await toggleMembers(record.conversationId);
    else if ("userId" in record) await togglePerson(record);
    else await toggleDepartment(node, record);
  }

  /** Answers whether anybody was picked or taken out. */
  async function changes(work: () => Promise<void>): Promise<boolean> {
    const before = picks.value.list;
    await work();
    return picks.value.list !== before;
  }

  return {
    picks,
    shown,
    isFixed,

    // Both change picks, and are to be called in their turn.
    toggleRow: (node: TreeNode): Promise<boolean> => changes(() => toggleRow(node)),
    /** Whoever types a name once more still wants that person. */
    addPerson: async (person: UserInRow): Promise<boolean> =>
      isFixed(person.userId) || picks.value.has(person.userId) || changes(() => togglePerson(person)),

    /** Large groups with people of the consumer messenger only accept those who have agreed. */
    needsConsent(): boolean {
      const group = groupAddedTo();
      if (!group || group.count + shown.value.length <= 40) return false;
      return hasMessengerUser(group) || picks.value.list.some(isMessengerUser);
    },

    remove: (record: ContactRecord) => picks.value.remove([nodeId(record)]),

    /** Picks everybody whose name is in this text. Answers the parts that are no names. */
    async pickNames(userNames: string): Promise<string | undefined> {
      let rest: string | undefined;
      await pick(async () => {
        const { code, data } = await requestInTime("conversation/findOptimumUsers", { userNames });
        if (code !== 0 || data.matchUserIds.length === 0) return false;
        const { matchUserIds, unMatchStings } = data;
        // A single name is left to the search, which shows the person.
        if (matchUserIds.length === 1 && unMatchStings.length === 0) return false;
        const isTaken = await take(await admitted(await userPool.getsByUserIdArr(matchUserIds, { arraytype: true })));
        // A refused list stays in the field, so that nobody has to type it again.
        if (isTaken) rest = unMatchStings.join(";");
        return isTaken && !rest;
      });
      return rest;
    },
  };
}

const idOf = (given: Given) => ("userId" in given ? given.userId : String(given.departmentId));

/** Some callers only know a person's id, so the record is loaded. */
async function withRecords(given: readonly Given[]): Promise<ContactRecord[]> {
  const unknown = given.flatMap((one) => ("userId" in one && !one.userInfo ? one.userId : []));
  const found = await userPool.getsByUserIdArr(unknown);
  return given.flatMap((one) => ("userId" in one ? (one.userInfo ?? found[one.userId] ?? []) : one));
}

/** Shows why nobody was added. */
export function refuse(message: string): undefined {
  ask({ type: "info", title: t("提示"), message, buttons: [t("确定")] });
}
