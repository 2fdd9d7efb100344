import type { XTest } from "x11";
import type { Bounds, Point } from "../bridge/geometry.ts";
import { openBus } from "./desktopBus.ts";
import { askPortal, PORTAL } from "./desktopPortal.ts";
import { monitorsOf } from "./monitors.ts";
import { ask, type connectToDisplay } from "./xConnection.ts";

type Display = Awaited<ReturnType<typeof connectToDisplay>>;

/** A pointer and a keyboard that a program moves. Buttons and keys have the numbers of X. */
export interface InputDevice {
  /** The part of the desktop that the remote person sees. */
  area(): Promise<Bounds>;
  move(to: Point): void;
  press(button: number, isDown: boolean): void;
  type(place: number, isDown: boolean): void;
}

/** On Wayland these reach only programs that use X. */
export async function deviceOfX(display: Display): Promise<InputDevice> {
  const device = await ask<XTest>((reply) => display.client.require("xtest", reply));
  const play = (type: number, detail: number, { x, y }: Point = { x: 0, y: 0 }) =>
    device.FakeInput(type, detail, 0, 0, x, y);
  return {
    async area() {
      const [{ bounds } = { bounds: { x: 0, y: 0, width: 1, height: 1 } }] = await monitorsOf(display);
      return bounds;
    },
    move: (to) => play(device.MotionNotify, 0, to),
    press: (button, isDown) => play(isDown ? device.ButtonPress : device.ButtonRelease, button),
    type: (place, isDown) => play(isDown ? device.KeyPress : device.KeyRelease, place),
  };
}

const [KEYBOARD, POINTER] = [1, 2];
const MONITOR = 1;
const UPRIGHT = 0;
/** Buttons of X that are steps of the wheel. */
const WHEEL: Record<number, number> = { 4: -1, 5: 1 };
/** The kernel's numbers of the buttons. */
const BUTTONS: Record<number, number> = { 1: 0x110, 2: 0x112, 3: 0x111 };
/** X counts keys from here on. */
const FIRST_KEY = 8;

type Stream = [node: number, { size?: { value: [width: number, height: number] } }];

/**
 * Asks the person for a device that reaches all programs. The result is undefined when they refuse, or where the desktop
 * has none to give. `lost` is called when they end it later. It also ends with this process.
 */
export async function deviceOfPortal(lost: () => void): Promise<InputDevice | undefined> {
  const bus = await openBus("session");
  if (!bus) return undefined;
  const { Variant } = await import("dbus-native");
  const remote = { interface: "org.freedesktop.portal.RemoteDesktop" };
  const token = new Variant("s", "kelvo");
  const created = await askPortal(bus, {
    ...remote,
    member: "CreateSession",
    signature: "a{sv}",
    body: [{ session_handle_token: token }],
  });
  const session = created?.session_handle?.value;
  if (!session) return undefined;
  const types = (wanted: number) => ({ types: new Variant("u", wanted) });
  const devices = {
    ...remote,
    member: "SelectDevices",
    signature: "oa{sv}",
    body: [session, types(KEYBOARD | POINTER)],
  };
  // Places of the pointer refer to the picture of a monitor, so one is asked for too.
  const monitor = { ...devices, interface: "org.freedesktop.portal.ScreenCast", member: "SelectSources" };
  const start = { ...remote, member: "Start", signature: "osa{sv}", body: [session, "", {}] };
  if (!(await askPortal(bus, devices))) return undefined;
  if (!(await askPortal(bus, { ...monitor, body: [session, types(MONITOR)] }))) return undefined;
  const started = await askPortal(bus, start);
  const [stream] = (started?.streams?.value ?? []) as Stream[];
  if (!stream || started?.devices?.value !== (KEYBOARD | POINTER)) return undefined;
  const [node, { size }] = stream;
  const [width, height] = size?.value ?? [1, 1];

  const play = (member: string, signature: string, ...values: number[]) =>
    void bus
      .call({ ...PORTAL, ...remote, member, signature: `oa{sv}${signature}`, body: [session, {}, ...values] })
      .catch(lost);
  return {
    area: async () => ({ x: 0, y: 0, width, height }),
    move: ({ x, y }) => play("NotifyPointerMotionAbsolute", "udd", node, x, y),
    press(button, isDown) {
      const steps = WHEEL[button];
      if (steps === undefined) play("NotifyPointerButton", "iu", BUTTONS[button] ?? 0, Number(isDown));
      else if (isDown) play("NotifyPointerAxisDiscrete", "ui", UPRIGHT, steps);
    },
    type: (place, isDown) => play("NotifyKeyboardKeycode", "iu", place - FIRST_KEY, Number(isDown)),
  };
}
