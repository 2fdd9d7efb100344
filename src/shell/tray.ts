import type { Bounds } from "../bridge/geometry.ts";
import { inTime } from "../common/inTime.ts";
import { createQueue } from "../common/queue.ts";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import { offerTrayMenu, type TrayMenu, type TrayMenuItem } from "./trayMenu.ts";
import { faded, type Pixmap, readPixmaps } from "./trayPicture.ts";

/** The client's icon in the desktop's tray. It is registered again whenever a tray appears. */
export interface Tray {
  /** Begins to look for a tray. */
  start(): void;
  /** Whether the icon is visible now. If not, a hidden window could not be opened again. */
  readonly available: boolean;
  onAvailabilityChange(listener: (available: boolean) => void): void;
  /** The listener is called for a click on the icon. Some desktops only open its menu instead. */
  onActivate(listener: () => void): void;
  /**
   * The listener is called when the pointer moves over the icon, with the icon's place. It is missing on systems that
   * do not report this.
   */
  onPointer?(listener: (icon: Bounds) => void): void;
  setTooltip(text: string): void;
  /** The path of an SVG or another picture. */
  setPicture(file: string): void;
  setMenu(items: TrayMenuItem[]): void;
  blink(on: boolean): void;
}

interface Looks {
  /** The id of the program, which must be the same at each start. */
  id: string;
  title: string;
  /** The path of an SVG or another picture. */
  picture: string;
}

const WATCHER = "org.kde.StatusNotifierWatcher";
const WATCHER_ITSELF = { destination: WATCHER, path: "/StatusNotifierWatcher" };
const ITEM = "org.kde.StatusNotifierItem";
const ITEM_PATH = "/StatusNotifierItem";
const MENU_PATH = "/MenuBar";
const BLINKS_EVERY_MS = 500;
const ANSWERS_WITHIN_MS = 5000;

export function createTray({ id, title, picture }: Looks): Tray {
  let bus: DesktopBus | undefined;
  let menu: TrayMenu | undefined;
  let available = false;
  let availabilityListener: ((available: boolean) => void) | undefined;
  let activated: (() => void) | undefined;
  let tooltip = title;
  let items: TrayMenuItem[] = [];
  let normal: Pixmap[] = [];
  let off: Pixmap[] = [];
  let blinking: NodeJS.Timeout | undefined;
  let isOff = false;

  const tell = (signal: string) => bus?.signal(ITEM_PATH, ITEM, signal);

  async function readPicture(): Promise<void> {
    const wanted = picture;
    const pixmaps = await readPixmaps(wanted).catch(() => []);
    if (wanted !== picture) return readPicture(); // another picture was set meanwhile
    normal = pixmaps;
    off = faded(normal);
    tell("NewIcon");
  }

  function setAvailable(now: boolean): void {
    if (now === available) return;
    available = now;
    availabilityListener?.(now);
  }

  async function connect(): Promise<void> {
    const found = await openBus("session");
    if (!found) return;
    bus = found;
    found.ended.then(() => {
      bus = undefined;
      menu = undefined;
      setAvailable(false);
    });
    const inTurn = createQueue(1);
    let isRegistered = false;
    const look = (isOther = false) =>
      inTurn(async () => {
        if (isOther) isRegistered = false;
        const isThere = await hasHost(found);
        // After a failure the next signal of a tray begins anew.
        if (isThere && !isRegistered) isRegistered = await register(found).catch(() => false);
        setAvailable(bus === found && isThere && isRegistered);
      });
    await Promise.all([
      found.listen({ sender: "org.freedesktop.DBus", member: "NameOwnerChanged", arg0: WATCHER }, () => look(true)),
      found.listen({ interface: WATCHER, member: "StatusNotifierHostRegistered" }, () => look()),
      found.listen({ interface: WATCHER, member: "StatusNotifierHostUnregistered" }, () => look()),
    ]);
    await look();
  }

  async function register(found: DesktopBus): Promise<boolean> {
    const name = `${ITEM}-${process.pid}-1`;
    if (!menu) {
      await found.takeName(name);
      await readPicture();
      menu = await offerTrayMenu(found, MENU_PATH);
      menu.set(items);
      offerItem(found);
    }
    const registration = { interface: WATCHER, member: "RegisterStatusNotifierItem", signature: "s", body: [name] };
    return answersWell(found.call({ ...WATCHER_ITSELF, ...registration }));
  }

  function offerItem(found: DesktopBus): void {
    const activate = () => activated?.();
    found.offer(ITEM_PATH, ITEM, {
      properties: {
        Category: ["s", () => "Communications"],
        Id: ["s", () => id],
        Title: ["s", () => title],
        Status: ["s", () => "Active"],
        WindowId: ["i", () => 0],
        IconName: ["s", () => ""],
        IconThemePath: ["s", () => ""],
        IconPixmap: ["a(iiay)", () => (isOff ? off : normal)],
        OverlayIconName: ["s", () => ""],
        OverlayIconPixmap: ["a(iiay)", () => []],
        AttentionIconName: ["s", () => ""],
        AttentionIconPixmap: ["a(iiay)", () => []],
        AttentionMovieName: ["s", () => ""],
        ToolTip: ["(sa(iiay)ss)", () => ["", [], tooltip, ""]],
        ItemIsMenu: ["b", () => false],
        Menu: ["o", () => MENU_PATH],
      },
      methods: {
        Activate: ["ii", "", activate],
        SecondaryActivate: ["ii", "", activate],
        ContextMenu: ["ii", "", () => {}],
        Scroll: ["is", "", () => {}],
      },
    });
  }

  return {
    start: () => void connect().catch(() => {}), // the bus has gone meanwhile
    get available() {
      return available;
    },
    onAvailabilityChange: (listener) => {
      availabilityListener = listener;
    },
    onActivate: (listener) => {
      activated = listener;
    },
    setTooltip(text) {
      tooltip = text;
      tell("NewToolTip");
    },
    setPicture(file) {
      if (file === picture) return;
      picture = file;
      if (menu) readPicture();
    },
    setMenu(wanted) {
      items = wanted;
      menu?.set(items);
    },
    blink(on) {
      if (on === (blinking !== undefined)) return;
      clearInterval(blinking);
      blinking = undefined;
      const turn = (wanted: boolean) => {
        isOff = wanted;
        tell("NewIcon");
      };
      if (on) blinking = setInterval(() => turn(!isOff), BLINKS_EVERY_MS);
      else if (isOff) turn(false);
    },
  };
}

/** Whether any program shows registered icons. */
async function hasHost(bus: DesktopBus): Promise<boolean> {
  const question = { interface: "org.freedesktop.DBus.Properties", member: "Get", signature: "ss" };
  const answer = bus.call({ ...WATCHER_ITSELF, ...question, body: [WATCHER, "IsStatusNotifierHostRegistered"] });
  const [value] = (await inTime(answer, ANSWERS_WITHIN_MS).catch(() => undefined)) ?? [];
  return (value as { value: unknown } | undefined)?.value === true;
}

async function answersWell(answer: Promise<unknown>): Promise<boolean> {
  return (
    (await inTime(
      answer.then(() => true),
      ANSWERS_WITHIN_MS,
    ).catch(() => false)) ?? false
  );
}
