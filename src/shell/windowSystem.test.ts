/*
 * Runs a real `WindowSystem` on a fake display client, and lets the first of two orders to one
 * window throw. The second must still reach the client, and the fault must be reported once.
 */
import { expect, test, vi } from "vitest";
import type { XDisplay } from "x11";
import { reportFault } from "./faults.ts";
import { WindowSystem } from "./windowSystem.ts";
import { connectToDisplay } from "./xConnection.ts";

vi.mock("./faults.ts");
// Only the connecting is replaced, so the module's other functions really run against the fake
// client.
vi.mock("./xConnection.ts", async (original) => ({ ...(await original<object>()), connectToDisplay: vi.fn() }));

const [ROOT, WINDOW] = [1, 2];
const CREATED = 16;

test("a failed order to a window does not block the next ones", async () => {
  let tell = (_event: object) => {};
  const moved = vi.fn().mockImplementationOnce(() => {
    throw new Error("no such place");
  });
  const answer = { data: Buffer.from([1, 0, 0, 0]), parent: ROOT, children: [] };
  const known = {
    on: (_name: string, listener: typeof tell) => {
      tell = listener;
    },
    ConfigureWindow: moved,
    // Makes `connect` go on without extensions. The general answer below would pass for one, and
    // reading `NotifyMask.ScreenChange` from it would throw.
    require: (name: string, reply: (error: unknown) => void) => reply(new Error(`no ${name}`)),
  };
  // All other requests get the same empty answer.
  const client = new Proxy(known, {
    get: (target, name) =>
      name in target
        ? target[name as keyof typeof target]
        : (...args: unknown[]) => {
            const reply = args.at(-1);
            if (typeof reply === "function") reply(undefined, answer);
          },
  });
  const display = { client, screen: [{ root: ROOT, pixel_width: 800, pixel_height: 600 }], resource_mask: 0 };
  vi.mocked(connectToDisplay).mockResolvedValue(display as unknown as XDisplay);
  const ignore = () => {};
  const events = { changed: ignore, focused: ignore, displaysChanged: ignore, screenSaved: ignore };
  const system = await WindowSystem.connect(events);
  const taken = new Promise((resolve) => system.newWindows.expectAll(() => true, resolve));
  tell({ type: CREATED, parent: ROOT, wid: WINDOW });
  // `setBounds` does nothing for a window that has not been taken yet.
  await taken;

  system.setBounds(WINDOW, { width: 300 });
  system.setBounds(WINDOW, { width: 400 });
  await system.settled(WINDOW);

  // The mock also records the call that throws. The window is still hidden, so each call carries
  // width and height, first 300 and 0.
  expect(moved.mock.calls.map(([, { width }]) => width)).toEqual([300, 400]);
  expect(reportFault).toHaveBeenCalledOnce();
});
