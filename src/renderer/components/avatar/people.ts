import { onScopeDispose, shallowReactive, watch } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { onPush } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";

export type FindPerson = (id: UserId) => Partial<UserRecord> | undefined;

/** People whose views appear within this time are asked for together. */
const GATHERED_FOR_MS = 100;
const FIRST_RETRY_MS = 2000;

const people = shallowReactive(new Map<UserId, UserRecord>());
/** The number of views that show each person. */
const uses = new Map<UserId, number>();
const wanted = new Set<UserId>();
let timer: ReturnType<typeof setTimeout> | undefined;
let answered = Promise.withResolvers<void>();
let retry: ReturnType<typeof setTimeout> | undefined;
let retryMs = FIRST_RETRY_MS;
let askedAt = Number.NEGATIVE_INFINITY;

/** Current names and pictures of people, as long as the calling component exists. */
export function usePeople(ids: () => readonly UserId[]): FindPerson {
  const user = useUser();
  const me = () => user.currUserInfo;
  let shown: UserId[] = [];
  const show = (next: UserId[]) => {
    next.forEach(hold);
    shown.forEach(release);
    shown = next;
  };
  onPush(hearPush);
  watch(
    () => [...new Set(ids())].filter((id) => id && id !== me().userId).join(),
    (list) => show(list ? (list.split(",") as UserId[]) : []),
    { immediate: true },
  );
  onScopeDispose(() => show([]));
  return (id) => (id === me().userId ? me() : people.get(id));
}

function hold(id: UserId): void {
  const count = uses.get(id) ?? 0;
  uses.set(id, count + 1);
  if (count > 0) return;
  const known = userPool.getCachedByUserId(id);
  if (known) people.set(id, known);
  want(id);
}

function release(id: UserId): void {
  const count = uses.get(id)! - 1;
  if (count > 0) {
    uses.set(id, count);
  } else {
    uses.delete(id);
    people.delete(id);
    wanted.delete(id);
  }
}

function want(id: UserId): void {
  wanted.add(id);
  timer ??= setTimeout(askForWanted, askedAt + GATHERED_FOR_MS - performance.now());
}

/** People whose picture is in the pool already need no request. */
async function askForWanted(): Promise<void> {
  timer = undefined;
  askedAt = performance.now();
  const ids = [...wanted];
  wanted.clear();
  if (ids.length > 0) keep(await userPool.getsByUserIdArr(ids, { needAvatar: true, arraytype: true }));
  if ([...uses.keys()].some(isMissing)) askAgainLater();
  else retryMs = FIRST_RETRY_MS;
  answered.resolve();
  answered = Promise.withResolvers();
}

const isMissing = (id: UserId) => uses.has(id) && !people.has(id);

/** Asks again after a failure, at growing intervals, because some people do not exist. */
function askAgainLater(): void {
  retry ??= setTimeout(() => {
    retry = undefined;
    retryMs *= 2;
    [...uses.keys()].filter(isMissing).forEach(want);
  }, retryMs);
}

/** For requests that must not delay the names on the screen. */
export const nextPeopleAnswer = (): Promise<void> => answered.promise;

function keep(users: UserRecord[]): void {
  for (const user of users) if (uses.has(user.userId)) people.set(user.userId, user);
}

function hearPush({ eventName, eventData }: AnyPush): void {
  if (eventName !== "customevent/userUpdated") return;
  const changed = Object.values(eventData.users).flatMap((user) => (user && uses.has(user.userId) ? user : []));
  keep(changed);
  // Their new pictures have to be loaded.
  for (const { userId } of changed) want(userId);
}
