import { type RemoteInput, startRemoteInput } from "../shell/remoteInput.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { NativeBridge } from "./nativeBridge.ts";

/** Somebody else uses this computer for as long as the bar that says so is to be seen, and no longer. */
export function serveRemoteInput({ heed }: Pick<NativeBridge, "heed">) {
  const inputs = new Map<ShellWindow, RemoteInput>();

  // What the engine refuses came from nobody who may, or not in the right form.
  heed("media/operations", ({ operations, picture }, { code }, bar) => {
    if (code === 0 && bar.isVisible()) inputs.get(bar)?.play(operations, picture);
  });
  heed("media/report", ({ connections = [] }, _, bar) => {
    if (connections.some(({ state }) => state !== "good")) inputs.get(bar)?.letGo();
  });

  return {
    /** From now on this bar stands for a session. */
    follow(bar: ShellWindow): void {
      const input = startRemoteInput();
      inputs.set(bar, input);
      bar.once("closed", () => {
        inputs.delete(bar);
        input.end();
      });
    },
  };
}
