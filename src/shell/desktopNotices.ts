import { type DesktopBus, openBus } from "./desktopBus.ts";

export interface DesktopNotice {
  title: string;
  text: string;
}

/** Whoever the notices come from. */
export interface NoticeSender {
  name: string;
  /** A picture file. */
  icon: string;
  /** Some desktops heed no click on a notice: they have a button for it, which says this. */
  open: string;
}

const NOTICES = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
};
const STAYS_AS_THE_DESKTOP_LIKES = -1;
/** Some desktops show all of a long text, however large that makes the notice. */
const MOST_SIGNS = 200;
/** What a click on the notice itself is called. */
const CLICK = "default";

/** Tells whether the desktop has shown it. */
export async function showNotice(sender: NoticeSender, notice: DesktopNotice): Promise<boolean> {
  const bus = await openBus("session");
  const shown = bus && put(bus, sender, notice, { replaces: 0, isClickable: false });
  return (await shown?.then(() => true).catch(() => false)) ?? false;
}

export interface Notices<Key> {
  /** In place of the one that stands for the same key. */
  show(key: Key, notice: DesktopNotice): void;
  withdraw(key: Key): void;
  withdrawAll(): void;
}

interface Place {
  /** The desktop's number for the notice that stands, 0 when none does. */
  id: number;
  /** Waits until the desktop has taken the one before: a slow one gets the latest only. */
  next?: DesktopNotice | "none";
  isBusy: boolean;
}

/** Notices that lead somewhere when they are clicked. At most one stands for each key. */
export function createNotices<Key>(sender: NoticeSender, clicked: (key: Key) => void): Notices<Key> {
  const places = new Map<Key, Place>();
  const listening = new WeakMap<DesktopBus, Promise<unknown>>();

  /** A service that begins anew gives the same numbers to notices of others. */
  function forgetNumbers(): void {
    for (const [key, place] of places) {
      place.id = 0;
      if (!place.isBusy) places.delete(key);
    }
  }

  /** Once it has gone, or was clicked: for one that has replaced others, some desktops tell that several times. */
  function release(id: unknown): Key | undefined {
    const [key, place] = [...places].find(([, place]) => place.id === id) ?? [];
    if (key === undefined || !place) return undefined;
    place.id = 0;
    if (!place.isBusy) places.delete(key);
    return key;
  }

  function listen(bus: DesktopBus): Promise<unknown> {
    const from = NOTICES.interface;
    return Promise.all([
      bus.listen({ sender: "org.freedesktop.DBus", member: "NameOwnerChanged", arg0: from }, forgetNumbers),
      bus.listen({ interface: from, member: "ActionInvoked" }, ({ body: [id, action] }) => {
        const key = action === CLICK ? release(id) : undefined;
        if (key !== undefined) clicked(key);
      }),
      bus.listen({ interface: from, member: "NotificationClosed" }, ({ body: [id] }) => release(id)),
    ]);
  }

  async function replace(place: Place, notice: DesktopNotice | "none"): Promise<number> {
    const bus = await openBus("session");
    if (!bus) return 0;
    if (notice === "none") {
      if (place.id) await bus.call({ ...NOTICES, member: "CloseNotification", signature: "u", body: [place.id] });
      return 0;
    }
    if (!listening.has(bus)) listening.set(bus, listen(bus));
    await listening.get(bus);
    return put(bus, sender, notice, { replaces: place.id, isClickable: true });
  }

  async function change(key: Key, next: DesktopNotice | "none"): Promise<void> {
    const place = places.get(key) ?? { id: 0, isBusy: false };
    places.set(key, place);
    place.next = next;
    if (place.isBusy) return;
    place.isBusy = true;
    while (place.next) {
      const notice = place.next;
      place.next = undefined;
      place.id = await replace(place, notice).catch(() => 0);
    }
    place.isBusy = false;
    if (place.id === 0) places.delete(key);
  }

  function withdraw(key: Key): void {
    if (places.has(key)) change(key, "none");
  }

  return { show: change, withdraw, withdrawAll: () => [...places.keys()].forEach(withdraw) };
}

async function put(
  bus: DesktopBus,
  sender: NoticeSender,
  { title, text }: DesktopNotice,
  { replaces, isClickable }: { replaces: number; isClickable: boolean },
): Promise<number> {
  const [knows] = (await bus.call({ ...NOTICES, member: "GetCapabilities" }).catch(() => [[]])) as [string[]];
  const plain = readable(text);
  const shown = knows.includes("body-markup") ? plain.replaceAll("&", "&amp;").replaceAll("<", "&lt;") : plain;
  // A desktop that knows no clicks may make a button of it, or a dialog that has to be answered.
  const actions = isClickable && knows.includes("actions") ? [CLICK, sender.open] : [];
  const body = [sender.name, replaces, sender.icon, readable(title), shown, actions, {}, STAYS_AS_THE_DESKTOP_LIKES];
  const [id] = await bus.call({ ...NOTICES, member: "Notify", signature: "susssasa{sv}i", body });
  return id as number;
}

/** Others may have written it: the bus throws out whoever sends a text with signs that it does not allow. */
function readable(text: string): string {
  const signs = [...text.toWellFormed().replace(/[^\P{Cc}\n]/gu, " ")];
  return signs.length > MOST_SIGNS ? `${signs.slice(0, MOST_SIGNS).join("")}…` : signs.join("");
}
