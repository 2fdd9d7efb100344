import { ipcOnce, ipcSend } from "../../bridge/pageHelpers.ts";
import type { ScreenshotMessages } from "../../bridge/screenshots.ts";
import type { WindowMessages } from "../../bridge/windowMessages.ts";
import { toast } from "./appHelper.ts";
import { hasAsked } from "./lastDone.ts";

interface Screenshot {
  path: string;
  /** False when another program was used before: then the picture is only on the clipboard, to be pasted there. */
  isForChat: boolean;
}

let isRunning = false;

/**
 * Called for a screenshot by key while a chat is open, whose text box gets the picture. Otherwise it is only on the
 * clipboard.
 */
let taker: (() => unknown) | undefined;

export function setTaker(take: typeof taker): void {
  taker = take;
}

/** Called for the key that works in every program. */
export function takeByKey(): void {
  if (taker) taker();
  else takeScreenshot("usual");
}

/**
 * Lets the person choose a part of the screen. Answers nothing when they cancel, or when a screenshot is running
 * already.
 */
export async function takeScreenshot(
  manner: ScreenshotMessages["SCREENSHOT::START"][0],
): Promise<Screenshot | undefined> {
  hasAsked(); // whoever clicks again because nothing has come yet has not gone back to the text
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
