import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { ScreenshotMessages } from "../bridge/screenshots.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { union } from "../common/union.ts";
import { pageHash } from "../common/windowConfig.ts";
import { SCREEN_PATH } from "../common/wire.ts";
import { askDesktopForScreen, isWayland } from "../shell/desktopScreen.ts";
import type { FileQuestion, Shell, ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";
import { writeWhole } from "./wholeFile.ts";

/** The browser makes the next window on the thread that shows what somebody does first, or the picture in its chat. */
const PREPARED_AFTER_MS = 1000;
const WAITING_SIZE = { width: 200, height: 100 };
/** It covers everything: nobody could wait for it to come round. */
const HANGS_AFTER_MS = 5000;
const LOOKS_EVERY_MS = 1000;

/** Some desktops let windows fade away. */
const HIDDEN_AFTER_MS = 1100;

interface Screenshot {
  asker: ShellWindow;
  hadFocus: boolean;
  hidesAsker: boolean;
  /** Covers the display on which the pointer is with its picture. The asker itself, when that covers it anyway. */
  window: ShellWindow;
  /** Whoever knows the keys by heart presses Escape before the window has the focus. */
  leaveEscape?: () => void;
}

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  /** Of pictures for messages. */
  folder: string;
  log(text: string): void;
  keepsReserve: boolean;
  /** Hears of the key in every program, until what it gives is called. */
  takeEscape(act: () => void): () => void;
}

/** From the wish for a screenshot to its one result, whatever happens between. One runs at a time. */
export function serveScreenshots({ shell, table, folder, log, keepsReserve, takeEscape }: Surroundings) {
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
    const screenshot: Screenshot = { asker, hadFocus: hidesAsker || asker.isFocused(), hidesAsker, window };
    running = screenshot;
    if (window !== asker) {
      screenshot.leaveEscape = takeEscape(() => end(screenshot, ""));
      window.once("focus", screenshot.leaveEscape);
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
      if (isWayland() && !picture) return end(screenshot, "", i18n.t("当前桌面不允许截图"));
      if (window !== asker) window.setBounds(bounds);
      await window.holdScreen(picture ?? id);
      const { x, y, ...size } = union(shell.getAllDisplays().map((display) => display.bounds));
      const desktop = picture && { x: x - bounds.x, y: y - bounds.y, ...size };
      window.send("SCREENSHOT::OPEN_Linux", bounds.width, bounds.height, SCREEN_PATH, desktop);
      while (running === screenshot) {
        if (!(await window.isResponding(HANGS_AFTER_MS))) throw new Error("its page hangs");
        await sleep(LOOKS_EVERY_MS, undefined, { ref: false });
      }
    } catch (error) {
      log(`[screenshot] ${error}`);
      end(screenshot, "", i18n.t("截图失败，请重试"));
    }
  }

  /** Whoever started it hears of it once. */
  function end(screenshot: Screenshot, path: string, fault?: string): void {
    if (running !== screenshot) return;
    const { asker, hadFocus, hidesAsker, window, leaveEscape } = screenshot;
    running = undefined;
    leaveEscape?.();
    sharedObject.captureFromWinId = "";
    if (window !== asker) window.destroy();
    if (hidesAsker) asker.show();
    asker.send("screenShot", path, hadFocus, fault);
    prepareSoon();
  }

  /** Whether it lies there, whole. */
  async function write(path: string, picture: Uint8Array): Promise<boolean> {
    try {
      await writeWhole(
        () => path,
        (part) => writeFile(part, picture, { mode: 0o600 }),
      );
      return true;
    } catch (error) {
      log(`[screenshot] ${error}`);
      return false;
    }
  }

  async function keep(screenshot: Screenshot, picture: Uint8Array): Promise<boolean> {
    await mkdir(folder, { recursive: true }).catch(() => {}); // then it cannot be written either
    const path = join(folder, `screen_shot_${Date.now()}.png`);
    const isKept = await write(path, picture);
    if (isKept) {
      shell.offerSelection(path); // for terminals, which take no pictures
      end(screenshot, path);
    }
    return isKept;
  }

  /** False when it could not be saved. Only a picture that has been ends the screenshot. */
  async function save(screenshot: Screenshot, picture: Uint8Array): Promise<boolean> {
    const { asker, window } = screenshot;
    window.hide(); // the dialog would lie below it
    const question: FileQuestion = {
      kind: "save",
      title: i18n.t("请选择保存路径"),
      path: `${customizationConfig[i18n.locale].appName}${digitsOfNow()}.png`,
      filters: [{ name: "Images", extensions: ["png"] }],
    };
    const chosen = await shell.dialogs.askForFiles(asker.isVisible() ? asker : window, question).catch((error) => {
      log(`[screenshot] ${error}`);
      return undefined;
    });
    const [path] = chosen ?? [];
    const isSaved = path !== undefined && (await write(path, picture));
    if (isSaved) end(screenshot, "");
    else window.show();
    return isSaved || chosen?.length === 0;
  }

  table.listen({
    "SCREENSHOT::START": ({ window }, manner) => void start(window, manner),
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

/** The day and the time, to the second: "20260314092653". */
function digitsOfNow(): string {
  const now = new Date();
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()];
  return [now.getFullYear(), ...parts.map((part) => String(part).padStart(2, "0"))].join("");
}
