import { beforeEach, expect, test, vi } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers, ipcInvoke } from "../../bridge/pageHelpers.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { WindowType } from "../../common/windowConfig.ts";
import type { WindowPages } from "../router/windowPages.ts";
import { windowManager } from "./windowManager.ts";

const ask = vi.fn<(spec: unknown) => unknown>();
const told: unknown[] = [];
installPageHelpers(
  openMemoryChannel({
    request: (name, [spec]) => (name === "invoke_window_manager" ? ask(spec) : undefined),
    message: (name, args) => told.push([name, ...args]),
  }),
);

beforeEach(() => {
  ask.mockReset();
  told.length = 0;
});

test("windows of several kinds can be closed at once", async () => {
  ask.mockReturnValue({});
  await windowManager.closeWinWithType(WindowType.tipsWin);
  await windowManager.closeWinWithType([WindowType.notice, WindowType.profile]);
  expect(ask.mock.calls).toEqual([[{ closeWin: [55] }], [{ closeWin: [17, 22] }]]);
});

test("the host is told which window gets the events of a call once that is open", async () => {
  const opened = Promise.withResolvers<object>();
  ask.mockReturnValueOnce(opened.promise).mockReturnValueOnce({});
  const call = { roomId: "1", roomType: VoipRoomType.kSingleVoiceType };
  const id = windowManager.showVoipWin(call);
  await windowManager.showVoipWin(call); // no answer, because the window is still being opened
  expect(told).toEqual([]);
  opened.resolve({ showVoipWin: 9 });
  expect(await id).toBe(9);
  expect(told).toEqual([["setVoipWinId", 9]]);
});

// Never called: each of these lines has to be a type error.
void (() => {
  // @ts-expect-error nobody knows which conversation to show
  windowManager.showMiniChat({ x: 1, y: 1, docId: "1" });
  // @ts-expect-error there is no such field
  windowManager.showUpdateWin({ data: { hasNewVersion: true, version: "2" }, from: "about", force: true });
  // @ts-expect-error also where pages have no shorter way to ask
  ipcInvoke("invoke_window_manager", { showChatSelector: [{ cbChannel: "chosen" }] });
  // @ts-expect-error a page that wants other parameters than its window has
  ({ emotionPicker: () => import("../components/tipsWin/TipsWin.vue") }) satisfies WindowPages;
});
