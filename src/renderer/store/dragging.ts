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
import { hasFaces } from "./selectedWords.ts";
import { asOne } from "./severalMessages.ts";

/*
 * Messages that are dragged, from any of our windows to the text box. The drag itself only names them: what it carries
 * can be had, and made up, by other programs.
 */

const MESSAGE = "application/x-kelvo-message";
/** What the text box is left with goes nowhere else. */
const OF_TEXT_BOX = "application/x-kelvo-text";

/** A blocked file stays where it is. An expired one can be dragged, to learn by its drop that it is gone. */
export function dragMessage(event: DragEvent, message: PageMessage): void {
  const { target, dataTransfer } = event;
  // Links and selected words go by themselves.
  if (!dataTransfer || !(target instanceof Element) || target.getAttribute("draggable") !== "true") return;
  if (message.checkFileResultType || crosssNetworkManager.checkIsLimitedInCache({ message })) {
    event.preventDefault();
    return;
  }
  // Of a large picture the list shows a small copy.
  const path = isImageMsg(message) ? message.fileLocalPath : getMessageFileLocalPath(message);
  carry(event, { [MESSAGE]: keep(message) }, path);
}

/** All that are picked, by one of them. Other programs take their words. */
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

/** For whoever it is dropped on. Gives the name by which the drag knows it. */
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

/** `path`: of a file that it stands for. */
export function dragOutOfTextBox(event: DragEvent, path?: string): void {
  carry(event, { [OF_TEXT_BOX]: "" }, path);
}

/** A file that lies on this machine is carried by the host: then it can also be dropped on other programs. */
function carry(event: DragEvent, marks: Record<string, string>, path = ""): void {
  const file = relativeToAbsolute(path);
  const [found] = file ? ipcInvokeSync("look_at_files", [file]) : [];
  if (found && !found.isFolder) {
    event.preventDefault();
    const rect = seenPartOf(event.target as Element);
    ipcInvoke("ondragstart", { file, rect, marks }).catch((cause) => error(`[ondragstart] ${cause}`));
  } else for (const [type, text] of Object.entries(marks)) event.dataTransfer?.setData(type, text);
}

/** Without what its list cuts off above and below. */
function seenPartOf(element: Element): Bounds {
  const { x, width, top, bottom } = element.getBoundingClientRect();
  let list = element.parentElement;
  while (list && !["auto", "scroll"].includes(getComputedStyle(list).overflowY)) list = list.parentElement;
  const edge = (list ?? document.documentElement).getBoundingClientRect();
  const y = Math.max(top, edge.top);
  return { x, y, width, height: Math.min(bottom, edge.bottom) - y };
}

export const isOfTextBox = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes(OF_TEXT_BOX) ?? false;

/** The browser gives it away only while the event lasts. */
export interface Dropped {
  /** Names a message of ours. */
  draggingId: number;
  files: File[];
  text: string;
  /** The text names faces. */
  hasFaces: boolean;
  /** Of something that lies in the drive. */
  driveCard: string;
}

export function readDrop(event: DragEvent): Dropped {
  event.preventDefault();
  // What comes from another program comes for somebody who goes on writing here.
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

/** Nothing when something else has been dragged since. */
export async function droppedMessage(id: number): Promise<PageMessage | undefined> {
  const { draggingId, dragPayload } = await ipcGetGlobalAttr("dragdrop");
  return draggingId === id && dragPayload ? dragPayload : undefined;
}
