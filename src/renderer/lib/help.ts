import { request } from "../../bridge/ipcBridge.ts";
import { openUrl } from "./links/clicks.ts";

/** The organisation's page for questions and complaints. */
export async function openHelp(): Promise<void> {
  const { url } = await request("profile/HelpfeedbackUrl");
  if (url) openUrl(url);
}
