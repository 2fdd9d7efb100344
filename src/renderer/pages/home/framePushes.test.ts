import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope, nextTick } from "vue";
import { onPush, type PushListener, removePushListener, request } from "../../../bridge/ipcBridge.ts";
import { ipcOn, ipcSend, ipcSendMsgByWinId } from "../../../bridge/pageHelpers.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import { useFramePushes } from "./framePushes.ts";
import { useUnreadTotals } from "./unreadTotals.ts";

vi.mock("vue-router", () => ({ useRoute: () => ({ path: "/home/message" }) }));
vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");

const listeners = new Set<PushListener>();
vi.mocked(onPush).mockImplementation((hear) => listeners.add(hear));
vi.mocked(removePushListener).mockImplementation((hear) => listeners.delete(hear));

function push(eventName: string, eventData: object = {}) {
  for (const hear of listeners) hear({ eventName, eventData } as never);
  return nextTick();
}

const badge = () => vi.mocked(ipcSend).mock.calls.findLast(([name]) => name === "unread-message-update")?.[1];

let frame: EffectScope;

beforeEach(async () => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  vi.mocked(request).mockResolvedValue({ code: 1 } as never);
  useUser().SET_CURRUSER({ userId: "1", name: "Lin" } as never);
  frame = effectScope();
  frame.run(() => useUnreadTotals(useFramePushes().applicationCount));
  await vi.advanceTimersByTimeAsync(0);
});
afterEach(() => {
  frame.stop();
  vi.useRealTimers();
});

test("the number on the desktop icon counts unread messages and applications, and disappears at 0", async () => {
  expect(badge()).toBe("");
  useMessage().conversations = [{ conversationId: "R:1", externalType: "none", unreadCount: 3 } as never];
  await push("profile/applyUserChange", { unreadCount: 2 });
  expect(badge()).toBe("5");
});

test("pushed departments change only the own record, and nothing after the page was closed", async () => {
  const tell = (userId: string, name: string) =>
    push("profile/queryedLocalUserInfo", { departmentInfos: [{ userId, allDepartmentInfo: [name] }] });
  await tell("1", "own");
  await tell("2", "other");
  frame.stop();
  await tell("1", "late");
  expect(useUser().currUserInfo).toMatchObject({ name: "Lin", allDepartmentInfo: ["own"] });
});

test("a card gets the departments of the ten people requested last, each once", async () => {
  for (const userId of "a b c d e f g h i j k c".split(" ")) {
    await push("profile/queryedLocalUserInfo", { departmentInfos: [{ userId, allDepartmentInfo: [] }] });
  }
  const [, answer] = vi.mocked(ipcOn).mock.calls.findLast(([name]) => name === "getHiddenUserDepartment")!;
  answer(7);
  const expected = "k j i h g f e d c b".split(" ").map((userId) => ({ userId, allDepartmentInfo: [] }));
  expect(ipcSendMsgByWinId).toHaveBeenLastCalledWith(7, "hiddenUserDepartments", expected);
});

test("a changed mode of read receipts applies at once, and all other values are read a second later", async () => {
  const update = vi.spyOn(corpConfig, "updateCorpConfig").mockResolvedValue();
  await push("message/readRecieptModeChanged", { kReadReceiptMode: false });
  expect(update.mock.calls).toEqual([["isReadReceiptMode", false]]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(update).toHaveBeenLastCalledWith();
});
