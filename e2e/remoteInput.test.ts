/** The input of a remote person reaches the program at the pointer or with the focus. */
import { execFileSync } from "node:child_process";
import { Variant } from "dbus-native";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import type { InputConsent, RemoteOperation } from "../src/bridge/media.ts";
import { HOT_KEY_CODE, KEY_TYPE, MOUSE_TYPE } from "../src/common/codes/remote.ts";
import { startRemoteInput } from "../src/shell/remoteInput.ts";
import { startBus } from "./bus.ts";
import { eventually } from "./eventually.ts";
import { foreignWindow } from "./foreignWindow.ts";
import { press } from "./input.ts";
import { connectMonitors } from "./monitors.ts";
import { withoutServer } from "./situations.ts";

const SCREEN = { width: 1920, height: 1080 };
/** This picture has another scale in each direction. */
const PICTURE = { width: 960, height: 600 };

function remoteInput() {
  const input = startRemoteInput();
  onTestFinished(input.end);
  return input;
}

const mouse = (mouseOp: number, xPos: number, yPos: number, wheelData?: number): RemoteOperation => ({
  opType: 0,
  mouseOp,
  xPos,
  yPos,
  ...(wheelData !== undefined && { wheelData }),
});
const down = (keyCode: number): RemoteOperation => ({ opType: 1, keyOp: KEY_TYPE.DOWN, keyCode });
const up = (keyCode: number): RemoteOperation => ({ opType: 1, keyOp: KEY_TYPE.UP, keyCode });
const codeOf = (key: string) => key.toUpperCase().charCodeAt(0);
const typed = (key: string) => [down(codeOf(key)), up(codeOf(key))];
const with_ = (modifier: number, key: string) => [down(modifier), down(modifier), ...typed(key), up(modifier)];

test("clicks, wheel and drags reach the shown place, also from a smaller picture", async () => {
  const { pointed } = await foreignWindow({ colour: 0, bounds: { x: 0, y: 0, ...SCREEN }, isBare: true });
  const input = remoteInput();
  const { LeftButtonDown, LeftButtonUp, RightButtonDown, RightButtonUp, Move, Wheel } = MOUSE_TYPE;
  const [right, bottom] = [PICTURE.width - 1, PICTURE.height - 1];
  const corners = [
    [0, 0],
    [right, 0],
    [right, bottom],
    [0, bottom],
  ] as const;
  for (const [x, y] of corners) input.play([mouse(RightButtonDown, x, y), mouse(RightButtonUp, x, y)], PICTURE);
  const [farRight, farBottom] = [SCREEN.width - 1, SCREEN.height - 1];
  const hit = [
    [0, 0],
    [farRight, 0],
    [farRight, farBottom],
    [0, farBottom],
  ].flatMap(([x, y]) => [
    { what: "down", button: 3, x, y },
    { what: "up", button: 3, x, y },
  ]);
  const clicks = () => pointed.filter(({ what }) => what !== "move");
  await eventually(() => expect(clicks()).toEqual(hit));

  pointed.length = 0;
  // Two and a half steps down, then one step up.
  input.play([mouse(Wheel, 5, 5, 240), mouse(Wheel, 5, 5, 60), mouse(Wheel, 5, 5, -120)], SCREEN);
  await eventually(() => expect(clicks().map(({ button }) => button)).toEqual([5, 5, 5, 5, 4, 4]));

  pointed.length = 0;
  input.play([mouse(LeftButtonDown, 10, 10), mouse(Move, 60, 40), mouse(LeftButtonUp, 110, 70)], SCREEN);
  await eventually(() =>
    expect(pointed).toEqual([
      { what: "down", button: 1, x: 10, y: 10 },
      { what: "move", button: 0, x: 60, y: 40 },
      { what: "move", button: 0, x: 110, y: 70 },
      { what: "up", button: 1, x: 110, y: 70 },
    ]),
  );
});

const text = (page: Page) => page.locator("input:focus").inputValue();

const setLayout = (...options: string[]) => void execFileSync("setxkbmap", options);

test.each([
  { name: "an American", layout: "us" },
  { name: "a German", layout: "de" },
  { name: "the second of two", layout: "us,de", isSecond: true },
])("letters, digits and signs arrive as typed with $name layout", async ({ layout, isSecond }) => {
  const { page } = await withoutServer();
  onTestFinished(() => setLayout("us", "-option", ""));
  setLayout(layout, "-option", "grp:menu_toggle");
  if (isSecond) await press("NextLayout");
  const input = remoteInput();
  const { SHIFT, CTRL } = HOT_KEY_CODE;
  input.play([...with_(SHIFT, "a"), ...typed("b"), ...typed("z"), ...typed("1"), ...with_(SHIFT, "1")], SCREEN);
  await eventually(async () => expect(await text(page)).toBe("Abz1!"));

  const ctrl = (key: string) => with_(CTRL, key);
  input.play([...ctrl("a"), ...ctrl("c"), down(39), up(39), ...ctrl("v")], SCREEN);
  await eventually(async () => expect(await text(page)).toBe("Abz1!Abz1!"));
});

