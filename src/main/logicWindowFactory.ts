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
import type { GoingOn } from "./goingOn.ts";
import { tellWhetherLarge } from "./largeWindow.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/**
 * How long to wait for the main window's current state. A busy one answers later; then the new window begins with the
 * state that was known last.
 */
const STATE_WITHIN_MS = 1000;
/**
 * How long a prepared window may take to answer. Waiting is worth it: where pages are slow, making a new window takes
 * even longer.
 */
const RESPONDS_WITHIN_MS = 1500;
const CREATED_WITHIN_MS = 1500;
/** How long to wait for the first paint before a window is shown. */
const PAINTED_WITHIN_MS = 80;
/**
 * The same for windows that open by themselves, such as those that ring: nobody waits for them, and an empty one would
 * be a riddle. On a busy machine their page may find that the call is answered already, and close again.
 */
const UNASKED_PAINTED_WITHIN_MS = 30_000;
/**
 * The browser creates windows on the thread that also shows them, so the next one is prepared a moment after this one
 * is visible.
 */
const REFILLED_AFTER_MS = 100;
const WAITING_WINDOWS = 1;
/** The size of a prepared window. It is close to that of most windows, so that little has to be laid out again. */
const WAITING_SIZE = { width: 560, height: 480 };

/** A "hidden" window is shown by its page, a "late" one when somebody else has agreed. */
export type Showing = "active" | "inactive" | "late" | "hidden";

interface PooledWindow {
  window: ShellWindow;
  /**
   * Resolves when the page can be told what to show, or when it should be ready by now. False: the window has closed.
   */
  created: Promise<boolean>;
  shows?: PageComponent;
  /** Resolves when the page has drawn its component, which hears messages from then on. */
  painted: PromiseWithResolvers<void>;
}

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  displays: MultiDisplayTool;
  log(text: string): void;
  keepsReserve: boolean;
  goingOn: GoingOn;
}

export type LogicWindowFactory = ReturnType<typeof createLogicWindowFactory>;

/** Prepares windows with a loaded page, so that they open at once. Each is used once. */
export function createLogicWindowFactory({ shell, table, displays, log, keepsReserve, goingOn }: Surroundings) {
  const pooled = new Map<WindowId, PooledWindow>();
  const waiting: PooledWindow[] = [];
  let lastHandOver = 0;

  table.listen({ componentPainted: ({ window }) => pooled.get(window.id)?.painted.resolve() });

  /** Asks the main window for the state with which the next page begins. Answers whether it came in time. */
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
    const created = Promise.withResolvers<boolean>();
    const entry: PooledWindow = { window, created: created.promise, painted: Promise.withResolvers() };
    const name = `window-created-${window.id}` as const;
    let hasLoaded = false;
    pooled.set(window.id, entry);
    // The time for loading begins when the window exists: windows are made one after the other, and this one may still
    // have to wait.
    window.whenMade().then(() => setTimeout(created.resolve, CREATED_WITHIN_MS, true));
    table.listen({
      [name]: () => {
        hasLoaded = true;
        created.resolve(true);
        tellComponent(entry); // sent again after a reload
      },
    });

    tellWhetherLarge(window);
    window.once("closed", () => {
      created.resolve(false);
      table.forget(name);
      pooled.delete(window.id);
      remove(waiting, entry);
    });
    window.once("page-gone", ({ reason }) => {
      log(`[logicWindow] the page of window ${window.id} is gone: ${reason}`);
      // A page that died while it was loading would probably die again, so it gets no successor.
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

  /**
   * Places the window and sets its properties. No window opens below a panel of the desktop or beyond an edge of the
   * display.
   */
  function applyOption(option: WindowOption, window: ShellWindow): void {
    const { title, width, height, x, y, minWidth, minHeight } = option;
    if (title) window.send("updateWinTitle", title);
    if (option.resizable) window.setResizable(true);
    if (option.alwaysOnTop) window.setAlwaysOnTop(true);
    if (option.isEverywhere) window.setVisibleOnAllWorkspaces();
    window.setSkipTaskbar(option.skipTaskbar === true);
    if (option.aboveMain && sharedObject.mainWindow) window.standAbove(sharedObject.mainWindow);

    const size = typeof width === "number" && typeof height === "number" ? { width, height } : undefined;
    const place = typeof x === "number" && typeof y === "number" ? { x, y } : undefined;
    if (minWidth && minHeight) {
      const { workArea } = shell.getDisplayMatching({ ...window.getBounds(), ...place, ...size });
      window.setMinimumSize(Math.min(minWidth, workArea.width), Math.min(minHeight, workArea.height));
    }
    if (size && place) {
      displays.setBoundsOnMultDisplays(window, { ...place, ...size }, { insideScreen: true });
    } else {
      if (size) displays.setSizeOnMultDisplays(window, size.width, size.height);
      if (place) displays.setPositionOnMultDisplays(window, place.x, place.y, { insideScreen: true });
      else window.center();
    }
  }

  /** Resolves when the page has been told what to show. The window becomes visible once that is painted. */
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
    // The state is older than the pushes that follow, so the page has to load its conversations again.
    if (!hasNewState) window.send(PUSH_CHANNEL, { eventName: "conversation/reload", eventData: {} });
    const paintedWithin = showing === "inactive" ? UNASKED_PAINTED_WITHIN_MS : PAINTED_WITHIN_MS;
    Promise.race([entry.painted.promise, sleep(paintedWithin)]).then(async () => {
      log(`[logicWindow] url show ${shows.component}`);
      if (window.isDestroyed()) return tellMissed(window);
      if (showing === "active") await goingOn.show(window);
      if (showing === "inactive") window.showInactive();
      if (showing === "late") await goingOn.showLate(window);
      tellMissed(window);
    });
    Promise.race([entry.painted.promise, sleep(CREATED_WITHIN_MS)])
      .then(() => sleep(REFILLED_AFTER_MS))
      .then(prepareWindow);
    return window;
  }

  /**
   * Acts once the page's component is there. Its code is loaded after the window has opened, and earlier messages would
   * be lost. Answers false when the window has closed before that.
   */
  async function onceDrawn(window: ShellWindow, act: () => void): Promise<boolean> {
    const closed = Promise.withResolvers<void>();
    window.once("closed", closed.resolve);
    await Promise.race([pooled.get(window.id)?.painted.promise, closed.promise]);
    window.off("closed", closed.resolve);
    if (window.isDestroyed()) return false;
    act();
    return true;
  }

  return {
    createWindow,
    onceDrawn,
    prepareWindow,
    applyOption,
    isWaiting: (window: ShellWindow) => waiting.some((entry) => entry.window === window),
  };
}

/** Removes the item and answers whether it was in the list. */
function remove<Item>(items: Item[], item: Item): boolean {
  const at = items.indexOf(item);
  if (at >= 0) items.splice(at, 1);
  return at >= 0;
}
