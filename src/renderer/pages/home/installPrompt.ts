import type { VersionData } from "../../../bridge/update.ts";
import type { StoredValues } from "../../lib/kvname.ts";
import * as kvtool from "../../lib/kvtool.ts";
import { isForced } from "../../lib/updateHelper.ts";

type PromptRecord = StoredValues["lastInstallDialogData"];

const MOST_PROMPTS = 3;

/** Whether to ask about an update now: at once, and at most twice more on other days. For a required update always. */
export async function mayPrompt(offer: VersionData, isToldAnew: boolean): Promise<boolean> {
  return isForced(offer) || (await nextRecord(offer, isToldAnew)) !== undefined;
}

export async function countPrompt(offer: VersionData, isToldAnew: boolean): Promise<void> {
  const record = isForced(offer) ? undefined : await nextRecord(offer, isToldAnew);
  if (record) await kvtool.set("lastInstallDialogData", record);
}

/** `isToldAnew`: the organisation wants everybody to be told again, so the count starts anew. */
async function nextRecord({ version }: VersionData, isToldAnew: boolean): Promise<PromptRecord | undefined> {
  const last = (await kvtool.get("lastInstallDialogData")) || undefined;
  const date = Date.now();
  if (isToldAnew) return { lastShowVersion: version, showCount: MOST_PROMPTS, date };
  if (last?.lastShowVersion !== version) return { lastShowVersion: version, showCount: MOST_PROMPTS - 1, date };

  const { showCount } = last;
  const wasToday = new Date(last.date).toDateString() === new Date(date).toDateString();
  if (showCount <= 0 || (showCount !== MOST_PROMPTS && wasToday)) return undefined;
  return { lastShowVersion: version, showCount: showCount - 1, date };
}
