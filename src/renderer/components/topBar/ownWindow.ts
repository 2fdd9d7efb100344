import { reactive } from "vue";
import { ipcInvoke, ipcInvokeCurrentWindow, ipcOn } from "../../../bridge/pageHelpers.ts";

/** The state of the page's own window, as far as its frame needs it. */
export const ownWindow = reactive({
  isLarge: false,
  isResizable: false,
  isMinimizable: true,
  /** The window is kept above all others. Stored here, because the title bar may be replaced. */
  isPinned: false,
  /** The page draws its own title bar, so no other is shown. */
  hasOwnTopBar: false,
});

/** The size of a window that cannot be resized, while it fills the screen. */
let fixedSize: [width: number, height: number] | undefined;

export async function followOwnWindow(): Promise<void> {
  ipcOn("windowScreenChange", (isLarge) => {
    ownWindow.isLarge = isLarge;
    // Set again, because otherwise the window could be fixed at the size of the screen.
    if (!isLarge && fixedSize) ipcInvokeCurrentWindow({ setSize: fixedSize, setResizable: false });
  });
  addEventListener("resize", askWhetherResizable); // when somebody signs in, the pointer is already inside the window
  ownWindow.isLarge = (await isMaximised()) || (await isFullScreen());
  ownWindow.isMinimizable = (await ipcInvokeCurrentWindow("isMinimizable")) !== false;
}

/** There is no event for this change. It is checked when the pointer enters the window, before it can reach an edge. */
export async function askWhetherResizable(): Promise<void> {
  ownWindow.isResizable = (await ipcInvokeCurrentWindow("isResizable")) === true;
}

export async function toggleLarge(): Promise<void> {
  if (await isFullScreen()) {
    await ipcInvokeCurrentWindow({ setFullScreen: false });
  } else if (ownWindow.isLarge) {
    await ipcInvokeCurrentWindow("unmaximize");
  } else {
    const isFixed = (await ipcInvokeCurrentWindow("isResizable")) === false;
    fixedSize = isFixed ? await ipcInvokeCurrentWindow("getSize") : undefined;
    if (isFixed) await ipcInvokeCurrentWindow({ setResizable: true });
    await ipcInvokeCurrentWindow("maximize");
    await ipcInvoke("set_cur_window_topbar_callback", "max");
  }
}

/** For a page that gives its window another size. One that fills the screen would get its former size back afterwards. */
export async function leaveLarge(): Promise<void> {
  fixedSize = undefined;
  await ipcInvokeCurrentWindow("unmaximize");
}

export async function isFullScreen(): Promise<boolean> {
  return (await ipcInvokeCurrentWindow("isFullScreen")) === true;
}

async function isMaximised(): Promise<boolean> {
  return (await ipcInvokeCurrentWindow("isMaximized")) === true;
}
