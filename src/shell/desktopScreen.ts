import { mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { inTime } from "../common/inTime.ts";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import { askPortal } from "./desktopPortal.ts";

const ANSWERS_WITHIN_MS = 5000;
/** The first time the desktop asks the person. */
const PERSON_ANSWERS_WITHIN_MS = 60_000;

/**
 * Has the desktop take a picture of all displays and returns the path of the file. `folder` is private and kept in
 * memory.
 */
type Service = (bus: DesktopBus, folder: string) => Promise<unknown[]>;

const ofWindowManager =
  (vendor: string): Service =>
  (bus) =>
    bus.call({
      destination: `${vendor}.KWin`,
      path: "/Screenshot",
      interface: `${vendor}.kwin.Screenshot`,
      member: "screenshotFullscreen",
      signature: "b",
      body: [false],
    });

const SERVICES: Service[] = [
  ofWindowManager("org.kde"),
  ofWindowManager("org.ukui"),
  async (bus, folder) => {
    const [isTaken, file] = await bus.call({
      destination: "org.gnome.Shell.Screenshot",
      path: "/org/gnome/Shell/Screenshot",
      interface: "org.gnome.Shell.Screenshot",
      member: "Screenshot",
      signature: "bbs",
      body: [false, false, join(folder, `fullscreen_${Date.now()}.png`)],
    });
    return isTaken ? [file] : [];
  },
];

/** Works on all newer desktops, whose own services refuse other programs. Where those work, nobody is asked. */
async function askPortalForScreen(bus: DesktopBus): Promise<unknown[]> {
  const { Variant } = await import("dbus-native");
  const wanted = { interface: "org.freedesktop.portal.Screenshot", member: "Screenshot", signature: "sa{sv}" };
  const body = ["", { interactive: new Variant("b", false) }];
  const answer = await askPortal(bus, { ...wanted, body }, AbortSignal.timeout(PERSON_ANSWERS_WITHIN_MS));
  return answer?.uri ? [fileURLToPath(String(answer.uri.value))] : [];
}

/** Whether the desktop runs on Wayland. There, X only shows our own windows, and all others are black. */
export const isWayland = (): boolean => /wayland/i.test(process.env.XDG_SESSION_TYPE ?? "");

/** A picture of all displays taken by the desktop itself, or nothing if it does not allow that. */
export async function askDesktopForScreen(): Promise<Buffer | undefined> {
  const bus = await openBus("session");
  const { XDG_RUNTIME_DIR } = process.env;
  if (!bus || !XDG_RUNTIME_DIR) return undefined;
  const folder = join(XDG_RUNTIME_DIR, "kelvo-screen");
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    for (const service of SERVICES) {
      const picture = await take(inTime(service(bus, folder), ANSWERS_WITHIN_MS)).catch(() => undefined);
      if (picture) return picture;
    }
    return await take(askPortalForScreen(bus)).catch(() => undefined);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function take(answer: Promise<unknown[] | undefined>): Promise<Buffer | undefined> {
  const [file] = (await answer) ?? [];
  if (typeof file !== "string") return undefined;
  try {
    return await readFile(file);
  } finally {
    await rm(file, { force: true }); // the picture shows everything on the person's screen, so no copy is left
  }
}
