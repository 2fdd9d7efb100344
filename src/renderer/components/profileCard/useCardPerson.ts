/*
 * Keeps one record for the person on a card and derives from it what the card may show. A new card
 * starts a load: known fields first, then the fetched record and, for people outside, their
 * external settings. Pushes and a window message later update the same record. The card can change
 * during a wait, so answers are checked against the current card or user id before they are
 * stored.
 */
import { computed, ref, shallowRef, watch } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { ProfileCard } from "../../../bridge/profileCard.ts";
import { UserProfileFromType, UserQuerySource } from "../../../common/codes/user.ts";
import { inTime } from "../../../common/inTime.ts";
import { WindowType } from "../../../common/windowConfig.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { visibleFields } from "./visibleFields.ts";

/** After this time the card is shown with the fields that are known. */
const COMPLETE_WITHIN_MS = 120;
/** For people of a hidden directory, the departments come by a push to the main window a moment later. */
const TOLD_AFTER_MS = 100;

/** The person on a card, kept up to date. */
export function useCardPerson(card: () => ProfileCard) {
  const user = useUser();
  // A shallow ref reacts only to a new object, so updates replace the record instead of changing
  // its fields.
  const record = shallowRef<UserRecord>(card().userInfo);
  const mayCall = ref(false);
  const isReady = ref(false);
  const hasFailed = ref(false);
  const person = computed(() => asMet(record.value, card()));
  const visible = computed(() => visibleFields(person.value, user.currUserInfo.userId, card().isFrom));

  async function load(): Promise<void> {
    const asked = card();
    const { userId } = asked.userInfo;
    // Compares the card object, not the user id, so a second card for the same person also makes
    // an older load stale.
    const isShown = () => asked === card();
    isReady.value = false;
    hasFailed.value = false;
    // The fields that came with the card win over the cached ones.
    record.value = { ...userPool.getCachedByUserId(userId), ...asked.userInfo };
    // The requests go on after this. Their results fill in the card when they arrive.
    const late = setTimeout(() => {
      if (isShown()) isReady.value = true;
    }, COMPLETE_WITHIN_MS);
    const [found, isCallable] = await Promise.all([
      // The main window is asked, which then also reports changes.
      inTime(
        userPool.getByUserId(userId, {
          isQueryUserInfo: true,
          needAvatar: true,
          needDeparts: true,
          source: UserQuerySource.kPROFILE,
        }),
      ),
      inTime($permission.isVoipPermissionOpened()),
    ]);
    if (isShown() && found) record.value = found;
    // `visible` is computed from the record just stored, so this has to follow that assignment.
    // The timer still runs, so slow settings do not hold back the card.
    if (isShown() && visible.value.isOutside) await readSettings(isShown);
    clearTimeout(late);
    if (!isShown()) return;
    hasFailed.value = !found;
    mayCall.value = isCallable === true;
    isReady.value = true;
    // Not from the directory: it would read itself again, while arrow keys may lead past many people.
    if (!((asked.isFrom ?? 0) & UserProfileFromType.contact)) request("profile/syncAllOrganizationInfo");
    // Asks only if a colleague still has no departments. The answer arrives as the window message
    // below.
    if (!visible.value.isOutside && !record.value.allDepartmentInfo?.length)
      setTimeout(askForDepartments, TOLD_AFTER_MS);
  }

  async function readSettings(isShown: () => boolean): Promise<void> {
    const { userId } = record.value;
    const externalFieldSetting = await inTime(user.getExternalFieldSetting(userId));
    if (!externalFieldSetting || !isShown()) return;
    const { saasRealName = "", hasVerifiedRealName_saas = false } = externalFieldSetting;
    const known = { externalFieldSetting, saasRealName, hasVerifiedRealName_saas };
    record.value = userPool.set({ ...record.value, ...known });
  }

  const askForDepartments = () => ipcInvoke("invoke_window_with_type", WindowType.main, "getHiddenUserDepartment");
  useWindowMessage("hiddenUserDepartments", (told) => {
    // The message can list several people, and departments that are known by then are kept.
    const own = told.find(({ userId }) => userId === record.value.userId);
    if (own && !record.value.allDepartmentInfo?.length) {
      record.value = { ...record.value, allDepartmentInfo: own.allDepartmentInfo };
    }
  });

  async function readDepartments(): Promise<void> {
    const { userId } = record.value;
    const found = await userPool.getByUserId(userId, { needDeparts: true });
    // Another card may have been opened during the request, or nobody was found.
    if (found?.userId !== record.value.userId) return;
    record.value = { ...record.value, allDepartmentInfo: found.allDepartmentInfo };
  }

  usePushes(({ eventName, eventData }) => {
    if (eventName === "profile/organizationUpdateEnd") readDepartments();
    const changed = eventName === "customevent/userUpdated" && eventData.users[record.value.userId];
    if (!changed) return;
    // Departments in this push are not taken over. They are read again when an update of the
    // organisation ends.
    const { allDepartmentInfo } = record.value;
    record.value = { ...record.value, ...changed, allDepartmentInfo };
  });

  // The first card is loaded at once, later ones when the getter returns another object.
  watch(card, load, { immediate: true });

  return { person, visible, mayCall, isReady, hasFailed, load };
}

/** Adds the fields that only the place has in which the person was met. */
function asMet(record: UserRecord, { userInfo, isFrom = 0 }: ProfileCard): UserRecord {
  // Taken from the card each time, because a fetched record replaces the whole stored one. The
  // nickname is used even when it is empty, so one from elsewhere does not show.
  const { nickName, senderOfPersonalCard, MVOpenId, mobile } = userInfo;
  // The number on the card goes first only for somebody who was found by it. Otherwise the number
  // in the record counts.
  const isFoundByNumber = (isFrom & UserProfileFromType.addNewExternal) !== 0;
  return {
    ...record,
    nickName,
    senderOfPersonalCard,
    MVOpenId: MVOpenId || record.MVOpenId,
    mobile: (isFoundByNumber && mobile) || record.mobile,
  };
}