test("keys and buttons are released when the connection ends on either side", async () => {
  const { page } = await withoutServer();
  const { pointed } = await foreignWindow({ colour: 0, bounds: { x: 0, y: 0, width: 50, height: 50 }, isBare: true });
  const input = remoteInput();
  const held = [mouse(MOUSE_TYPE.LeftButtonDown, 9, 9), down(HOT_KEY_CODE.SHIFT), down(codeOf("a"))];
  input.play(held, SCREEN);
  await eventually(async () => expect(await text(page)).toBe("A"));
  input.letGo();
  await eventually(() => expect(pointed.at(-1)).toMatchObject({ what: "up" }));
  input.play(typed("b"), SCREEN);
  await eventually(async () => expect(await text(page)).toBe("Ab"));

  input.play(held, SCREEN);
  await eventually(async () => expect(await text(page)).toBe("AbA"));
  await new Promise((over) => setTimeout(over, 1500)); // long enough for the display to repeat a held key
  expect(await text(page)).toBe("AbA");
  input.end();
  await eventually(() => expect(pointed.filter(({ what }) => what === "up")).toHaveLength(2));
  const next = remoteInput();
  next.play(typed("c"), SCREEN);
  await eventually(async () => expect(await text(page)).toBe("AbAc"));
});

test("with several monitors, clicks arrive on the shared one", async () => {
  const display = await startVirtualDisplay("2000x600");
  onTestFinished(display.stop);
  vi.stubEnv("DISPLAY", display.name);
  onTestFinished(() => void vi.unstubAllEnvs());
  const monitors = await connectMonitors();
  onTestFinished(monitors.close);
  await monitors.plugIn("left", { x: 0, y: 0, width: 1200, height: 600 });
  const second = { x: 1200, y: 0, width: 800, height: 600 };
  await monitors.plugIn("right", second, true);
  const { pointed } = await foreignWindow({ colour: 0, bounds: second, isBare: true });
  remoteInput().play([mouse(MOUSE_TYPE.LeftButtonDown, 399, 299)], { width: 400, height: 300 });
  await eventually(() => expect(pointed[0]).toMatchObject({ what: "down", x: 1999, y: 599 }));
});

test("on Wayland the desktop asks before remote control, and a refusal is reported to the other side", async () => {
  const bus = await startBus();
  onTestFinished(bus.stop);
  onTestFinished(() => void vi.unstubAllEnvs());
  for (const [name, value] of Object.entries({ ...bus.env, XDG_SESSION_TYPE: "wayland" })) vi.stubEnv(name, value);
  const heard: InputConsent[] = [];
  const { LeftButtonDown, LeftButtonUp, Wheel } = MOUSE_TYPE;
  const click = [mouse(LeftButtonDown, 959, 599), mouse(LeftButtonUp, 0, 0)];

  const inVain = startRemoteInput((consent) => heard.push(consent));
  onTestFinished(inVain.end);
  inVain.play(click, PICTURE); // this desktop has no portal
  await eventually(() => expect(heard).toEqual(["asked", "refused"]));

  const played: string[] = [];
  let asked = 0;
  let agree: (() => void) | undefined;
  const answer =
    (results: Record<string, Variant> = {}) =>
    (): ["o", string] => {
      const request = `/org/freedesktop/portal/desktop/request/${++asked}`;
      const tell = () => bus.signal(request, "org.freedesktop.portal.Request.Response", "ua{sv}", 0, results);
      if (results.streams) agree = tell;
      else tell();
      return ["o", request];
    };
  const note =
    (name: string) =>
    (_session: string, _options: object, ...values: number[]): [""] => {
      played.push([name, ...values].join(" "));
      return [""];
    };
  const remote = "org.freedesktop.portal.RemoteDesktop";
  const stream = [7, { size: new Variant("(ii)", [SCREEN.width, SCREEN.height]) }];
  await bus.serve("org.freedesktop.portal.Desktop", {
    [`${remote}.CreateSession`]: answer({ session_handle: new Variant("s", "/session") }),
    [`${remote}.SelectDevices`]: answer(),
    "org.freedesktop.portal.ScreenCast.SelectSources": answer(),
    [`${remote}.Start`]: answer({ devices: new Variant("u", 3), streams: new Variant("a(ua{sv})", [stream]) }),
    [`${remote}.NotifyPointerMotionAbsolute`]: note("move"),
    [`${remote}.NotifyPointerButton`]: note("button"),
    [`${remote}.NotifyPointerAxisDiscrete`]: note("wheel"),
    [`${remote}.NotifyKeyboardKeycode`]: note("key"),
  });
  const input = remoteInput();
  input.play(click, PICTURE);
  await eventually(() => expect(agree).toBeDefined());
  agree!();
  await eventually(() => {
    input.play([mouse(Wheel, 0, 0, 120)], PICTURE);
    expect(played).toContain("wheel 0 1");
  });
  expect(played.filter((one) => one.startsWith("button"))).toEqual([]); // it was aimed at what is gone by now

  played.length = 0;
  input.play([...click, ...typed("a")], PICTURE);
  const moves = ["move 7 1919 1079", "button 272 1", "move 7 0 0", "button 272 0"];
  await eventually(() =>
    expect(played.filter((one) => !one.startsWith("wheel")).slice(-6)).toEqual([...moves, "key 30 1", "key 30 0"]),
  );
});
