import type { Variant } from "dbus-next";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import type { Shell } from "./types.ts";

export interface PowerListeners {
  /** Comes once for each change, however many programs of the desktop tell of it. */
  screenLocked(isLocked: boolean): void;
  suspending(): void;
  resumed(): void;
  shuttingDown(): void;
}

const LOGIN = "org.freedesktop.login1";
const LOGIN_MANAGER = { sender: LOGIN, interface: `${LOGIN}.Manager` };

/** Tells what becomes of the machine, as far as the desktop says so. */
export async function followPower(shell: Pick<Shell, "onScreenSaver">, listeners: PowerListeners): Promise<void> {
  const [session, system] = await Promise.all([openBus("session"), openBus("system")]);
  let wasLocked = false;
  const locked = (isLocked: boolean) => {
    if (isLocked !== wasLocked) listeners.screenLocked(isLocked);
    wasLocked = isLocked;
  };
  shell.onScreenSaver(locked);
  await Promise.all([
    // Each desktop has a screen saver of its own; nearly all of them say this in the same way.
    session?.listen({ member: "ActiveChanged" }, ({ interface: from, body: [isActive] }) => {
      if (from.endsWith(".ScreenSaver")) locked(isActive);
    }),
    system && followSession(system, locked),
    system?.listen({ ...LOGIN_MANAGER, member: "PrepareForSleep" }, ({ body: [begins] }) => {
      if (begins) listeners.suspending();
      else listeners.resumed();
    }),
    system?.listen({ ...LOGIN_MANAGER, member: "PrepareForShutdown" }, ({ body: [begins] }) => {
      if (begins) listeners.shuttingDown();
    }),
  ]);
}

/** The login manager is told by those that lock a screen without being a screen saver. */
async function followSession(system: DesktopBus, locked: (isLocked: boolean) => void): Promise<void> {
  const manager = { destination: LOGIN, path: "/org/freedesktop/login1", interface: LOGIN_MANAGER.interface };
  // Several people can be signed in to one machine. "auto" is also for programs that the desktop starts as services.
  const asked = system.call({ ...manager, member: "GetSession", signature: "s", body: ["auto"] });
  const [path] = await asked.catch(() => []);
  if (typeof path !== "string") return;
  const changes = { sender: LOGIN, path, interface: "org.freedesktop.DBus.Properties", member: "PropertiesChanged" };
  await system.listen({ ...changes, arg0: `${LOGIN}.Session` }, ({ body: [, changed] }) => {
    const hint: Variant<boolean> | undefined = changed.LockedHint;
    if (hint) locked(hint.value);
  });
}
