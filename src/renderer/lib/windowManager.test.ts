import { beforeEach, expect, test, vi } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import { WindowType } from "../../common/windowConfig.ts";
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

test("several kinds close at once", async () => {
  ask.mockReturnValue({});
  await windowManager.closeWinWithType(WindowType.tipsWin);
  await windowManager.closeWinWithType([WindowType.notice, WindowType.profile]);
  expect(ask.mock.calls).toEqual([[{ closeWin: [55] }], [{ closeWin: [17, 22] }]]);
});

test("the host learns which window gets the events of a call, once there is one", async () => {
  const opened = Promise.withResolvers<object>();
  ask.mockReturnValueOnce(opened.promise).mockReturnValueOnce({});
  const id = windowManager.showVoipWin({ roomId: "1" });
  await windowManager.showVoipWin({ roomId: "1" }); // is being opened: answers nothing
  expect(told).toEqual([]);
  opened.resolve({ showVoipWin: 9 });
  expect(await id).toBe(9);
  expect(told).toEqual([["setVoipWinId", 9]]);
});
