import type { Sender, ShellWindow } from "../shell/types.ts";

/** Keeps the windows whose pages have told that something is the case, until they tell that it is not. */
export function tellingWindows() {
  const windows = new Set<ShellWindow>();
  const known = new WeakSet<ShellWindow>();

  function follow(window: ShellWindow): void {
    if (known.has(window)) return;
    known.add(window);
    const forget = () => windows.delete(window);
    window.on("closed", forget);
    window.on("dom-ready", forget); // the page was loaded again and has lost its content
  }

  function hear({ window }: Sender, isSo: boolean): void {
    follow(window);
    if (isSo) windows.add(window);
    else windows.delete(window);
  }

  return { windows: windows as ReadonlySet<ShellWindow>, hear };
}
