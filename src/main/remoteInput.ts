import { type RemoteInput, startRemoteInput } from "../shell/remoteInput.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { sharedObject } from "./sharedObject.ts";

/**
 * Carries out the pointer and keyboard input of a remote session on this computer, but only while the bar is open that
 * tells the person about it.
 */
export function serveRemoteInput({ onPageCommand, addonInvoke }: Pick<NativeBridge, "onPageCommand" | "addonInvoke">) {
  const inputs = new Map<ShellWindow, RemoteInput>();

  // The engine refuses input that is malformed or comes from somebody without permission.
  onPageCommand("media/operations", ({ operations, picture }, { code }, bar) => {
    if (code === 0 && bar.isVisible()) inputs.get(bar)?.play(operations, picture);
  });
  onPageCommand("media/report", ({ connections = [] }, _, bar) => {
    if (connections.some(({ state }) => state !== "good")) inputs.get(bar)?.letGo();
  });

  return {
    /** Accepts input for the session of this bar until the bar closes. */
    follow(bar: ShellWindow): void {
      const input = startRemoteInput((consent) => {
        for (const window of [bar, sharedObject.mainWindow]) window?.send("remoteInputConsent", consent);
        if (consent === "refused") addonInvoke("media/report", { isOnlyShown: true });
      });
      inputs.set(bar, input);
      bar.once("closed", () => {
        inputs.delete(bar);
        input.end();
      });
    },
  };
}
