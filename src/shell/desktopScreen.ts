import { mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { inTime } from "../common/inTime.ts";
import { type DesktopBus, openBus } from "./desktopBus.ts";

const ANSWERS_WITHIN_MS = 5000;

/** Takes a picture of all displays and answers with its file. `folder` is ours, and in memory. */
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

/** There the display shows our own windows alone: what X gives of the others is black. */
export const isWayland = (): boolean => /wayland/i.test(process.env.XDG_SESSION_TYPE ?? "");

/** What can be seen on all displays, as the desktop itself has taken it. Nothing where it gives that to no program. */
export async function askDesktopForScreen(): Promise<Buffer | undefined> {
  const bus = await openBus("session");
  const { XDG_RUNTIME_DIR } = process.env;
  if (!bus || !XDG_RUNTIME_DIR) return undefined;
  const folder = join(XDG_RUNTIME_DIR, "kelvo-screen");
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    for (const service of SERVICES) {
      const picture = await take(service, bus, folder).catch(() => undefined);
      if (picture) return picture;
    }
    return undefined;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function take(service: Service, bus: DesktopBus, folder: string): Promise<Buffer | undefined> {
  const [file] = (await inTime(service(bus, folder), ANSWERS_WITHIN_MS)) ?? [];
  if (typeof file !== "string") return undefined;
  try {
    return await readFile(file);
  } finally {
    await rm(file, { force: true }); // it shows all that was on somebody's screen
  }
}
