import type { CallbackObject } from "./callSpec.ts";
import type { Bounds, Point } from "./geometry.ts";
import type { WindowId } from "./ids.ts";

/** What the client does for an item by itself: the first group in the page that asked for the menu. */
export type EditRole = "undo" | "redo" | "cut" | "copy" | "paste" | "delete" | "selectAll";
export type MenuRole = EditRole | "hide" | "hideothers" | "unhide" | "quit";

/** An item as pages describe it; `Click` is what stands there for their function. */
export interface MenuItem<Click = CallbackObject> {
  label?: string;
  type?: "normal" | "separator" | "submenu" | "checkbox" | "radio";
  role?: MenuRole;
  enabled?: boolean;
  checked?: boolean;
  accelerator?: string;
  /** Says what is new behind the item, which gets a red dot for it. */
  news?: string;
  submenu?: MenuItem<Click>[];
  click?: Click;
}

/** Without a position the menu stands at the pointer, else at this point of the window: the asking one by default. */
export interface MenuOptions extends Partial<Point> {
  window?: WindowId;
  /** For a menu that belongs to a button: it opens upwards rather than beyond the window that asks. */
  isInsideWindow?: boolean;
}

/** An item as the menu's page draws it. */
export type MenuEntry =
  | { kind: "separator" }
  | {
      kind: "item";
      /** Names the item when it is chosen. */
      id: number;
      label: string;
      enabled: boolean;
      /** Keys that do the same. */
      keys?: string;
      news?: string;
      /** Only items with a check mark, or a place for one, have it. */
      checked?: boolean;
      submenu?: MenuEntry[];
    };

export type MenuItemEntry = Extract<MenuEntry, { kind: "item" }>;

export interface MenuPlace {
  /** The window, with room for all submenus. */
  bounds: Bounds;
  /** What of it is to be seen now, measured from the window's corner. */
  shown: Bounds[];
  /** Radius of the corners of each of them. */
  corner: number;
}

/** What the main window's page opens for items of menus. */
export type AppMenuTarget = "about" | "netSetting" | "setting" | "editProfile" | "helpAndResponse";

/** What pages hear of menus. */
export interface MenuPageMessages {
  /** For the page that draws menus: at this point of the display, inside this area of it. */
  menu: [entries: MenuEntry[], at: Point, area: Bounds, textSize: number];
  menuClosed: [];
  /** While a menu is open it gets all keys. */
  menuKey: [key: string];
  /** For the page that has asked for the menu. */
  "menu-will-close": [];
  openMenuItemWin: [target: AppMenuTarget];
}

export interface MenuMessages {
  /** Builds the application menu anew: some items are for people who are signed in. */
  configMenuWithLoginState: [loggedIn: boolean];
  /** The application menu, at this point of the window or else at the pointer. */
  popupAppMenu: [at?: Point];
  /** From the page that draws menus: it is ready to be seen there. */
  menuPlaced: [place: MenuPlace];
  menuChosen: [id: number];
  menuLeft: [];
}
