import type { Variant } from "dbus-native";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import type { Shell } from "./types.ts";

export interface PowerListeners {
  /** Called once for each change, even if several programs report it. */
  screenLocked(isLocked: boolean): void;
  suspending(): void;
  resumed(): void;
  shuttingDown(): void;
}

const LOGIN = "org.freedesktop.login1";
const LOGIN_MANAGER = { sender: LOGIN, interface: `${LOGIN}.Manager` };

/**
 * Reports when the screen is locked and when the machine sleeps, wakes up or shuts down, as far as the desktop tells.
 */
export async function followPower(shell: Pick<Shell, "onScreenSaver">, listeners: PowerListeners): Promise<void> {
  const [session, system] = await Promise.all([openBus("session"), openBus("system")]);
  let wasLocked = false;
  const locked = (isLocked: boolean) => {
    if (isLocked !== wasLocked) listeners.screenLocked(isLocked);
    wasLocked = isLocked;
  };
  shell.onScreenSaver(locked);
  await Promise.all([
    // Nearly all screen savers send this signal, each under the name of its own desktop.
    session?.listen({ member: "ActiveChanged" }, ({ interface: from, body: [isActive] }) => {
      if (from.endsWith(".ScreenSaver")) locked(isActive === true);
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

/** Some desktops lock the screen without a screen saver. They report it to the login manager. */
async function followSession(system: DesktopBus, locked: (isLocked: boolean) => void): Promise<void> {
  const manager = { destination: LOGIN, path: "/org/freedesktop/login1", interface: LOGIN_MANAGER.interface };
  // Several people may be signed in to the machine. "auto" finds the session of this one, also when the desktop has
  // started the client as a service.
  const asked = system.call({ ...manager, member: "GetSession", signature: "s", body: ["auto"] });
  const [path] = await asked.catch(() => []);
  if (typeof path !== "string") return;
  const changes = { sender: LOGIN, path, interface: "org.freedesktop.DBus.Properties", member: "PropertiesChanged" };
  await system.listen({ ...changes, arg0: `${LOGIN}.Session` }, ({ body: [, changed] }) => {
    const { LockedHint: hint } = changed as Record<string, Variant<boolean>>;
    if (hint) locked(hint.value);
  });
}
