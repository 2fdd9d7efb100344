import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { ScreenshotMessages } from "../bridge/screenshots.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { union } from "../common/union.ts";
import { pageHash } from "../common/windowConfig.ts";
import { SCREEN_PATH } from "../common/wire.ts";
import { freePlace } from "../fileSystem/places.ts";
import { writeWhole } from "../fileSystem/wholeFile.ts";
import { askDesktopForScreen, isWayland } from "../shell/desktopScreen.ts";
import type { FileQuestion, Shell, ShellWindow } from "../shell/types.ts";
import type { GoingOn } from "./goingOn.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/**
 * The next window is made with a delay, because the browser makes it on the thread that also shows the finished
 * picture.
 */
const PREPARED_AFTER_MS = 1000;
const WAITING_SIZE = { width: 200, height: 100 };
/**
 * A page that hangs for this long is closed: its window covers the whole display, and nobody could do anything else.
 */
const HANGS_AFTER_MS = 5000;
const LOOKS_EVERY_MS = 1000;
/** A page that has not shown the screen by then never will. Nobody could see that a screenshot is still running. */
const SHOWN_WITHIN_MS = 15_000;

/** Of a file's name. What follows the point of a date or version is none. */
const ENDING = /\.[a-z]\w*$/i;

/** How long hidden windows may take to disappear: some desktops fade them out. */
const HIDDEN_AFTER_MS = 1100;

interface Screenshot {
  asker: ShellWindow;
  hadFocus: boolean;
  hidesAsker: boolean;
  /** The window that covers the display at the pointer with its picture. It may be the one that asked. */
  window: ShellWindow;
  /** A part is chosen, and keys belong to the chat or to the dialog for saving until the window has them again. */
  hasGivenKeys: boolean;
  /** Stops listening for Escape in all programs. */
  leaveEscape?: () => void;
  /** Windows that stay on top otherwise. Some desktops keep them even above one that fills the screen. */
  lowered: ShellWindow[];
}

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  /** The folder for pictures that are sent in messages. */
  folder: string;
  log(text: string): void;
  keepsReserve: boolean;
  goingOn: Pick<GoingOn, "noteRequest" | "hasGoneOn">;
  /** Calls `act` when Escape is pressed in any program, until the returned function is called. */
  takeEscape(act: () => void): () => void;
}

