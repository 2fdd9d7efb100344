import { setTimeout as sleep } from "node:timers/promises";
import { PUSH_CHANNEL } from "../bridge/broadcast.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { PageComponent } from "../bridge/windowMessages.ts";
import type { WindowOption } from "../bridge/windowOption.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { pageHash } from "../common/windowConfig.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { collectPushes } from "./broadcast.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** Busy main windows answer later than this, and then the state known last has to do. */
const STATE_WITHIN_MS = 1000;
/** Where pages are slow to answer, a window that is made anew is slower still. */
const RESPONDS_WITHIN_MS = 1500;
const CREATED_WITHIN_MS = 1500;
/** A window that takes longer to paint is shown as it is. */
const PAINTED_WITHIN_MS = 80;
/** The browser makes the next waiting window on the thread that brings this one to the screen. */
const REFILLED_AFTER_MS = 100;
const WAITING_WINDOWS = 1;
/** Close to that of most windows: the less is laid out anew when it is opened. */
const WAITING_SIZE = { width: 560, height: 480 };

/** "hidden": until its page shows it. */
export type Showing = "active" | "inactive" | "hidden";

interface PooledWindow {
  window: ShellWindow;
  /** Ends when the page can be told what to show, or at the latest when it should be able to. False: it never will. */
  created: Promise<boolean>;
  shows?: PageComponent;
  /** Its page component is there, and hears what is sent to it. */
  painted: PromiseWithResolvers<void>;
}

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  displays: MultiDisplayTool;
  log(text: string): void;
  keepsReserve: boolean;
}

export type LogicWindowFactory = ReturnType<typeof createLogicWindowFactory>;

