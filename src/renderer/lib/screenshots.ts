import { ipcOnce, ipcSend } from "../../bridge/pageHelpers.ts";
import { toast } from "./appHelper.ts";
import { t } from "./translator.ts";

interface Screenshot {
  path: string;
  /** Else somebody was busy in another program, and wants to paste it there. */
  isForChat: boolean;
}

let isRunning = false;

/** Has somebody choose a part of the screen. Nothing: they wanted none, or are choosing one already. */
export async function takeScreenshot(hidesWindow: boolean): Promise<Screenshot | undefined> {
  if (isRunning) return undefined;
  isRunning = true;
  ipcSend("SCREENSHOT::START", hidesWindow);
  const [path, isForChat, hasFailed] = await new Promise<[string, boolean, boolean]>((resolve) =>
    ipcOnce("screenShot", (...result) => resolve(result)),
  );
  isRunning = false;
  if (hasFailed) toast(t("截图失败，请重试"));
  return path ? { path, isForChat } : undefined;
}
