import { type DesktopBus, openBus } from "./desktopBus.ts";

const ENTRY = "com.canonical.Unity.LauncherEntry";
/** The interface by which launchers receive counts. Launchers of other desktops use it too. */
const LAUNCHER = "com.canonical.Unity";

/** Shows a number at the client's icon in the desktop's launcher, if that supports it. */
export function createLauncherCount(desktopEntry: string): (count: number) => void {
  let shown = 0;
  let bus: Promise<DesktopBus | undefined> | undefined;

  async function tell(): Promise<void> {
    const [found, { Variant }] = await Promise.all([bus, import("dbus-native")]);
    const looks = { count: new Variant("x", BigInt(shown)), "count-visible": new Variant("b", shown > 0) };
    found?.signal("/com/canonical/unity/launcherentry/1", ENTRY, "Update", "sa{sv}", [
      `application://${desktopEntry}`,
      looks,
    ]);
  }

  async function connect(): Promise<DesktopBus | undefined> {
    const found = await openBus("session");
    // A launcher that has been restarted needs to be told the count again.
    await found?.listen({ sender: "org.freedesktop.DBus", member: "NameOwnerChanged", arg0: LAUNCHER }, tell);
    return found;
  }

  return (count) => {
    if (count === shown) return;
    shown = count;
    bus ??= connect();
    tell();
  };
}
