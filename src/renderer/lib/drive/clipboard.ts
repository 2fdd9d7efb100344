import type { NotaroDocItem } from "../../../bridge/drive.ts";
import { requestInTime } from "../requestInTime.ts";

/** The types under which the drive's program puts its cards on the clipboard. */
const COPIED = "mvdriveCardUrl";
const DRAGGED = "mvdriveDragCardUrl";
const BEGINNING = "mvdrive";

interface DriveContent {
  documents?: NotaroDocItem[];
  files?: { fileId: string }[];
}

/** The copied card, or an empty text when something else was copied. Only readable during the event. */
export function driveCardOf(given: DataTransfer | null, isDrag = false): string {
  const text = given?.getData(isDrag ? DRAGGED : COPIED) ?? "";
  return text.startsWith(BEGINNING) ? text : "";
}

/** The files and documents in such a text. */
export async function getClipboardMessageFromCaboraApp(text: string): Promise<DriveContent> {
  if (!text.startsWith(BEGINNING)) return {};
  const { code, message } = await requestInTime("cabora/parseClipboradMessage", { clipboradMessage: text });
  if (code !== 0) return {};
  try {
    return JSON.parse(message ?? "") ?? {};
  } catch {
    return {};
  }
}
