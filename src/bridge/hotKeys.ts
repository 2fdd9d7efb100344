import type { SettingsDocument } from "./settings.ts";

/** Actions of the keys that work in every program. */
export type HotKeyAction = "openMainWindow" | "screenShot" | "focusSearch";

/** Accelerators such as "Shift+Alt+S". An empty text means no key. */
export type HotKeys = Partial<Record<HotKeyAction, string>>;

export interface HotKeyResult {
  isOk: boolean;
  /** Actions that have kept their old keys, because the new ones are taken. */
  conflictInfo: Partial<Record<HotKeyAction, true>>;
}

/** Requests for changing these keys. */
export interface HotKeyRequests {
  bindUserSettingHotKeys: { args: [change: { hotKeys: HotKeys }]; answer: HotKeyResult };
  tryBindUserSettingHotKey: { args: [change: { editkey: HotKeyAction; hotKey: string }]; answer: HotKeyResult };
  /** Whether these keys are bound by any program, including this one. */
  invoke_globalShortcut: { args: [question: { isRegistered: string }]; answer: { isRegistered: boolean } };
}

export interface HotKeyMessages {
  /** The keys of the person who has signed in. */
  bindHotKeys: [hotKeys: SettingsDocument["hotKeys"]];
  /**
   * The asking window gets the next keys itself, for recording them. Ends when the page says so, loses the focus or
   * closes.
   */
  holdHotKeys: [isHeld: boolean];
  /** False while Ctrl+W closes a tab of the main window. */
  bindCmdOrCtrlW: [hidesWindow: boolean];
  /** Keys for this were pressed in a window. */
  windowKeyPressed: [key: WindowKey];
}

export type WindowKey = "close" | "reload" | "reopenTab" | "settings" | "quit" | "ringing" | PassedKey;
/** Shortcuts of our own page that also work while a foreign page has the focus. */
export type PassedKey = "nextTab" | "previousTab" | "newChat" | "appMenu" | "textBox";

export interface HotKeyPageMessages {
  /** The search keys were pressed in any program. */
  focusSearch: [];
  screenshotShortCutInvoke: [];
  /** The new keys for a screenshot; empty for none. */
  screenShortCutRegister: [hotKey: string];
  focusNewMessageOrHideWindow: [];
  // For pages that contain foreign pages: one of our shortcuts was pressed there.
  keyPassed: [key: PassedKey];
  onCloseWindowShortcuts: [];
  onReloadBrowserShortcuts: [];
  onReOpenJustCloseWebviewTagShortcuts: [];
}
