import type { Bounds } from "../bridge/geometry.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { SIGN_IN_SIZE } from "../common/layout.ts";
import { i18n, type Locale } from "../common/translator.ts";
import type { Tray } from "../shell/tray.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { tellWhetherLarge } from "./largeWindow.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { type Look, localeOf, lookAtStart, needsOtherLook } from "./personalLook.ts";
import { personSignedIn, relaunch } from "./relaunch.ts";
import type { RequestTable } from "./requestTable.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";
import type { Windows } from "./windowManagerRequests.ts";

const START_PAGE = "/index.html";
const SAVE_AFTER_MS = { resize: 1000, move: 1500 };
const INACTIVE_AFTER_MS = 600_000;

interface Surroundings {
  shell: Shell;
  settings: Pick<HostSettings, "load" | "setItem">;
  table: RequestTable;
  bridge: Pick<NativeBridge, "addonInvoke" | "writeMainLog">;
  windows: Pick<Windows, "displays" | "closeProfileCard">;
  isSignedIn(): boolean;
  quitApp(): void;
  /** Ends the client for the person, who is asked first if something would be lost. */
  quitUnlessRefused(): void;
  /** The link of the app scheme that is opened once somebody has signed in. */
  waitingLink(): string | undefined;
}

export function createMainWindow(surroundings: Surroundings) {
  const { shell, settings, table, bridge, windows, isSignedIn, quitApp, quitUnlessRefused, waitingLink } = surroundings;
  const log = bridge.writeMainLog;
  let hasTray = false;
  /** Whether the window is hidden and only the tray's icon brings it back. */
  let isAway = false;
  let look: Look;
  const firstShown = Promise.withResolvers<void>();

  async function createWindowWithBounds(): Promise<void> {
    log("[app] createWindowWithBounds");
    log("[app] createWindowWithBounds get usersetting");
    const document = await settings.load();
    const { mainWinSize } = document;
    look = lookAtStart(document);
    const { language } = look;
    sharedObject.signedIn = personSignedIn();
    sharedObject.systemLocale = systemLocale(process.env);
    sharedObject.winURL = `${START_PAGE}?lang=${language}&system=${sharedObject.systemLocale}`;
    i18n.locale = localeOf(look);
    // At the next start the engine uses this language before any settings are read.
    bridge.addonInvoke("profile/setPreferedLanguage", { lang: i18n.locale });
    log(`[app] language ${language}, system locale ${sharedObject.systemLocale}`);
    log("[app] createWindowWithBounds finally");
    launchMainWindow();
    if (!mainWinSize) return;
    const { winX, winY, width, height, isMaximized } = mainWinSize;
    await shell.ready;
    const bounds = windows.displays.getVisibleBounds({ x: winX, y: winY, width, height }) as Bounds;
    sharedObject.homeWinBounds = isMaximized ? { ...bounds, unmaximized: bounds } : bounds;
  }

  function launchMainWindow(): void {
    log("[app] createWindow");
    if (sharedObject.mainWindow) {
      log("[app] Window is not destroyed");
      return;
    }
    const window = shell.openWindow({
      url: sharedObject.winURL,
      title: customizationConfig[i18n.locale].appName,
      size: SIGN_IN_SIZE,
    });
    sharedObject.mainWindow = window;
    follow(window);
    tellActivity(window);
    windows.displays.onScaleFactor(window);
  }

  function follow(window: ShellWindow): void {
    let saving: NodeJS.Timeout | undefined;
    const saveBounds = (delay: number) => {
      clearTimeout(saving);
      saving = setTimeout(() => window.send("saveMainBounds"), delay);
    };

    window.once("ready-to-show", () => {
      window.show();
      firstShown.resolve();
    });
    window.once("dom-ready", () => {
      const applicationProcessID = window.getProcessId();
      bridge.addonInvoke("application/monitorApplicationProcess", { applicationProcessID });
    });
    window.on("close", (request) => {
      request.refuse();
      if (closingQuits()) quitUnlessRefused();
      else leaveSight();
    });
    window.on("show", () => {
      isAway = false;
    });
    window.on("closed", () => {
      clearTimeout(saving);
      sharedObject.mainWindow = undefined;
      quitApp();
    });
    window.on("focus", () => {
      sharedObject.isMainFocused = true;
      sharedObject.trayMessageWin?.hide();
      window.send("mainWindowFocusAction");
    });
    window.on("blur", () => {
      sharedObject.isMainFocused = false;
      window.send("mainWindowBlurAction");
    });
    window.on("resize", () => saveBounds(SAVE_AFTER_MS.resize));
    window.on("move", () => saveBounds(SAVE_AFTER_MS.move));
    tellWhetherLarge(window);
    window.on("load-failed", ({ url, reason }) => log(`[启动] with loadURL: ${url}, ${reason}`));
    window.on("page-gone", (details) => {
      log(`[app] render-process-gone: ${JSON.stringify(details)}`);
      quitApp();
    });
  }

  /** The client counts as inactive when none of its windows has had the focus for a while. */
  function tellActivity(window: ShellWindow): void {
    let inactive: NodeJS.Timeout | undefined;
    shell.onFocusChange((hasFocus) => {
      window.send("setAppIsFocused", hasFocus);
      clearTimeout(inactive);
      if (!hasFocus) inactive = setTimeout(() => window.send("setAppStatus", false), INACTIVE_AFTER_MS);
    });
    window.on("show", () => {
      clearTimeout(inactive);
      window.send("setAppStatus", true);
    });
  }

  /**
   * Whether the close button ends the client: a setting of the person. Before the sign-in it always does, because no
   * messages can arrive.
   */
  function closingQuits(): boolean {
    const { userSetting } = sharedObject;
    const person = userSetting?.lastLoginUserId;
    return !isSignedIn() || (person && userSetting[person]?.OperationGeneralSetting?.isCloseExit) === true;
  }

  function leaveSight(): void {
    const window = sharedObject.mainWindow;
    if (window?.isFullScreen()) {
      window.once("leave-full-screen", putAway);
      window.setFullScreen(false);
      window.send("setAppStatus", false);
    } else {
      putAway();
    }
  }

  /** Hides the window if an icon in the tray can bring it back, else minimises it to the task bar. */
  function putAway(): void {
    const window = sharedObject.mainWindow;
    if (!window?.isVisible()) return;
    isAway = hasTray;
    if (isAway) window.hide();
    else window.minimize();
  }

  function followTray(tray: Pick<Tray, "onAvailabilityChange">): void {
    tray.onAvailabilityChange((available) => {
      hasTray = available;
      if (available || !isAway) return;
      isAway = false;
      sharedObject.mainWindow?.showMinimized();
    });
  }

  /** Brings the window to the front, whether it was hidden, minimised or covered. */
  function presentMainWindow(): void {
    sharedObject.mainWindow?.present();
  }

  table.answer({
    starts_again_for_person: async () => {
      const person = await needsOtherLook(look, { settings, invoke: bridge.addonInvoke });
      const hasStartedForThem = person === sharedObject.signedIn;
      sharedObject.signedIn = undefined;
      // Their choice may not have been stored. Starting again would then change nothing.
      if (!person || hasStartedForThem) return false;
      relaunch({ signedIn: person, link: waitingLink() });
      quitApp();
      return true;
    },
  });
  table.listen({
    followPointer: ({ window }, held, edges) => window.followPointer(held, edges),
    mQuit: quitApp,
    mClose: leaveSight,
    hideMainWindow: putAway,
    mMini: () => {
      sharedObject.mainWindow?.minimize();
      sharedObject.mainWindow?.send("setAppStatus", false);
    },
    mMax: () => {
      const window = sharedObject.mainWindow;
      if (window?.isFullScreen()) return window.setFullScreen(false);
      if (window?.isMaximized()) return window.unmaximize();
      window?.maximize();
      windows.closeProfileCard();
    },
    relaunchApp: () => {
      relaunch();
      quitApp();
    },
    updateSettingItem: (_, key, value) => settings.setItem(key, value),
    reGetUserSetting: ({ window }) => window.send("reGetUserSetting"),
  });

  return { createWindowWithBounds, presentMainWindow, putAway, followTray, firstShown: firstShown.promise };
}

/**
 * The language that the environment names, or simplified Chinese if it names none. Every other Chinese locale, such as
 * "zh_TW", counts as traditional Chinese, and all further languages as English.
 */
function systemLocale({ LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): Locale {
  const [name] = (LC_ALL || LC_MESSAGES || LANG || "C").split(/[.@]/);
  if (name === "C" || name === "POSIX" || name === "zh" || name === "zh_CN") return "zh_CN";
  return name?.startsWith("zh") ? "zh_HK" : "en_US";
}
