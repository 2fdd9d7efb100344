import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { type EngineAnswer, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { createUserChanges } from "./userChanges.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const person = (userId: string, name = "") => ({ userId, name, avatarUrl: "", mobile: "1" }) as UserRecord;
const people = (...ids: string[]) => ids.map((id) => person(id));

type UserList = EngineAnswer<"profile/getUserList">;
/** The ids in each request to the engine. */
let asked: UserId[][];
let answer: (userIds: UserId[]) => Promise<UserList>;

beforeEach(() => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  userPool.clear();
  useUser().SET_CURRUSER(person("1", "Lin"));
  for (const id of ["2", "3"]) userPool.addIpcPolledUserId(id as UserId);
  asked = [];
  answer = async (userIds) => ({ data: { users: userIds.map((id) => person(id, `new ${id}`)) } });
  engineAnswers({
    "profile/getUserList"({ userIds }) {
      asked.push(userIds);
      return answer(userIds);
    },
  });
});
afterEach(() => vi.useRealTimers());

test("several pushes lead to one request, and unknown people or whole directories to none", async () => {
  const changes = createUserChanges(() => false);
  changes.take(people("2", "9"));
  await vi.advanceTimersByTimeAsync(100);
  changes.take(people("3", "1"));
  changes.take(people(...Array.from({ length: 201 }, (_, at) => String(at))));
  await vi.advanceTimersByTimeAsync(300);

  expect(asked).toEqual([["2", "3", "1"]]);
  expect(userPool.getCachedByUserId("2" as UserId)?.name).toBe("new 2");
  expect(useUser().currUserInfo.name).toBe("new 1");
});

test("changes during a request are requested right after it, also when it has failed", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const changes = createUserChanges(() => true);
  const first = Promise.withResolvers<UserList>();
  answer = () => first.promise;
  changes.take(people("9"));
  await vi.advanceTimersByTimeAsync(300);
  changes.take(people("2"));
  first.reject(new Error("gone"));
  await vi.advanceTimersByTimeAsync(0);
  changes.take(people("3"));
  await vi.advanceTimersByTimeAsync(300);

  expect(asked).toEqual([["9"], ["2"], ["3"]]);
});

test("an answer that comes after signing out is dropped", async () => {
  const changes = createUserChanges(() => false);
  const late = Promise.withResolvers<UserList>();
  answer = () => late.promise;
  changes.take(people("1", "2"));
  await vi.advanceTimersByTimeAsync(300);
  useUser().RESET_USER_STATE();
  late.resolve({ data: { users: [person("1", "Lin"), person("2", "Chen")] } });
  await vi.advanceTimersByTimeAsync(0);

  expect(useUser().currUserInfo).toEqual({});
  expect(userPool.getCachedByUserId("2" as UserId)).toBeUndefined();
});
