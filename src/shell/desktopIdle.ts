import { openBus } from "./desktopBus.ts";
import { isWayland } from "./desktopScreen.ts";

const WINDOW_MANAGER = {
  destination: "org.gnome.Mutter.IdleMonitor",
  path: "/org/gnome/Mutter/IdleMonitor/Core",
  interface: "org.gnome.Mutter.IdleMonitor",
  member: "GetIdletime",
};

/**
 * For how many whole seconds nobody has touched the machine. On Wayland X does not see what somebody does in the windows
 * of other programs: there the window manager is asked, and where it does not tell, people pass for being there.
 */
export async function idleSeconds(seenByX: () => Promise<number>): Promise<number> {
  const ms = isWayland() ? await askWindowManager() : await seenByX();
  return Math.floor(ms / 1000);
}

async function askWindowManager(): Promise<number> {
  const bus = await openBus("session");
  const [ms] = (await bus?.call(WINDOW_MANAGER).catch(() => [])) ?? [];
  return Number(ms ?? 0); // it comes as a BigInt
}
