import { defineStore } from "pinia";
import { computed, ref } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { ResultOf } from "../../../bridge/native.ts";
import type {
  DepartmentRecord,
  ExternalApplyRecord,
  ExternalContactEntry,
  ExternalSearchRecord,
  UserRecord,
} from "../../../bridge/people.ts";
import type { ExternalOperateType } from "../../../common/codes/user.ts";
import { currentContactApi } from "../../lib/contactApi.ts";
import { fileCache } from "../../lib/fileCache.ts";
import { fileInLocal } from "../../lib/filePathUtil.ts";
import { userPool } from "../../lib/userPool.ts";

/** The lists that a person keeps in the directory. */
export const useContact = defineStore("Contact", () => {
  const frequentContactIds = ref<UserRecord[]>([]);
  const frequentDepartmentIds = ref<DepartmentRecord[]>([]);
  const newApplyUsers = ref<ExternalApplyRecord[]>([]);
  const externalUsers = ref<ExternalContactEntry[]>([]);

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

  async function getFrequentContacts(): Promise<void> {
    const { code, data } = await request("conversation/getFrequentContacts");
    const userIds = (code === 0 && data.userIdList) || [];
    frequentContactIds.value = await userPool.getsByUserIdArr(userIds, { arraytype: true });
  }

  async function getFrequentDepartments(): Promise<void> {
    const { code, data } = await request("conversation/getFrequentDepartments", { isSort: true });
    const ids = (code === 0 && data.departmentIdList) || [];
    frequentDepartmentIds.value = await currentContactApi.getDepartmentsByIds(ids.map(Number));
  }

  async function changeFrequentContacts(change: { userIds: UserId[]; isAdd: boolean }): Promise<boolean> {
    const { code } = await request("conversation/changeFrequentContacts", change);
    return code === 0;
  }

  async function getExternalUsers(): Promise<void> {
    const { code, data } = await request("profile/getAllExternalUsers");
    externalUsers.value = (code === 0 && data?.lists) || [];
  }

  /** First as it comes, then with the pictures. */
  async function getApplyList(): Promise<void> {
    const { code, data } = await request("profile/getAllExternalApplys");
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

  function removeAllContactStoreCache(): void {
    frequentContactIds.value = [];
    frequentDepartmentIds.value = [];
    newApplyUsers.value = [];
    externalUsers.value = [];
  }

  return {
    frequentContactIds,
    frequentDepartmentIds,
    newApplyUsers,
    externalUsers,
    frequentContacts,
    frequentDepartments,
    SET_APPLY_USERS,
    getFrequentContacts,
    getFrequentDepartments,
    changeFrequentContacts,
    getExternalUsers,
    getApplyList,
    searchExternalUsers,
    doExternalConatctOperation,
    removeAllContactStoreCache,
  };
});
