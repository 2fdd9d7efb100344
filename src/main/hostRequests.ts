import { hostname, type as systemName, tmpdir, userInfo } from "node:os";
import type { Bounds, Point } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { createWindowSenders } from "./broadcast.ts";
import { runCallSpec } from "./callSpec.ts";
import type { RequestTable } from "./requestTable.ts";
import { readShared, sharedKeys, sharedObject, writeShared } from "./sharedObject.ts";

/** Answers pages that read or call members of windows, displays and the shared object by name. */
export function serveHostRequests(table: RequestTable, shell: Shell, mainWindow: () => ShellWindow | undefined): void {
  const { broadcastToOpenWindows } = createWindowSenders(shell, mainWindow);
  const avatarAskers = new Set<WindowId>();

  table.answer({
    "ipc-channel-main-2-renderers": (_, push) => broadcastToOpenWindows(push),
    get_global_attribute: (_, path) => readShared(sharedKeys(path)),
    set_global_attribute: (_, path, value) => writeShared(sharedKeys(path), value),

    get_curWinId: ({ window }) => window.id,
    get_curIsMainWin: ({ window }) => window.id === mainWindow()?.id,
    get_current_window_bounds: ({ window }) => window.getBounds(),
    close_curWin: ({ window }) => window.close(),
    set_cur_window_topbar_callback: ({ window }, value) => window.send("set_cur_window_topbar_callback", value),
    invoke_current_window: ({ window }, spec) => runCallSpec(window, spec),

    get_mainWinId: () => mainWindow()?.id,
    mainWinId: () => mainWindow()?.id ?? "",
    mainWinIds: () => [mainWindow()?.id ?? "", sharedObject.modalWinInfo.winId, ...sharedObject.captureWinIds],
    invoke_main_window: (_, spec) => {
      const main = mainWindow();
      return main ? runCallSpec(main, spec) : false;
    },

    get_device: () => ({ name: hostname(), system: systemName(), user: userInfo().username }),
    write_clipboard: (_, text, marks) => shell.writeClipboard(text, marks),
    read_clipboard: () => shell.readClipboard(),

    get_cur_window: () => shell.focusedWindow()?.id ?? -1,
    get_allWinIds: () => shell.windows().map(({ id }) => id),
    is_validWin: (_, id) => shell.window(id ?? 0) !== undefined,
    invoke_window_isDestroyed: (_, id) => shell.window(id) === undefined,
    invoke_window: (_, id, spec) => runCallSpec(shell.window(id), spec),
    send_msg_by_winId: (_, id, name, ...args) => shell.window(id)?.send(name, ...args),
    invoke_window_with_funcwarp: (_, id, { funcWarp, resp }) => {
      const window = shell.window(id);
      if (!window) return { msg: `win is null! type: ${id}` };
      window.send(funcWarp.name, resp);
      return undefined;
    },

    get_avatar_cache: ({ window }) => {
      const main = mainWindow();
      if (!main) return false;
      avatarAskers.add(window.id);
      main.send("getAvatarCache");
      return undefined;
    },
    set_avatar_cache: (_, cache) => {
      for (const id of avatarAskers) shell.window(id)?.send("getAvatarCache", cache);
      avatarAskers.clear();
    },
  });

  serveDisplays(table, shell);

  table.listen({
    closeWindowFromMainWin: () => mainWindow()?.minimize(),
    showRemoteTip: (sender, ...tip) => {
      for (const window of shell.windows()) if (window.id !== sender.window.id) window.send("showRemoteTip", ...tip);
    },
  });
}

function serveDisplays(table: RequestTable, shell: Shell): void {
  const screen = {
    getAllDisplays: () => shell.getAllDisplays(),
    getPrimaryDisplay: () => shell.getPrimaryDisplay(),
    getCursorScreenPoint: () => shell.getCursorScreenPoint(),
    getDisplayNearestPoint: (point: Point) => shell.getDisplayNearestPoint(point),
    getDisplayMatching: (bounds: Bounds) => shell.getDisplayMatching(bounds),
  };
  const application = {
    getPath(name: string) {
      if (name !== "temp") throw new Error(`No folder is called "${name}"`);
      return tmpdir();
    },
  };

  table.answer({
    get_which_screen: async () => screen.getDisplayNearestPoint(await screen.getCursorScreenPoint()),
    get_screen_point: screen.getCursorScreenPoint,
    get_screens: screen.getAllDisplays,
    get_allDisplayIds: () => screen.getAllDisplays().map(({ id }) => id),
    get_screen_primarydisplay: screen.getPrimaryDisplay,
    invoke_screen: (_, spec) => runCallSpec(screen, spec),
    invoke_app: (_, spec) => runCallSpec(application, spec),
  });
}
