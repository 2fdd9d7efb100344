import { openBus } from "./desktopBus.ts";

export interface PowerListeners {
  screenLocked(): void;
  screenUnlocked(): void;
  suspending(): void;
  resumed(): void;
  shuttingDown(): void;
}

const LOGIN_MANAGER = { sender: "org.freedesktop.login1", interface: "org.freedesktop.login1.Manager" };

/** Tells what becomes of the machine, as far as the desktop says so. */
export async function followPower(listeners: PowerListeners): Promise<void> {
  const [session, system] = await Promise.all([openBus("session"), openBus("system")]);
  await Promise.all([
    // Each desktop has a screen saver of its own; all of them say this in the same way.
    session?.listen({ member: "ActiveChanged" }, ({ interface: from, body: [locked] }) => {
      if (!from.endsWith(".ScreenSaver")) return;
      if (locked) listeners.screenLocked();
      else listeners.screenUnlocked();
    }),
    system?.listen({ ...LOGIN_MANAGER, member: "PrepareForSleep" }, ({ body: [begins] }) => {
      if (begins) listeners.suspending();
      else listeners.resumed();
    }),
    system?.listen({ ...LOGIN_MANAGER, member: "PrepareForShutdown" }, ({ body: [begins] }) => {
      if (begins) listeners.shuttingDown();
    }),
  ]);
}
