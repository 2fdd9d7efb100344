import type { NotaroDocItem } from "../../../bridge/drive.ts";
import { requestInTime } from "../requestInTime.ts";

/** The drive's program puts its cards there under types of its own. */
const COPIED = "mvdriveCardUrl";
const DRAGGED = "mvdriveDragCardUrl";
const BEGINNING = "mvdrive";

interface DriveContent {
  documents?: NotaroDocItem[];
  files?: { fileId: string }[];
}

/** Empty when it comes from elsewhere. Pages can read what is pasted or dropped only while the event lasts. */
export function driveCardOf(given: DataTransfer | null, isDrag = false): string {
  const text = given?.getData(isDrag ? DRAGGED : COPIED) ?? "";
  return text.startsWith(BEGINNING) ? text : "";
}

/** What such a text stands for. */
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
