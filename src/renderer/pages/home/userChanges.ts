import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { error } from "../../lib/log.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";

const COLLECTED_FOR_MS = 300;
/** More changes at once mean that the whole directory was loaded. */
const LARGEST_NEWS = 200;

/** Reads changed records again, those of several pushes together, and tells all windows. */
export function createUserChanges(needsEverybody: () => boolean) {
  const changed = new Set<UserId>();
  let isReading = false;

  function take(users: Pick<UserRecord, "userId">[] = []): void {
    if (users.length === 0 || users.length > LARGEST_NEWS) return;
    for (const { userId } of users) changed.add(userId);
    if (isReading) return;
    isReading = true;
    setTimeout(readAll, COLLECTED_FOR_MS);
  }

  async function readAll(): Promise<void> {
    while (changed.size > 0) {
      const userIds = [...changed].filter((id) => needsEverybody() || isKnown(id));
      changed.clear();
      if (userIds.length > 0) await refresh(userIds).catch((cause) => error(`[usersUpdateEnd] ${cause}`));
    }
    isReading = false;
  }

  return { take };
}

const isKnown = (id: UserId) => userPool.hasIpcPolledUserId(id) || id === useUser().currUserInfo.userId;

async function refresh(userIds: UserId[]): Promise<void> {
  const store = useUser();
  const asker = store.currUserInfo.userId;
  const users = await store.getUsers({ userIds, isForceIpcGet: true, needAvatar: true, arraytype: true });
  const me = users.find(({ userId }) => userId === asker);
  if (me) me.mobile ||= store.currUserInfo.mobile || (await heldBackMobile(me));
  // Another person has signed in meanwhile.
  if (store.currUserInfo.userId !== asker) return;
  const merged = users.map(userPool.set);
  if (me) store.setCurrUserInfo(userPool.getCachedByUserId(me.userId));
  userPool.updateToUserPool(...merged);
}

/** Reads a hidden phone number again, if the person has already seen it. */
async function heldBackMobile({ userId, isMobileFilterModeOn, hasMobile }: UserRecord): Promise<string> {
  if (!isMobileFilterModeOn || !hasMobile) return "";
  const { code, data } = await useUser().queryUserMobile({ userIds: [userId] });
  return (code === 0 && data.mobileMap[0]?.mobile) || "";
}
