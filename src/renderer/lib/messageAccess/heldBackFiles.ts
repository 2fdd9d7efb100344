import { error } from "../log.ts";
import { getItem, setItem } from "../userSetting.ts";

/** The oldest ones are forgotten, and asked about once more. */
const MOST = 500;

let noting: Promise<unknown> = Promise.resolve();

/**
 * Notes that the safety check has stopped a download. Without this the file would be downloaded unasked, and the person
 * asked about it, each time its chat is opened.
 */
export function noteHeldBack(fileId: string): void {
  noting = noting.then(() => note(fileId)).catch((cause) => error(`[check] ${cause}`));
}

async function note(fileId: string): Promise<void> {
  const known = (await getItem("heldBackFiles", true)) ?? [];
  if (!known.includes(fileId)) await setItem("heldBackFiles", [...known, fileId].slice(-MOST));
}

export async function isHeldBack(fileId: string): Promise<boolean> {
  await noting;
  const known = await getItem("heldBackFiles").catch(() => undefined); // files still come without settings
  return known?.includes(fileId) ?? false;
}
