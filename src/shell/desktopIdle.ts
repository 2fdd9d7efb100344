import { openBus } from "./desktopBus.ts";
import { isWayland } from "./desktopScreen.ts";

const WINDOW_MANAGER = {
  destination: "org.gnome.Mutter.IdleMonitor",
  path: "/org/gnome/Mutter/IdleMonitor/Core",
  interface: "org.gnome.Mutter.IdleMonitor",
  member: "GetIdletime",
};

/**
 * The time in whole seconds since anybody has used keyboard or pointer. On Wayland, X does not see input for other
 * programs, so the window manager is asked. If it does not answer, the person counts as active.
 */
export async function idleSeconds(seenByX: () => Promise<number>): Promise<number> {
  const ms = isWayland() ? await askWindowManager() : await seenByX();
  return Math.floor(ms / 1000);
}

async function askWindowManager(): Promise<number> {
  const bus = await openBus("session");
  const [ms] = (await bus?.call(WINDOW_MANAGER).catch(() => [])) ?? [];
  return Number(ms ?? 0); // the answer is a BigInt
}
