import { reactive } from "vue";
import { ipcInvoke, ipcInvokeCurrentWindow, ipcOn } from "../../../bridge/pageHelpers.ts";

/** The page's own window, as far as its frame depends on it. */
export const ownWindow = reactive({
  isLarge: false,
  isResizable: false,
  isMinimizable: true,
  /** Somebody keeps it above all others. The title bar may go and come back meanwhile. */
  isPinned: false,
  /** The page draws its own title bar: none is ever drawn around it. */
  hasOwnTopBar: false,
});

/** A call window keeps its size, yet fills the screen when asked to. */
let fixedSize: [width: number, height: number] | undefined;

export async function followOwnWindow(): Promise<void> {
  ipcOn("windowScreenChange", (isLarge) => {
    ownWindow.isLarge = isLarge;
    // It may not have shrunk yet, and would be fixed at the size of the screen.
    if (!isLarge && fixedSize) ipcInvokeCurrentWindow({ setSize: fixedSize, setResizable: false });
  });
  addEventListener("resize", askWhetherResizable); // the pointer is inside already when somebody signs in
  ownWindow.isLarge = (await isMaximised()) || (await isFullScreen());
  ownWindow.isMinimizable = (await ipcInvokeCurrentWindow("isMinimizable")) !== false;
}

/** Nobody tells when this changes: asked whenever the pointer comes in, before it can reach an edge. */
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

export async function isFullScreen(): Promise<boolean> {
  return (await ipcInvokeCurrentWindow("isFullScreen")) === true;
}

async function isMaximised(): Promise<boolean> {
  return (await ipcInvokeCurrentWindow("isMaximized")) === true;
}
