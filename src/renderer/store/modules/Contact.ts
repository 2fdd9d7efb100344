import { defineStore } from "pinia";
import { computed, ref, shallowRef } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { ResultOf } from "../../../bridge/native.ts";
import type {
  DepartmentId,
  DepartmentRecord,
  ExternalApplyRecord,
  ExternalContactEntry,
  ExternalSearchRecord,
  UserRecord,
} from "../../../bridge/people.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import type { ExternalOperateType } from "../../../common/codes/user.ts";
import { currentContactApi } from "../../lib/contactApi.ts";
import { fileCache } from "../../lib/fileCache.ts";
import { fileInLocal } from "../../lib/filePathUtil.ts";
import { error } from "../../lib/log.ts";
import { getSwitch } from "../../lib/switches.ts";
import { userPool } from "../../lib/userPool.ts";

/** The lists that a person keeps in the directory. */
export const useContact = defineStore("Contact", () => {
  const frequentContactIds = ref<UserRecord[]>([]);
  const frequentDepartmentIds = ref<DepartmentRecord[]>([]);
  /** Groups that the person has saved. */
  const collectedConversation = shallowRef<(ConversationRecord & { leaf: true })[]>([]);
  const newApplyUsers = ref<ExternalApplyRecord[]>([]);
  const externalUsers = ref<ExternalContactEntry[]>([]);
  /** Of the directory's tree. */
  const selectedItemKey = ref<string>();
  /** Of the row that the directory has been asked for and does not show yet. */
  const jumpToContactKey = ref("");
  /** The organisation puts English names first. */
  const nameRules = ref(false);

  const frequentContacts = computed(() =>
    frequentContactIds.value.map((userInfo) => ({
      userId: userInfo.userId,
      userInfo,
      name: userInfo.name,
      leaf: true,
      isUserDeleted: userInfo.isUserDeleted,
      nodeKey: `COLL:${userInfo.userId}`,
      userType: userInfo.userType,
    })),
  );
  const frequentDepartments = computed(() =>
    frequentDepartmentIds.value.map(({ departmentId, name }) => ({
      id: departmentId,
      name,
      departmentId,
      isChecked: false,
      isDisabled: false,
      nodeKey: `COLL:${departmentId}`,
    })),
  );

  /** What was added to the same person's earlier application stays. */
  function SET_APPLY_USERS(applications: ExternalApplyRecord[]): void {
    const known = new Map(newApplyUsers.value.map((application) => [application.userId, application]));
    newApplyUsers.value = applications.map((application) => {
      const user = { ...known.get(application.userId)?.user, ...application.user };
      return { ...known.get(application.userId), ...application, user };
    });
  }

  /** Counted up when the lists are emptied: what was asked for before belongs to somebody else. */
  let session = 0;

  /** To be called before the engine is asked. Tells later whether the same person is still signed in. */
  function beforeQuestion(): () => boolean {
    const asked = session;
    return () => asked === session;
  }

  // What cannot be read stays as it is.

  async function getFrequentContacts(): Promise<void> {
    const isWanted = beforeQuestion();
    const { code, data } = await request("conversation/getFrequentContacts");
    if (code !== 0) return error(`[getFrequentContacts] ${code}`);
    const users = isWanted() ? await userPool.getsByUserIdArr(data.userIdList, { arraytype: true }) : [];
    if (isWanted()) frequentContactIds.value = users;
  }

  async function getFrequentDepartments(): Promise<void> {
    const isWanted = beforeQuestion();
    const { code, data } = await request("conversation/getFrequentDepartments", { isSort: true });
    if (code !== 0) return error(`[getFrequentDepartments] ${code}`);
    const departments = await currentContactApi.getDepartmentsByIds(data.departmentIdList.map(Number));
    if (isWanted()) frequentDepartmentIds.value = departments;
  }

  async function getCollectedConversation(): Promise<ConversationRecord[] | undefined> {
    const isWanted = beforeQuestion();
    const { code, data } = await request("conversation/getAllCollected");
    if (!isWanted()) return undefined;
    if (code !== 0) return void error(`[getCollectedConversation] ${code}`);
    collectedConversation.value = data.conversations.map((group) => ({ ...group, leaf: true }));
    return collectedConversation.value;
  }

  /** After the sign-in, and whenever the organisation may have changed it. */
  async function getNameRules(): Promise<void> {
    nameRules.value = Boolean(await getSwitch(FeatureSwitchKey.isNickNameHasPriority));
  }

  async function changeFrequentContacts(change: { userIds: UserId[]; isAdd: boolean }): Promise<boolean> {
    const { code } = await request("conversation/changeFrequentContacts", change);
    return code === 0;
  }

  async function changeFrequentDepartments(change: {
    departmentIds: DepartmentId[];
    isAdd: boolean;
  }): Promise<boolean> {
    const { code } = await request("conversation/changeFrequentDepartments", change);
    return code === 0;
  }

  async function getExternalUsers(): Promise<void> {
    const isWanted = beforeQuestion();
    const { code, data } = await request("profile/getAllExternalUsers");
    if (isWanted()) externalUsers.value = (code === 0 && data?.lists) || [];
  }

  /** First as it comes, then with the pictures. */
  async function getApplyList(): Promise<void> {
    const isWanted = beforeQuestion();
    const { code, data } = await request("profile/getAllExternalApplys");
    if (!isWanted()) return;
    SET_APPLY_USERS((code === 0 && data?.lists) || []);
    await updateApplyUserAvatar();
  }

  async function updateApplyUserAvatar(): Promise<void> {
    const fetched = newApplyUsers.value.map(async ({ user }) => {
      if (!user.avatarUrl || user.localAvatar) return;
      user.localAvatar = fileInLocal(await fileCache.getAvatarFromCache(user.avatarUrl));
    });
    await Promise.all(fetched);
  }

  async function searchExternalUsers({ keyword }: { keyword: string }): Promise<ExternalSearchRecord[]> {
    const { code, data } = await request("profile/searchUserFromNet", { keyword });
    return code === 0 ? data : [];
  }

  /** What the codes mean is for the caller to say. */
  function doExternalConatctOperation(operation: {
    uid?: UserId;
    openId?: string;
    corpanyId?: string;
    type: ExternalOperateType;
    reason?: string;
  }): Promise<ResultOf<"profile/operateExternalUserOrApply">> {
    const { uid, type, ...rest } = operation;
    return request("profile/operateExternalUserOrApply", { ...rest, userId: uid, operateType: type });
  }

  function setSelectedItemKey(key: string | undefined): void {
    selectedItemKey.value = key;
  }

  function setJumpToContactKey(key: string): void {
    jumpToContactKey.value = key;
  }

  function removeAllApplyUsers(): void {
    newApplyUsers.value = [];
  }

  function removeAllContactStoreCache(): void {
    session += 1;
    frequentContactIds.value = [];
    frequentDepartmentIds.value = [];
    collectedConversation.value = [];
    removeAllApplyUsers();
    externalUsers.value = [];
    selectedItemKey.value = undefined;
    jumpToContactKey.value = "";
  }

  return {
    frequentContactIds,
    frequentDepartmentIds,
    collectedConversation,
    newApplyUsers,
    externalUsers,
    selectedItemKey,
    jumpToContactKey,
    nameRules,
    frequentContacts,
    frequentDepartments,
    SET_APPLY_USERS,
    getFrequentContacts,
    getFrequentDepartments,
    getCollectedConversation,
    getNameRules,
    changeFrequentContacts,
    changeFrequentDepartments,
    getExternalUsers,
    getApplyList,
    searchExternalUsers,
    doExternalConatctOperation,
    setSelectedItemKey,
    setJumpToContactKey,
    removeAllApplyUsers,
    removeAllContactStoreCache,
  };
});
