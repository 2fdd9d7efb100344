import { openBus } from "./desktopBus.ts";

export interface DesktopNotice {
  title: string;
  text: string;
}

const NOTICES = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
};
const STAYS_AS_THE_DESKTOP_LIKES = -1;

/** Tells whether the desktop has shown it. */
export async function showNotice(sender: string, { title, text }: DesktopNotice): Promise<boolean> {
  const bus = await openBus("session");
  // The text may hold what others wrote, and desktops read markup in it.
  const plain = text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  const body = [sender, 0, "", title, plain, [], {}, STAYS_AS_THE_DESKTOP_LIKES];
  const shown = bus?.call({ ...NOTICES, member: "Notify", signature: "susssasa{sv}i", body });
  return (await shown?.then(() => true).catch(() => false)) ?? false;
}