/** Keeps windows whose page is loaded before anybody asks for them. Each is used once. */
export function createLogicWindowFactory({ shell, table, displays, log, keepsReserve }: Surroundings) {
  const pooled = new Map<WindowId, PooledWindow>();
  const waiting: PooledWindow[] = [];
  let lastHandOver = 0;

  table.listen({ componentPainted: ({ window }) => pooled.get(window.id)?.painted.resolve() });

  /** Has the main window say what state the next page begins with. Whether it has. */
  async function requestStateSnapshot(main: ShellWindow): Promise<boolean> {
    const reply = `update_vuex_success${++lastHandOver}` as const;
    const answered = new Promise<boolean>((resolve) => {
      table.answer({
        [reply]: (_: unknown, state: string, convCache: string) => {
          sharedObject.CHANNEL_DATA = JSON.stringify({ state, convCache });
          resolve(true);
        },
      });
    });
    main.send("update_vuex", reply);
    const isNew = await Promise.race([answered, sleep(STATE_WITHIN_MS, false)]);
    table.forget(reply);
    if (!isNew) log("[logicWindow] the main window does not answer: the next one begins with the state known last");
    return isNew;
  }

  function makePooledWindow(): PooledWindow {
    const window = shell.openWindow({
      url: sharedObject.winURL + pageHash.pooled,
      title: customizationConfig[i18n.locale].appName,
      size: WAITING_SIZE,
      resizable: false,
    });
    window.setVisibleOnAllWorkspaces();
    const created = Promise.withResolvers<boolean>();
    const entry: PooledWindow = { window, created: created.promise, painted: Promise.withResolvers() };
    const name = `window-created-${window.id}` as const;
    let hasLoaded = false;
    pooled.set(window.id, entry);
    // Until then nothing hangs, and another window would only queue behind this one.
    window.whenMade().then(() => setTimeout(created.resolve, CREATED_WITHIN_MS, true));
    table.listen({
      [name]: () => {
        hasLoaded = true;
        created.resolve(true);
        tellComponent(entry); // once more after a reload
      },
    });

    for (const event of ["maximize", "enter-full-screen"] as const) {
      window.on(event, () => window.send("windowScreenChange", true));
    }
    for (const event of ["unmaximize", "leave-full-screen"] as const) {
      window.on(event, () => window.send("windowScreenChange", false));
    }
    window.once("closed", () => {
      created.resolve(false);
      table.forget(name);
      pooled.delete(window.id);
      remove(waiting, entry);
    });
    window.once("page-gone", ({ reason }) => {
      log(`[logicWindow] the page of window ${window.id} is gone: ${reason}`);
      // One that died while loading would do so again.
      if (remove(waiting, entry) && hasLoaded) prepareWindow();
      window.destroy();
    });
    return entry;
  }

  function tellComponent({ window, shows }: PooledWindow): void {
    // No page of ours reads `aa`. It belongs to the form of this message, which stays as it is.
    if (shows) window.send("customComponent", { ...shows, aa: 1 });
  }

  function prepareWindow(): void {
    if (keepsReserve && waiting.length < WAITING_WINDOWS) waiting.push(makePooledWindow());
  }

  async function takeWindow(): Promise<PooledWindow> {
    for (let entry = waiting.pop(); entry; entry = waiting.pop()) {
      const { window, created } = entry;
      if ((await created) && (await window.isResponding(RESPONDS_WITHIN_MS))) return entry;
      log(`[logicWindow] window ${window.id} hangs before its first use`);
      window.destroy();
    }
    const entry = makePooledWindow();
    if (!(await entry.created)) throw new Error("The window has closed before its page was there");
    return entry;
  }

  /** Places and dresses a window. None begins behind a panel of the desktop or beyond an edge. */
  function applyOption(option: WindowOption, window: ShellWindow): void {
    const { title, width, height, x, y, minWidth, minHeight } = option;
    if (title) window.send("updateWinTitle", title);
    if (option.resizable) window.setResizable(true);
    if (option.alwaysOnTop) window.setAlwaysOnTop(true);
    window.setSkipTaskbar(option.skipTaskbar === true);
    if (option.aboveMain && sharedObject.mainWindow) window.standAbove(sharedObject.mainWindow);
    if (minWidth && minHeight) window.setMinimumSize(minWidth, minHeight);

    const size = typeof width === "number" && typeof height === "number" ? { width, height } : undefined;
    const place = typeof x === "number" && typeof y === "number" ? { x, y } : undefined;
    if (size && place) {
      displays.setBoundsOnMultDisplays(window, { ...place, ...size }, { insideScreen: true });
    } else {
      if (size) displays.setSizeOnMultDisplays(window, size.width, size.height);
      if (place) displays.setPositionOnMultDisplays(window, place.x, place.y, { insideScreen: true });
      else window.center();
    }
  }

  /** Ends when the page has been told what to show. The window shows itself as soon as that is painted. */
  async function createWindow(
    shows: PageComponent,
    option: WindowOption,
    showing: Showing = "active",
  ): Promise<ShellWindow> {
    const main = sharedObject.mainWindow;
    if (!main) throw new Error("There is no main window to take the state from");
    const tellMissed = collectPushes();
    const [entry, hasNewState] = await Promise.all([takeWindow(), requestStateSnapshot(main)]).catch((error) => {
      tellMissed();
      throw error;
    });
    const { window } = entry;
    if (window.isDestroyed()) {
      tellMissed();
      return createWindow(shows, option, showing);
    }
    applyOption(option, window);
    entry.shows = shows;
    tellComponent(entry);
    // Pushes tell only what changes from now on.
    if (!hasNewState) window.send(PUSH_CHANNEL, { eventName: "conversation/reload", eventData: {} });
    Promise.race([entry.painted.promise, sleep(PAINTED_WITHIN_MS)]).then(() => {
      log(`[logicWindow] url show ${shows.component}`);
      if (!window.isDestroyed()) show(window, showing);
      tellMissed(window.isVisible() ? window : undefined);
    });
    Promise.race([entry.painted.promise, sleep(CREATED_WITHIN_MS)])
      .then(() => sleep(REFILLED_AFTER_MS))
      .then(prepareWindow);
    return window;
  }

  /** A page's code is loaded after its window has opened: a message sent before would find nobody. */
  async function onceDrawn(window: ShellWindow, act: () => void): Promise<void> {
    await pooled.get(window.id)?.painted.promise;
    if (!window.isDestroyed()) act();
  }

  return {
    createWindow,
    onceDrawn,
    prepareWindow,
    applyOption,
    isWaiting: (window: ShellWindow) => waiting.some((entry) => entry.window === window),
  };
}

function show(window: ShellWindow, showing: Showing): void {
  if (showing === "active") window.show();
  if (showing === "inactive") window.showInactive();
}

/** Whether it was there. */
function remove<Item>(items: Item[], item: Item): boolean {
  const at = items.indexOf(item);
  if (at >= 0) items.splice(at, 1);
  return at >= 0;
}
