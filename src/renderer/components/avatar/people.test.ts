/*
 * Checks how views share people, with the bridge, the pool and the signed-in person replaced by
 * mocks. Effect scopes stand in for components, so stopping one releases its people, and fake
 * timers run the delay in which requests are gathered.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { effectScope } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { enginePushes } from "../../../bridge/testing/enginePushes.ts";
import { userPool } from "../../lib/userPool.ts";
import { usePeople } from "./people.ts";

vi.mock("../../../bridge/ipcBridge.ts");
// The cache mock returns undefined, so nobody is known before the request is answered.
vi.mock("../../lib/userPool.ts", () => ({ userPool: { getCachedByUserId: vi.fn(), getsByUserIdArr: vi.fn() } }));
vi.mock("../../store/modules/User.ts", () => ({ useUser: () => ({ currUserInfo: { userId: "1", name: "我" } }) }));

const user = (userId: string, name = userId) => ({ userId, name }) as UserRecord;
const ids = (text: string) => text.split(" ") as UserId[];

beforeEach(() => {
  vi.useFakeTimers();
  vi.mocked(userPool.getsByUserIdArr).mockImplementation((async (asked: string[]) =>
    asked.map((id) => user(id))) as never);
});

test("each person is requested once for all views, and not at all once they are out of sight", async () => {
  const views = ["1 2 3", "2 4", "5"].map((people) => {
    const scope = effectScope();
    return { scope, personOf: scope.run(() => usePeople(() => ids(people)))! };
  });
  // This view goes before the timer fires, which takes 5 off the wanted list. Of the others, 1 is
  // oneself and 2 is shared, which leaves one request for 2, 3 and 4.
  views[2]!.scope.stop();
  await vi.runAllTimersAsync();
  expect(vi.mocked(userPool.getsByUserIdArr).mock.calls.map(([asked]) => asked)).toEqual([["2", "3", "4"]]);
  expect(ids("1 2 4").map((id) => views[0]!.personOf(id)?.name)).toEqual(["我", "2", "4"]);

  enginePushes("customevent/userUpdated", { users: { 2: user("2", "二") } });
  expect(views[1]!.personOf("2" as UserId)?.name).toBe("二");
  for (const { scope } of views) scope.stop();
  expect(views[0]!.personOf("2" as UserId)).toBeUndefined();
});
