import type { SettingsDocument } from "./settings.ts";

/** What the keys that work in every program do. */
export type HotKeyAction = "openMainWindow" | "screenShot" | "focusSearch";

/** Accelerators such as "Shift+Alt+S". An empty one stands for no key. */
export type HotKeys = Partial<Record<HotKeyAction, string>>;

export interface HotKeyResult {
  isOk: boolean;
  /** What still has the keys that it had before: those asked for are not free. */
  conflictInfo: Partial<Record<HotKeyAction, true>>;
}

/** How a person changes them. */
export interface HotKeyRequests {
  bindUserSettingHotKeys: { args: [change: { hotKeys: HotKeys }]; answer: HotKeyResult };
  tryBindUserSettingHotKey: { args: [change: { editkey: HotKeyAction; hotKey: string }]; answer: HotKeyResult };
  /** Whether any program has these keys, this one included. */
  invoke_globalShortcut: { args: [question: { isRegistered: string }]; answer: { isRegistered: boolean } };
}

export interface HotKeyMessages {
  /** Those of the person who has signed in. */
  bindHotKeys: [hotKeys: SettingsDocument["hotKeys"]];
  /** The asking window gets the next keys itself, until it says that it has them, loses the focus or closes. */
  holdHotKeys: [isHeld: boolean];
  /** False while the main window's page closes a tab of its own with Ctrl+W. */
  bindCmdOrCtrlW: [hidesWindow: boolean];
  /** Somebody has pressed the keys for it in a window. */
  windowKeyPressed: [key: WindowKey];
}

export type WindowKey = "close" | "reload" | "reopenTab" | "settings" | "quit" | PassedKey;
/** Our own page has a use for them, also while a foreign one has the keys. */
export type PassedKey = "nextTab" | "previousTab" | "newChat" | "appMenu";

export interface HotKeyPageMessages {
  /** From any program. */
  focusSearch: [];
  screenshotShortCutInvoke: [];
  /** Another key begins a screenshot from now on, or none. */
  screenShortCutRegister: [hotKey: string];
  focusNewMessageOrHideWindow: [];
  // From the window itself, for pages that show others.
  keyPassed: [key: PassedKey];
  onCloseWindowShortcuts: [];
  onReloadBrowserShortcuts: [];
  onReOpenJustCloseWebviewTagShortcuts: [];
}