/** Takes screenshots. Only one runs at a time, and its asker always gets exactly one result. */
export function serveScreenshots({ shell, table, folder, log, keepsReserve, goingOn, takeEscape }: Surroundings) {
  let waiting: ShellWindow | undefined;
  let running: Screenshot | undefined;

  function openWindow(): ShellWindow {
    const window = shell.openWindow({
      url: `/capture.html?lang=${i18n.locale}${pageHash.capture}`,
      title: i18n.t("截图"),
      size: WAITING_SIZE,
    });
    window.setSkipTaskbar(true);
    window.setAlwaysOnTop(true);
    window.setFullScreen(true);
    window.setVisibleOnAllWorkspaces();
    window.on("page-gone", () => window.destroy());
    window.on("close", () => {
      if (running?.window === window) end(running, "");
    });
    window.on("closed", () => {
      if (waiting === window) waiting = undefined;
      sharedObject.captureWinIds = sharedObject.captureWinIds.filter((id) => id !== window.id);
      if (running?.window === window) end(running, "", i18n.t("截图失败，请重试"));
    });
    sharedObject.captureWinIds = [...sharedObject.captureWinIds, window.id];
    return window;
  }

  function prepareSoon(): void {
    const prepare = () => {
      if (!running) waiting ??= openWindow();
    };
    if (keepsReserve) setTimeout(prepare, PREPARED_AFTER_MS).unref();
  }

  async function start(asker: ShellWindow, manner: ScreenshotMessages["SCREENSHOT::START"][0]): Promise<void> {
    if (running) {
      if (running.window.isVisible()) running.window.focus();
      if (running.asker !== asker) asker.send("screenShot", "", false);
      return;
    }
    const hidesAsker = manner === "withoutWindow";
    const window = manner === "insideWindow" ? asker : (waiting ?? openWindow());
    if (window === waiting) waiting = undefined;
    const hadFocus = hidesAsker || asker.isFocused();
    const screenshot: Screenshot = { asker, hadFocus, hidesAsker, window, hasGivenKeys: false, lowered: [] };
    goingOn.noteRequest();
    running = screenshot;
    if (window !== asker) {
      listenForEscape(screenshot);
      window.on("blur", () => listenForEscape(screenshot));
      window.on("focus", () => {
        screenshot.hasGivenKeys = false;
        leaveEscape(screenshot);
      });
    }
    sharedObject.captureFromWinId = asker.id;
    try {
      if (hidesAsker) {
        asker.hide();
        await sleep(HIDDEN_AFTER_MS);
      }
      const { id, bounds } = shell.getDisplayNearestPoint(await shell.getCursorScreenPoint());
      const picture = isWayland() ? await askDesktopForScreen() : undefined;
      if (running !== screenshot) return;
      if (isWayland() && !picture)
        return end(screenshot, "", i18n.t("当前桌面不允许截图。可按 PrtSc 键截图，再粘贴到输入框"));
      if (window !== asker) window.setBounds(bounds);
      await window.holdScreen(picture ?? id);
      if (running !== screenshot) return;
      screenshot.lowered = shell.windows().filter((one) => one !== window && one.isVisible() && one.isAlwaysOnTop());
      for (const other of screenshot.lowered) other.setAlwaysOnTop(false);
      const { x, y, ...size } = union(shell.getAllDisplays().map((display) => display.bounds));
      const desktop = picture && { x: x - bounds.x, y: y - bounds.y, ...size };
      window.send("SCREENSHOT::OPEN_Linux", bounds.width, bounds.height, SCREEN_PATH, desktop);
      const shownBy = performance.now() + SHOWN_WITHIN_MS;
      while (running === screenshot) {
        if (!(await window.isResponding(HANGS_AFTER_MS))) throw new Error("its page hangs");
        const isHidden = !window.isVisible() && !screenshot.hasGivenKeys;
        if (isHidden && performance.now() > shownBy) throw new Error("its page does not show the screen");
        await sleep(LOOKS_EVERY_MS, undefined, { ref: false });
      }
    } catch (error) {
      log(`[screenshot] ${error}`);
      end(screenshot, "", i18n.t("截图失败，请重试"));
    }
  }

  /**
   * Hears Escape in all programs while the window lacks the keys: a person may press it before there is anything to
   * see, or after another window has taken the keys behind the picture.
   */
  function listenForEscape(screenshot: Screenshot): void {
    if (running === screenshot && !screenshot.hasGivenKeys)
      screenshot.leaveEscape ??= takeEscape(() => end(screenshot, ""));
  }

  function leaveEscape(screenshot: Screenshot): void {
    screenshot.leaveEscape?.();
    screenshot.leaveEscape = undefined;
  }

  /** Whoever writes again, because there was nothing to see yet, is not interrupted. */
  async function show(screenshot: Screenshot): Promise<void> {
    if (await goingOn.hasGoneOn()) end(screenshot, "");
    else if (running === screenshot) screenshot.window.show();
  }

  /** Ends the screenshot and tells the asker the result, unless it has ended already. */
  function end(screenshot: Screenshot, path: string, fault?: string): void {
    if (running !== screenshot) return;
    const { asker, hadFocus, hidesAsker, window } = screenshot;
    running = undefined;
    leaveEscape(screenshot);
    sharedObject.captureFromWinId = "";
    if (window !== asker) window.destroy();
    for (const other of screenshot.lowered) if (!other.isDestroyed()) other.setAlwaysOnTop(true);
    if (hidesAsker) asker.show();
    asker.send("screenShot", path, hadFocus, fault);
    prepareSoon();
  }

  /** Writes the picture and answers whether that worked. */
  async function write(path: string, picture: Uint8Array): Promise<boolean> {
    try {
      await writeWhole(path, (part) => writeFile(part, picture, { mode: 0o600 }));
      return true;
    } catch (error) {
      log(`[screenshot] ${error}`);
      return false;
    }
  }

  /** Copies the picture and answers whether that worked. */
  async function copy(path: string, picture: Uint8Array): Promise<boolean> {
    try {
      await shell.copyFile({ path, marks: {}, isPicture: true });
      shell.finishCopy(path, Buffer.from(picture));
      return true;
    } catch (error) {
      log(`[screenshot] ${error}`);
      return false;
    }
  }

  /** People write on while their picture is still being made and kept. */
  function giveKeysBack(screenshot: Screenshot): void {
    const { asker, hadFocus, hidesAsker, window } = screenshot;
    if (!hadFocus || hidesAsker || window === asker) return;
    screenshot.hasGivenKeys = true;
    asker.send("screenshotChosen"); // before the first letter, because the picture belongs in front of it
    asker.focus();
  }

  async function keep(screenshot: Screenshot, picture: Uint8Array): Promise<boolean> {
    await mkdir(folder, { recursive: true }).catch(() => {}); // if this fails, writing fails too and is reported
    const path = join(folder, `screen_shot_${Date.now()}.png`);
    const isKept = (await copy(path, picture)) && (await write(path, picture));
    if (isKept) {
      shell.offerSelection(path); // terminals can only paste text, so they get the path
      end(screenshot, path);
    } else screenshot.window.focus();
    return isKept;
  }

  /** Saves the picture where the person wants it. After a failure or a cancelled dialog the screenshot goes on. */
  async function save(screenshot: Screenshot, picture: Uint8Array): Promise<boolean> {
    const { asker, window } = screenshot;
    screenshot.hasGivenKeys = true;
    window.hide(); // it covers the display, and would also cover the dialog
    const question: FileQuestion = {
      kind: "save",
      title: i18n.t("请选择保存路径"),
      path: `${customizationConfig[i18n.locale].appName}${digitsOfNow()}.png`,
      filters: [{ name: "Images", extensions: ["png"] }],
    };
    // The asker may still have a dialog from before the screenshot.
    const parent = asker.isVisible() && !shell.dialogs.isChoosing(asker) ? asker : window;
    const chosen = await shell.dialogs.askForFiles(parent, question).catch((error) => {
      log(`[screenshot] ${error}`);
      return undefined;
    });
    const [named] = chosen ?? [];
    // The dialog has asked about the name as it was typed, so no other file is replaced.
    const path = named && !ENDING.test(named) ? freePlace(`${named}.png`) : named;
    const isSaved = path !== undefined && (await write(path, picture));
    if (isSaved) end(screenshot, "");
    else window.show();
    return isSaved || chosen?.length === 0;
  }

  table.listen({
    "SCREENSHOT::START": ({ window }, manner) => void start(window, manner),
    "SCREENSHOT::READY": ({ window }) => {
      if (running?.window === window) show(running);
    },
    "SCREENSHOT::CHOSEN": ({ window }) => {
      if (running?.window === window) giveKeysBack(running);
    },
    "SCREENSHOT::CLOSE": ({ window }, fault) => {
      if (fault) log(`[screenshot] ${fault}`);
      if (running?.window === window) end(running, "", fault && i18n.t("截图失败，请重试"));
    },
  });
  table.answer({
    captureImageCheckDataBuffer: async ({ window }, picture) => running?.window !== window || keep(running, picture),
    captureImageSave: async ({ window }, picture) => running?.window !== window || save(running, picture),
  });

  return { prepareSoon };
}

/** The current time to the second, for file names: "20260314092653". */
function digitsOfNow(): string {
  const now = new Date();
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()];
  return [now.getFullYear(), ...parts.map((part) => String(part).padStart(2, "0"))].join("");
}
