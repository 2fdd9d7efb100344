import type { Point } from "../bridge/geometry.ts";
import type { EditRole, MenuEntry, MenuOptions, MenuRole } from "../bridge/menu.ts";
import { acceleratorText } from "../common/accelerator.ts";
import { i18n } from "../common/translator.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { buildAppMenu, type HostMenuItem } from "./appMenu.ts";
import { unwrapIpcFunctions } from "./callSpec.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

const KEYS_OF_ROLES: { [Role in MenuRole]?: string } = {
  undo: "Ctrl+Z",
  redo: "Ctrl+Shift+Z",
  cut: "Ctrl+X",
  copy: "Ctrl+C",
  paste: "Ctrl+V",
  selectAll: "Ctrl+A",
  quit: "Ctrl+Q",
};

type ProgramRole = Exclude<MenuRole, EditRole>;

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  mainWindow(): ShellWindow | undefined;
  /** Ends the client for the person, who is asked first if something would be lost. */
  quitUnlessRefused(): void;
}

interface OpenMenu {
  key: string;
  asker: ShellWindow;
  /** What each item does, by its id. Ids differ between all menus. */
  actions: Map<number, () => void>;
  closed(): void;
}

function textSize(): number {
  const { userSetting } = sharedObject;
  const person = userSetting?.lastLoginUserId;
  return (person && userSetting[person]?.OperationGeneralSetting?.fontSize) || 0;
}

/** Menus at the pointer, for pages and for the client itself. Only one is open at a time. */
export function serveMenus({ shell, table, mainWindow, quitUnlessRefused }: Surroundings) {
  let page: ShellWindow | undefined;
  let open: OpenMenu | undefined;
  let count = 0;
  let loggedIn = false;

  /** Binds the keys of the menus. To be called once the main window is visible. */
  function bindKeys(): void {
    const main = mainWindow();
    if (main)
      shell.menus.bindKeys(
        main,
        programItems()
          .map(keysOf)
          .filter((keys) => keys !== undefined),
      );
  }

  function menuPage(): ShellWindow {
    if (page) return page;
    const opened = shell.menus.open(`/menu.html?lang=${i18n.locale.replace("_", "-")}`);
    opened.on("page-gone", () => opened.destroy());
    opened.on("closed", () => {
      page = undefined;
      close();
    });
    page = opened;
    return opened;
  }

  async function popUp(items: HostMenuItem[], asker: ShellWindow, options: MenuOptions, closed: () => void) {
    close();
    const actions: OpenMenu["actions"] = new Map();
    const entries = describe(items, actions, asker);
    const menu: OpenMenu = { key: `${Date.now()}-${++count}`, asker, actions, closed };
    if (entries.length === 0) return "";
    open = menu;
    asker.on("blur", close);
    asker.on("closed", close);
    // Before the menu is drawn, so that what is pressed meanwhile does not go to the page below.
    menuPage().send("menuAwaited");
    await shell.menus.takeKeys(menuPage());
    const at = await place(asker, options);
    const area = options.isInsideWindow ? asker.getBounds() : shell.getDisplayNearestPoint(at).workArea;
    if (open !== menu) return "";
    menuPage().send("menu", entries, at, area, { textSize: textSize(), isByKey: options.isByKey === true });
    return menu.key;
  }

  async function place(asker: ShellWindow, { window, x, y = 0 }: MenuOptions): Promise<Point> {
    if (x === undefined) return shell.getCursorScreenPoint();
    const from = ((window && shell.window(window)) || asker).getBounds();
    return { x: from.x + x, y: from.y + y };
  }

  function close(chosen?: () => void): void {
    if (!open) return;
    const { asker, closed } = open;
    open = undefined;
    asker.off("blur", close);
    asker.off("closed", close);
    shell.menus.hide();
    page?.send("menuClosed");
    chosen?.();
    closed();
  }

  function describe(items: HostMenuItem[], actions: OpenMenu["actions"], asker: ShellWindow): MenuEntry[] {
    return items.map((item) => {
      const { label = "", type, enabled = true, checked = false, submenu } = item;
      if (type === "separator") return { kind: "separator" };
      const id = ++count;
      actions.set(id, () => run(item, asker));
      return {
        kind: "item",
        id,
        label,
        enabled,
        keys: keysOf(item),
        news: item.news,
        checked: type === "checkbox" || type === "radio" ? checked : undefined,
        submenu: submenu && describe(submenu, actions, asker),
      };
    });
  }

  const visible = () => shell.windows().filter((window) => window.isVisible());
  const programRoles: Record<ProgramRole, () => void> = {
    quit: quitUnlessRefused,
    hide: () => {
      for (const window of visible()) window.minimize();
    },
    hideothers: () => shell.menus.hideOthers(true),
    unhide: () => {
      shell.menus.hideOthers(false);
      for (const window of visible()) if (window.isMinimized()) window.restore();
    },
  };
  const isProgramRole = (role: MenuRole): role is ProgramRole => role in programRoles;

  function run({ click, role }: HostMenuItem, asker: ShellWindow): void {
    if (role && isProgramRole(role)) programRoles[role]();
    else if (role) shell.menus.edit(asker, role);
    click?.();
  }

  const appMenu = () => buildAppMenu(loggedIn, (target) => mainWindow()?.send("openMenuItemWin", target));
  /** The items of the program's menu except those that pages carry out: pages handle the keys of those themselves. */
  const programItems = () =>
    appMenu()
      .flatMap(({ submenu = [] }) => submenu)
      .filter(({ role }) => !role || isProgramRole(role));

  table.answer({
    show_menu: ({ window }, options, items) => {
      const own = unwrapIpcFunctions(items, window) as HostMenuItem[];
      return popUp(own, window, options ?? {}, () => window.send("menu-will-close"));
    },
    edit: ({ window }, role) => shell.menus.edit(window, role),
    close_menu: (_, key) => {
      if (open?.key === key) close();
      return true;
    },
  });

  table.listen({
    configMenuWithLoginState: (_, state) => {
      loggedIn = state;
    },
    popupAppMenu: ({ window }, options) => popUp(appMenu(), window, options ?? {}, () => {}),
    menuTyped: ({ window }, key) => {
      if (open?.asker === window) menuPage().send("menuKey", key);
    },
    menuPlaced: ({ window }, place) => {
      if (open && window === page) shell.menus.show(window, place);
    },
    menuChosen: ({ window }, id) => {
      const action = window === page ? open?.actions.get(id) : undefined;
      if (action) close(action);
    },
    menuLeft: ({ window }) => {
      if (window === page) close();
    },
  });

  function chooseByKeys(keys: string, asker: ShellWindow): void {
    const item = programItems().find((item) => keysOf(item) === keys);
    if (item && item.enabled !== false) run(item, asker);
  }

  shell.menus.listen({
    left: close,
    acceleratorPressed: (window, accelerator) => chooseByKeys(accelerator, window),
  });

  return { bindKeys, chooseByKeys, preparePage: menuPage, isSignedIn: () => loggedIn };
}

function keysOf({ accelerator, role }: HostMenuItem): string | undefined {
  const keys = accelerator ?? (role && KEYS_OF_ROLES[role]);
  return keys && acceleratorText(keys);
}
