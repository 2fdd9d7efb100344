/*
 * Merges the stored user, a fresher copy and unsaved edits into the rows of a profile form, and
 * sends the changes. Mounting starts three reads that don't wait for each other: the rules for the
 * fields, the record, and whether units exist. Until the rules arrive there are no rows and
 * nothing counts as changed. Later pushes and the main window's answer replace parts of the
 * record, and the rows follow through computed values.
 */
import { computed, onMounted, reactive, ref, shallowRef } from "vue";
import { ipcGetCurrentWinId, ipcGetMainWinId, ipcSendMsgByWinId } from "../../../bridge/pageHelpers.ts";
import type { DepartmentChain, UserRecord } from "../../../bridge/people.ts";
import { ProfileField } from "../../../common/codes/user.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { unitMixin } from "../../store/unitMixin.ts";
import { aliasProblem, changesIn, type Edits, type FieldRules, rowsOf } from "./profileRows.ts";

/** The person's own profile with unsaved changes, and which fields can be changed. */
export function useProfile() {
  const user = useUser();
  const rules = shallowRef<FieldRules>();
  const hasFailed = ref(false);
  const latest = shallowRef<UserRecord>();
  const hasUnits = ref(false);
  const edits = reactive<Edits>({});
  const isSaving = ref(false);
  /** The newly chosen picture. */
  const picture = ref<string>();

  /** In a hidden directory only the main window knows the person's departments, so it is asked. */
  const hiddenDepartments = shallowRef<DepartmentChain[]>();

  // Fields of `latest` win over the store's. The hidden departments are used only if the merged
  // record has no department chain of its own.
  const record = computed(() => {
    const known = { ...user.currUserInfo, ...latest.value };
    return hasDepartments(known) ? known : { ...known, allDepartmentInfo: hiddenDepartments.value };
  });
  const rows = computed(() => (rules.value ? rowsOf(record.value, rules.value, edits, hasUnits.value) : []));
  // Compares the rows with and without the edits, so an edit that leads to the same rows is no
  // change.
  const isChanged = computed(() => {
    if (!rules.value) return false;
    return JSON.stringify(rows.value) !== JSON.stringify(rowsOf(record.value, rules.value, {}, hasUnits.value));
  });
  const problem = computed(() => aliasProblem(edits.englishName?.value ?? ""));

  async function load() {
    hasFailed.value = false;
    const { code, data } = await requestInTime("profile/getCorpInfo", { corpInfo_key: "noEditFields" });
    // A failed repeat keeps the rules of an earlier success, so `isReady` and `hasFailed` can both
    // be true.
    if (code === 0) rules.value = data as FieldRules;
    else hasFailed.value = true;
  }

  async function readAgain() {
    const { userId } = user.currUserInfo;
    const query = { needAvatar: true, needDeparts: true, isForceIpcGet: true };
    // Without a user id, or with an empty answer, the former value stays.
    latest.value = (userId && (await userPool.getByUserId(userId, query))) || latest.value;
    // `record` already includes the value assigned above, so the main window is asked only if
    // departments are still lacking.
    if (hasDepartments(record.value)) return;
    const main = await ipcGetMainWinId();
    // The answer comes later as the window message "hiddenUserDepartments", which is handled
    // below.
    if (main) ipcSendMsgByWinId(main, "getHiddenUserDepartment", await ipcGetCurrentWinId());
  }

  useWindowMessage("hiddenUserDepartments", (told) => {
    // If the person is not in the list, the departments told earlier are cleared.
    const own = told.find(({ userId }) => userId === user.currUserInfo.userId);
    hiddenDepartments.value = own?.allDepartmentInfo;
  });
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "customevent/userUpdated") return;
    const changed = eventData.users[user.currUserInfo.userId!];
    // A push may hold only some fields, so it is laid over the known ones. It must be a new
    // object, because a shallowRef doesn't notice changes inside its value.
    if (changed) latest.value = { ...latest.value, ...changed };
  });

  onMounted(() => {
    load();
    readAgain();
    unitMixin.isUnitDivision().then((has) => {
      hasUnits.value = has;
    });
  });

  /** Answers whether everything was saved. */
  async function save(): Promise<boolean> {
    // A call during a running save answers false without a dialog.
    if (problem.value || isSaving.value) return false;
    const changes = changesIn(rows.value, edits);
    // The name is required in each request, whichever field was edited.
    if (!changes.name) return refuse(t("姓名不能为空"));
    isSaving.value = true;
    const answer = await requestInTime("profile/ModifyUserInfo", changes);
    isSaving.value = false;
    return answer.code === 0 || refuse(reasonOf(answer, t("保存失败")));
  }

  async function savePicture(path: string) {
    // The new picture is shown before the answer arrives. On failure the former one returns, but
    // only if this path is still shown: if A fails after B was chosen, B stays.
    const before = picture.value;
    picture.value = path;
    const answer = await requestInTime("profile/ModifyUserAvator", { avatarUrl: path });
    if (answer.code === 0) return;
    if (picture.value === path) picture.value = before;
    refuse(reasonOf(answer, t("保存失败")));
  }

  // Until the rules are loaded the picture counts as fixed. A newly chosen picture goes before the
  // paths in the record.
  return {
    record,
    rows,
    edits,
    isChanged,
    problem,
    hasFailed,
    isReady: computed(() => rules.value !== undefined),
    isSaving,
    isPictureFixed: computed(() => rules.value?.noEditDefaultFields.includes(ProfileField.avatar) ?? true),
    picture: computed(() => picture.value ?? record.value.avatarLocalPath ?? record.value.localAvatar),
    load,
    readAgain,
    save,
    savePicture,
  };
}

/**
 * Only the first department counts: an empty list, or a first entry without a chain, means none.
 */
const hasDepartments = ({ allDepartmentInfo }: Partial<UserRecord>) => Boolean(allDepartmentInfo?.[0]?.departmentChain);

/**
 * Returns false so that `save` can end with the dialog and its answer in one expression.
 */
function refuse(message: string): false {
  appHelper.getContext().$dialog.show({ type: "warning", message, buttons: [t("确定")] });
  return false;
}
