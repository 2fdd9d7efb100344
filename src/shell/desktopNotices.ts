import { type DesktopBus, openBus } from "./desktopBus.ts";

export interface DesktopNotice {
  title: string;
  text: string;
}

/** What the desktop shows about the program that sends a notice. */
export interface NoticeSender {
  name: string;
  /** The path of the icon. */
  icon: string;
  /** The label of the button that some desktops show instead of reacting to a click on the notice. */
  open: string;
}

const NOTICES = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
};
const STAYS_AS_THE_DESKTOP_LIKES = -1;
/** The longest text of a notice. Some desktops show a text in full, however large the notice becomes. */
const MOST_SIGNS = 200;
/** The name that desktops give to a click on the notice itself. */
const CLICK = "default";

/** Withdraws what each sender of notices still shows. */
const withdrawals = new Set<() => Promise<unknown>>();

/** For the end of the client: after it, nothing would answer a click on its notices. */
export const withdrawEveryNotice = (): Promise<unknown> => Promise.all([...withdrawals].map((withdraw) => withdraw()));

/** Shows a notice and answers whether the desktop has accepted it. */
export async function showNotice(sender: NoticeSender, notice: DesktopNotice): Promise<boolean> {
  const bus = await openBus("session");
  const shown = bus && put(bus, sender, notice, { replaces: 0, isClickable: false });
  return (await shown?.then(() => true).catch(() => false)) ?? false;
}

export interface Notices<Key> {
  /** Shows a notice in place of the last one with the same key. */
  show(key: Key, notice: DesktopNotice): void;
  withdraw(key: Key): void;
  withdrawAll(): void;
}

interface Place {
  /** The desktop's number for the visible notice, or 0 if there is none. */
  id: number;
  /** What to show once the desktop has accepted the last notice. On a slow desktop only the newest one is shown. */
  next?: DesktopNotice | "none";
  isBusy: boolean;
  /** Ends when the desktop has taken the last request. */
  work?: Promise<void>;
}

/** Manages notices that can be clicked. Each key has at most one visible notice. */
export function createNotices<Key>(sender: NoticeSender, clicked: (key: Key) => void): Notices<Key> {
  const places = new Map<Key, Place>();
  const listening = new WeakMap<DesktopBus, Promise<unknown>>();

  /**
   * After a restart the desktop's service counts from the beginning, so the old numbers may belong to other notices.
   */
  function forgetNumbers(): void {
    for (const [key, place] of places) {
      place.id = 0;
      if (!place.isBusy) places.delete(key);
    }
  }

  /** Forgets a notice that was closed or clicked, because some desktops report this several times. */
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

  function change(key: Key, next: DesktopNotice | "none"): Promise<void> {
    const place = places.get(key) ?? { id: 0, isBusy: false };
    places.set(key, place);
    place.next = next;
    if (!place.isBusy) place.work = work(key, place);
    return place.work ?? Promise.resolve();
  }

  async function work(key: Key, place: Place): Promise<void> {
    place.isBusy = true;
    while (place.next) {
      const notice = place.next;
      place.next = undefined;
      place.id = await replace(place, notice).catch(() => 0);
    }
    place.isBusy = false;
    if (place.id === 0) places.delete(key);
  }

  const withdraw = async (key: Key) => places.has(key) && change(key, "none");
  const withdrawAll = () => Promise.all([...places.keys()].map(withdraw));
  withdrawals.add(withdrawAll);
  return { show: change, withdraw, withdrawAll };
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
  // Without support for actions a desktop might show a button or even a dialog that has to be answered.
  const actions = isClickable && knows.includes("actions") ? [CLICK, sender.open] : [];
  const body = [sender.name, replaces, sender.icon, readable(title), shown, actions, {}, STAYS_AS_THE_DESKTOP_LIKES];
  const [id] = await bus.call({ ...NOTICES, member: "Notify", signature: "susssasa{sv}i", body });
  return id as number;
}

/** Removes characters that D-Bus does not allow. It would close the connection, and the text may come from anybody. */
function readable(text: string): string {
  const signs = [...text.toWellFormed().replace(/[^\P{Cc}\n]/gu, " ")];
  return signs.length > MOST_SIGNS ? `${signs.slice(0, MOST_SIGNS).join("")}…` : signs.join("");
}
