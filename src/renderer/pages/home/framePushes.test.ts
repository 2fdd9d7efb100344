/*
 * Mounts the frame's push handling together with the unread totals inside an effect scope, feeds
 * it engine pushes and checks what reaches the mocked page channel and the stores. A fresh Pinia,
 * a signed-in user "1" and a fresh scope are set up before each test, so no count or department
 * list carries over. Stopping the scope stands for the frame going away. Timers are faked, so
 * delayed work runs only when a test advances the clock.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope, nextTick } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { ipcOn, ipcSend, ipcSendMsgByWinId } from "../../../bridge/pageHelpers.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../bridge/testing/enginePushes.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import { useFramePushes } from "./framePushes.ts";
import { useUnreadTotals } from "./unreadTotals.ts";

vi.mock("vue-router", () => ({ useRoute: () => ({ path: "/home/message" }) }));
vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");

/**
 * Picks the latest update, since the badge text is sent again whenever the totals change.
 */
const badge = () => vi.mocked(ipcSend).mock.calls.findLast(([name]) => name === "unread-message-update")?.[1];

let frame: EffectScope;

beforeEach(async () => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  engineAnswers({}, { code: 1 });
  useUser().SET_CURRUSER({ userId: "1" as UserId, name: "Lin" });
  frame = effectScope();
  frame.run(() => useUnreadTotals(useFramePushes().applicationCount));
  // Lets the requests made at start settle first. Their answers would otherwise arrive during a
  // test and overwrite a pushed value.
  await vi.advanceTimersByTimeAsync(0);
});
afterEach(() => {
  frame.stop();
  vi.useRealTimers();
});

test("the number on the desktop icon counts unread messages and applications, and disappears at 0", async () => {
  expect(badge()).toBe("");
  useMessage().conversations = [{ conversationId: "R:1", externalType: "none", unreadCount: 3 } as never];
  enginePushes("profile/applyUserChange", { unreadCount: 2 });
  await nextTick();
  // 3 unread messages and 2 applications make "5". The value is sent as text, which is why zero
  // can be shown as an empty string.
  expect(badge()).toBe("5");
});

test("pushed departments change only the own record, and nothing after the page was closed", () => {
  const tell = (userId: string, departmentChain: string) =>
    enginePushes("profile/queryedLocalUserInfo", {
      departmentInfos: [{ userId, allDepartmentInfo: [{ departmentChain }] }],
    });
  tell("1", "own");
  tell("2", "other");
  frame.stop();
  tell("1", "late");
  // "other" is ignored because it concerns user 2, and "late" because the scope had already
  // stopped. The name survives because only the departments are replaced.
  expect(useUser().currUserInfo).toMatchObject({ name: "Lin", allDepartmentInfo: [{ departmentChain: "own" }] });
});

test("a card gets the departments of the ten people requested last, each once", async () => {
  // Twelve pushes for eleven people. The arrival of k pushes out a, the oldest entry, and the
  // second c replaces its entry without moving it to the front.
  for (const userId of "a b c d e f g h i j k c".split(" ")) {
    enginePushes("profile/queryedLocalUserInfo", { departmentInfos: [{ userId, allDepartmentInfo: [] }] });
  }
  const [, answer] = vi.mocked(ipcOn).mock.calls.findLast(([name]) => name === "getHiddenUserDepartment")!;
  answer(7);
  const expected = "k j i h g f e d c b".split(" ").map((userId) => ({ userId, allDepartmentInfo: [] }));
  expect(ipcSendMsgByWinId).toHaveBeenLastCalledWith(7, "hiddenUserDepartments", expected);
});

test("a changed mode of read receipts applies at once, and all other values are read a second later", async () => {
  const update = vi.spyOn(corpConfig, "updateCorpConfig").mockResolvedValue();
  enginePushes("message/readRecieptModeChanged", { kReadReceiptMode: false });
  // Checked before the clock moves, so the single call shows that the pushed value is applied
  // without waiting.
  expect(update.mock.calls).toEqual([["isReadReceiptMode", false]]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(update).toHaveBeenLastCalledWith();
});
