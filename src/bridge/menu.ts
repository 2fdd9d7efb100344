import type { CallbackObject } from "./callSpec.ts";
import type { Bounds, Point } from "./geometry.ts";
import type { WindowId } from "./ids.ts";

/** Editing commands that the client carries out itself. The first group is done in the page that asked for the menu. */
export type EditRole = "undo" | "redo" | "cut" | "copy" | "paste" | "delete" | "selectAll";
export type MenuRole = EditRole | "hide" | "hideothers" | "unhide" | "quit";

/** An item as pages describe it. `Click` stands for their function, which cannot be sent. */
export interface MenuItem<Click = CallbackObject> {
  label?: string;
  type?: "normal" | "separator" | "submenu" | "checkbox" | "radio";
  role?: MenuRole;
  enabled?: boolean;
  checked?: boolean;
  accelerator?: string;
  /** Text of what is new behind the item. The item then has a red dot. */
  news?: string;
  submenu?: MenuItem<Click>[];
  click?: Click;
}

/**
 * Without a position the menu opens at the pointer, else at this point of the window, which is the asking one by
 * default.
 */
export interface MenuOptions extends Partial<Point> {
  window?: WindowId;
  /** For the menu of a button: it opens upwards if it would not fit into the asking window. */
  isInsideWindow?: boolean;
  /** Opened by a key: a pointer that rests where the menu appears marks nothing. */
  isByKey?: boolean;
}

/** An item as the menu's page draws it. */
export type MenuEntry =
  | { kind: "separator" }
  | {
      kind: "item";
      /** The number by which the chosen item is reported. */
      id: number;
      label: string;
      enabled: boolean;
      /** The shortcut that is shown at the item. */
      keys?: string;
      news?: string;
      /** Only set for items with room for a check mark. */
      checked?: boolean;
      submenu?: MenuEntry[];
    };

export type MenuItemEntry = Extract<MenuEntry, { kind: "item" }>;

export interface MenuPlace {
  /** The bounds of the window, which has room for all submenus. */
  bounds: Bounds;
  /** The visible parts, measured from the window's corner. */
  shown: Bounds[];
  /** The corner radius of each part. */
  corner: number;
}

/** What the application menu can open in the main window. */
export type AppMenuTarget = "about" | "netSetting" | "setting" | "editProfile" | "helpAndResponse";

/** Messages to pages about menus. */
export interface MenuPageMessages {
  /** For the page that draws menus: keys that come from now on are meant for the next menu. */
  menuAwaited: [];
  /** A menu at this point of the display, which has to fit into this area. */
  menu: [entries: MenuEntry[], at: Point, area: Bounds, look: { textSize: number; isByKey: boolean }];
  menuClosed: [];
  /** The page gets all keys while a menu is awaited or open. */
  menuKey: [key: string];
  /** For the page that has asked for the menu. */
  "menu-will-close": [];
  openMenuItemWin: [target: AppMenuTarget];
}

export interface MenuMessages {
  /** Rebuilds the application menu, because some items are only for people who are signed in. */
  configMenuWithLoginState: [loggedIn: boolean];
  /** Opens the application menu at this point of the window, else at the pointer. */
  popupAppMenu: [options?: MenuOptions];
  /** From the page that has asked for a menu: a key that was pressed before the menu had the keyboard. */
  menuTyped: [key: string];
  /** From the page that draws menus: the menu is drawn and can be shown. */
  menuPlaced: [place: MenuPlace];
  menuChosen: [id: number];
  menuLeft: [];
}
