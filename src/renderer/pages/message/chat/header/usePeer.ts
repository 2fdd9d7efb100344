import { type Ref, ref, shallowRef, watch } from "vue";
import type { CorpInfo } from "../../../../../bridge/commands/profileSettings.ts";
import type { UserId } from "../../../../../bridge/ids.ts";
import { ipcInvoke } from "../../../../../bridge/pageHelpers.ts";
import type { DepartmentId, UserRecord } from "../../../../../bridge/people.ts";
import { WindowType } from "../../../../../common/windowConfig.ts";
import { useBus, usePushes } from "../../../../lib/listening.ts";
import { getSwitch } from "../../../../lib/switches.ts";
import { userPool } from "../../../../lib/userPool.ts";
import { useUser } from "../../../../store/modules/User.ts";
import { unitMixin } from "../../../../store/unitMixin.ts";

/** Chats that are only passed by keys cause no requests. */
const STAYS_AFTER_MS = 300;

const ownUnits = new Map<UserId | undefined, DepartmentId>();

/**
 * Read once, because it hardly ever changes. An empty answer is not kept, because the directory may still be loading.
 */
async function readOwnUnit(): Promise<DepartmentId | null> {
  const me = useUser().currUserInfo.userId;
  const unitId = ownUnits.get(me) ?? (await unitMixin.getCurrUserUnitId());
  if (unitId !== null) ownUnits.set(me, unitId);
  return unitId;
}

/** The other person of a chat, with their departments and the fields for the header. */
export function usePeer(userId: () => UserId) {
  const peer = shallowRef<UserRecord>();
  const shown: Ref<CorpInfo> = shallowRef({});
  const ownUnitId = ref<DepartmentId | null>(null);

  async function read(id: UserId): Promise<void> {
    const [found] = await Promise.all([userPool.getByUserId(id, { needDeparts: true }), readShown()]);
    if (id !== userId()) return;
    peer.value = found;
    // In a hidden directory, only the main window knows the departments.
    if (!found?.allDepartmentInfo?.length) {
      ipcInvoke("invoke_window_with_type", WindowType.main, "getHiddenUserDepartment");
    }
  }

  async function readShown(): Promise<void> {
    [shown.value, ownUnitId.value] = await Promise.all([getSwitch("chatTitleInfo"), readOwnUnit()]);
  }

  watch(
    userId,
    (id, _, onCleanup) => {
      const known = userPool.getCachedByUserId(id);
      peer.value = known?.allDepartmentInfo && known;
      const timer = setTimeout(() => read(id), peer.value ? 0 : STAYS_AFTER_MS);
      onCleanup(() => clearTimeout(timer));
    },
    { immediate: true },
  );

  useBus("hiddenUserDepartments", (told) => {
    const own = told.find((user) => user.userId === peer.value?.userId);
    if (!own || !peer.value) return;
    peer.value = { ...peer.value, allDepartmentInfo: own.allDepartmentInfo as UserRecord["allDepartmentInfo"] };
  });
  usePushes(({ eventName, eventData }) => {
    if (eventName === "corpConfig/allUpdate") readShown();
    const isChanged = eventName === "customevent/userUpdated" && eventData.users[userId()];
    if (isChanged || eventName === "profile/organizationUpdateEnd") read(userId());
  });

  return { peer, shown, ownUnitId };
}
