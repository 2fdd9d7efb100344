import { ipcOnce, ipcSend } from "../../bridge/pageHelpers.ts";
import type { ScreenshotMessages } from "../../bridge/screenshots.ts";
import type { WindowMessages } from "../../bridge/windowMessages.ts";
import { toast } from "./appHelper.ts";

interface Screenshot {
  path: string;
  /** Else somebody was busy in another program, and wants to paste it there. */
  isForChat: boolean;
}

let isRunning = false;

/** The text box of the open chat, which wants what is taken by the key. Without one it is on the clipboard alone. */
let taker: (() => unknown) | undefined;

export function setTaker(take: typeof taker): void {
  taker = take;
}

/** For the key that works in every program. */
export function takeByKey(): void {
  if (taker) taker();
  else takeScreenshot("usual");
}

/** Has somebody choose a part of the screen. Nothing: they wanted none, or are choosing one already. */
export async function takeScreenshot(
  manner: ScreenshotMessages["SCREENSHOT::START"][0],
): Promise<Screenshot | undefined> {
  if (isRunning) return undefined;
  isRunning = true;
  ipcSend("SCREENSHOT::START", manner);
  const [path, isForChat, fault] = await new Promise<WindowMessages["screenShot"]>((resolve) =>
    ipcOnce("screenShot", (...result) => resolve(result)),
  );
  isRunning = false;
  if (fault) toast(fault);
  return path ? { path, isForChat } : undefined;
}
