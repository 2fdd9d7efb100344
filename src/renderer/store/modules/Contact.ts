import { defineStore } from "pinia";
import { ref } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { ArgsOf, ResultOf } from "../../../bridge/native.ts";
import type { ExternalApplyRecord, ExternalSearchRecord } from "../../../bridge/people.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import type { ExternalOperateType } from "../../../common/codes/user.ts";
import { fileCache } from "../../lib/fileCache.ts";
import { fileInLocal } from "../../lib/filePathUtil.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { getSwitch } from "../../lib/switches.ts";

/** A person's applications and choices in the directory. The rows of the directory come from `lib/directory`. */
export const useContact = defineStore("Contact", () => {
  const newApplyUsers = ref<ExternalApplyRecord[]>([]);
  /** Key of a row that the directory has been asked to show and does not show yet. */
  const jumpToContactKey = ref("");
  /** The organisation puts English names first. */
  const nameRules = ref(false);

  /** Fields that were added to the same person's earlier application are kept. */
  function SET_APPLY_USERS(applications: ExternalApplyRecord[]): void {
    const known = new Map(newApplyUsers.value.map((application) => [application.userId, application]));
    newApplyUsers.value = applications.map((application) => {
      const user = { ...known.get(application.userId)?.user, ...application.user };
      return { ...known.get(application.userId), ...application, user };
    });
  }

  /** Counted up when somebody signs out: answers to what was asked before are dropped. */
  let session = 0;

  /** Read after the sign-in, and whenever the organisation may have changed it. */
  async function getNameRules(): Promise<void> {
    nameRules.value = Boolean(await getSwitch(FeatureSwitchKey.isNickNameHasPriority));
  }

  const changeFrequentContacts = (change: ArgsOf<"conversation/changeFrequentContacts">) =>
    requestInTime("conversation/changeFrequentContacts", change);

  const changeFrequentDepartments = (change: ArgsOf<"conversation/changeFrequentDepartments">) =>
    requestInTime("conversation/changeFrequentDepartments", change);

  /** Lists the applications at once, and adds the pictures when they are there. */
  async function getApplyList(): Promise<void> {
    const asked = session;
    const { code, data } = await request("profile/getAllExternalApplys");
    if (asked !== session) return;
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

  /** The caller says what the answer's code means. */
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

  function setJumpToContactKey(key: string): void {
    jumpToContactKey.value = key;
  }

  function removeAllApplyUsers(): void {
    newApplyUsers.value = [];
  }

  function removeAllContactStoreCache(): void {
    session += 1;
    removeAllApplyUsers();
    jumpToContactKey.value = "";
  }

  return {
    newApplyUsers,
    jumpToContactKey,
    nameRules,
    SET_APPLY_USERS,
    getNameRules,
    changeFrequentContacts,
    changeFrequentDepartments,
    getApplyList,
    searchExternalUsers,
    doExternalConatctOperation,
    setJumpToContactKey,
    removeAllApplyUsers,
    removeAllContactStoreCache,
  };
});
