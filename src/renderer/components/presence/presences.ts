import { type ComputedRef, computed, shallowReactive, watch } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { onPush, request } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import { PresenceCode } from "../../../common/codes/user.ts";
import { useUser } from "../../store/modules/User.ts";
import { ownPresence, type Presence } from "./presence.ts";

/** Rows that are only scrolled past are not asked for. */
const STAYS_AFTER_MS = 500;

const states = shallowReactive(new Map<UserId, number>());
/** The number of rows that show each person. */
const uses = new Map<UserId, number>();
/** People whose changes the engine reports from now on. */
const asked = new Set<UserId>();
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * The presence of people that the engine was asked about. Nothing while it is not known, because "offline" could be
 * wrong.
 */
export function usePresences(): (userId: UserId) => Presence | undefined {
  const user = useUser();
  onPush(hearPush);
  return (userId) => {
    if (userId === user.currUserInfo.userId) return ownPresence();
    const state = states.get(userId);
    if (state === undefined || state === PresenceCode.online) return state && "online";
    return state === PresenceCode.offline ? "offline" : "away";
  };
}

/** The presence of a person in a row. The engine is asked when the row has been in sight for a moment. */
export function usePresence(userId: () => UserId | undefined): ComputedRef<Presence | undefined> {
  const presenceOf = usePresences();
  watch(
    userId,
    (id, _, onCleanup) => {
      if (!id) return;
      uses.set(id, (uses.get(id) ?? 0) + 1);
      if (!asked.has(id)) timer ??= setTimeout(askForShown, STAYS_AFTER_MS);
      onCleanup(() => release(id));
    },
    { immediate: true },
  );
  return computed(() => {
    const id = userId();
    return id && presenceOf(id);
  });
}

function release(id: UserId): void {
  const count = uses.get(id)! - 1;
  if (count > 0) uses.set(id, count);
  else uses.delete(id);
}

function askForShown(): void {
  timer = undefined;
  const userIds = [...uses.keys()].filter((id) => !asked.has(id));
  if (userIds.length === 0) return;
  for (const id of userIds) asked.add(id);
  request("conversation/queryUsersOnlineStatus", { userIds });
}

/** Called when the window is used again, because the known states may be old. */
export function renewPresences(): void {
  asked.clear();
  askForShown();
}

function hearPush({ eventName, eventData }: AnyPush): void {
  if (eventName !== "users/onlineStatusChange") return;
  for (const entry of eventData.usersStatus) {
    for (const [userId, state] of Object.entries(entry)) states.set(userId as UserId, state);
  }
}
