import type { Bounds } from "../../bridge/geometry.ts";
import {
  ipcGetGlobalAttr,
  ipcInvoke,
  ipcInvokeCurrentWindow,
  ipcInvokeSync,
  ipcSetGlobalAttr,
} from "../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { crosssNetworkManager } from "../lib/crossNetwork.ts";
import { driveCardOf } from "../lib/drive/clipboard.ts";
import { relativeToAbsolute } from "../lib/filePathUtil.ts";
import { error } from "../lib/log.ts";
import { getMessageFileLocalPath } from "../lib/message/files.ts";
import { isImageMsg, isTextMsg } from "../lib/message/kinds.ts";
import { placeRequestOf } from "../lib/messageAccess/files.ts";
import { hasFaces } from "./selectedWords.ts";
import { asOne } from "./severalMessages.ts";

/*
 * Messages that are dragged, from any of our windows to the text box. The drag itself only names them: what it carries
 * can be had, and made up, by other programs.
 */

const MESSAGE = "application/x-kelvo-message";
/** Marks what is dragged out of a text box. */
const OF_TEXT_BOX = "application/x-kelvo-text";

/** A blocked file cannot be dragged. An expired one can: when it is dropped, the person learns that it is gone. */
export function dragMessage(event: DragEvent, message: PageMessage): void {
  const { target, dataTransfer } = event;
  // Links and selected words are dragged by the browser itself.
  if (!dataTransfer || !(target instanceof Element) || target.getAttribute("draggable") !== "true") return;
  if (message.checkFileResultType || crosssNetworkManager.checkIsLimitedInCache({ message })) {
    event.preventDefault();
    return;
  }
  // Of a large picture the list shows a small copy.
  const path = isImageMsg(message) ? message.fileLocalPath : placeNow(message);
  carry(event, { [MESSAGE]: keep(message) }, path);
}

function placeNow(message: PageMessage): string {
  const asked = placeRequestOf(message);
  return asked ? ipcInvokeSync("place_of_message_file", asked.fileId) : getMessageFileLocalPath(message);
}

/** Drags all selected messages when one of them is dragged. Other programs get their words. */
export function dragMessages(event: DragEvent, messages: readonly PageMessage[]): void {
  const { target, dataTransfer } = event;
  if (!dataTransfer || !(target instanceof Element) || target.getAttribute("draggable") !== "true") return;
  event.stopPropagation();
  const record = asOne(messages);
  if (!record) {
    event.preventDefault();
    return;
  }
  const texts = messages.filter((message) => isTextMsg(message) && !message.isNetworkLimited);
  dataTransfer.setData("text/plain", texts.map(({ originalStr = "" }) => `${originalStr}\n`).join(""));
  carry(event, { [MESSAGE]: keep(record) });
}

/** Keeps the message until it is dropped. Answers the number by which the drag names it. */
function keep(message: PageMessage): string {
  const draggingId = Date.now();
  ipcSetGlobalAttr("dragdrop", {
    isDragDropInApp: true,
    isFromEditor: false,
    dragPayload: message,
    draggingId,
    fromConvId: message.conversationId,
    isFileExpired: message.isFileExpired === true,
  });
  return String(draggingId);
}

/** `path`: where the dragged file lies, if it is one. */
export function dragOutOfTextBox(event: DragEvent, path?: string): void {
  carry(event, { [OF_TEXT_BOX]: "" }, path);
}

/** The host drags a file that lies on this machine, because only the host can hand files to other programs. */
function carry(event: DragEvent, marks: Record<string, string>, path = ""): void {
  const file = relativeToAbsolute(path);
  const [found] = file ? ipcInvokeSync("look_at_files", [file]) : [];
  if (found && !found.isFolder) {
    event.preventDefault();
    const rect = seenPartOf(event.target as Element);
    ipcInvoke("ondragstart", { file, rect, marks }).catch((cause) => error(`[ondragstart] ${cause}`));
  } else for (const [type, text] of Object.entries(marks)) event.dataTransfer?.setData(type, text);
}

/** The part of an element that is in sight, without what its list cuts off above and below. */
function seenPartOf(element: Element): Bounds {
  const { x, width, top, bottom } = element.getBoundingClientRect();
  let list = element.parentElement;
  while (list && !["auto", "scroll"].includes(getComputedStyle(list).overflowY)) list = list.parentElement;
  const edge = (list ?? document.documentElement).getBoundingClientRect();
  const y = Math.max(top, edge.top);
  return { x, y, width, height: Math.min(bottom, edge.bottom) - y };
}

export const isOfTextBox = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes(OF_TEXT_BOX) ?? false;

/** What was dropped. The browser hands it out only during the event. */
export interface Dropped {
  /** The number of a dragged message. */
  draggingId: number;
  files: File[];
  text: string;
  /** Faces stand in the text by their names. */
  hasFaces: boolean;
  /** The card of a file in the drive. */
  driveCard: string;
}

export function readDrop(event: DragEvent): Dropped {
  event.preventDefault();
  // Whoever drops something from another program wants to write on in this window.
  ipcInvokeCurrentWindow("focus");
  const data = event.dataTransfer;
  return {
    draggingId: Number(data?.getData(MESSAGE)),
    files: [...(data?.files ?? [])],
    text: data?.getData("text/plain") ?? "",
    hasFaces: hasFaces(data),
    driveCard: driveCardOf(data, true),
  };
}

/** The dragged message. Nothing when something else has been dragged since. */
export async function droppedMessage(id: number): Promise<PageMessage | undefined> {
  const { draggingId, dragPayload } = await ipcGetGlobalAttr("dragdrop");
  return draggingId === id && dragPayload ? dragPayload : undefined;
}
