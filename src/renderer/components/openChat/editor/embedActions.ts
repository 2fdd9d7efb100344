/*
 * Opens embeds of the text box by double click and gives files and videos a context menu. Both
 * listeners sit on the editor's container, look for the embed around the event's target and turn
 * its data into a message record. The functions that open, show or save a message's file then work
 * on that record.
 */
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { EmbedKind } from "../../../lib/content/content.ts";
import { type Item, showMenu } from "../../../lib/contextMenu.ts";
import { isFileExist } from "../../../lib/files.ts";
import { openFile, openOtherMsg, openWindowsImg } from "../../../lib/messageAccess/opening.ts";
import { t } from "../../../lib/translator.ts";
import { saveMsgAs, showMsgInFolder } from "../../../store/fileActions.ts";
import type { Box } from "./box.ts";
import { recordOf } from "./embedRecords.ts";
import { embedAt } from "./embeds.ts";

/** A double click on a picture or card in the text box opens it. Files also have a menu. */
export function listenToEmbeds({ quill }: Box): void {
  quill.container.addEventListener("dblclick", (event) => {
    const embed = embedAt(event.target);
    if (embed) open(embed.kind, recordOf(embed.kind, embed.data));
  });
  quill.container.addEventListener("contextmenu", (event) => {
    const embed = embedAt(event.target);
    // If more is selected, the menu is that of the selection.
    if (!embed || !isFile(embed.kind) || (quill.getSelection()?.length ?? 0) > 1) return;
    // Only reached for a file or video, so a right click elsewhere keeps its default. It has to
    // run before anything is awaited, which is why the menu is handed over as a promise.
    event.preventDefault();
    showMenu(fileMenu(recordOf(embed.kind, embed.data) as PageMessage));
  });
}

const isFile = (kind: EmbedKind) => kind === "file" || kind === "video";

/**
 * Kinds without a branch, such as mentions and emoji, ignore the double click.
 */
async function open(kind: EmbedKind, record: Partial<PageMessage>): Promise<void> {
  if (kind === "image") await openWindowsImg(record as PageMessage, false);
  else if (isFile(kind)) await openFile(record.fileLocalPath ?? "");
  else if (kind === "location" || kind === "forward") await openOtherMsg(record);
}

async function fileMenu(message: PageMessage): Promise<Item[]> {
  // Checked anew for each menu, because the file can disappear while its embed stays in the text
  // box. Cut, copy and paste do not depend on the result.
  const enabled = await isFileExist(message.fileLocalPath ?? "", false);
  return [
    { label: t("打开"), enabled, click: () => openFile(message.fileLocalPath ?? "") },
    { label: t("打开文件夹"), enabled, click: () => showMsgInFolder({ message }) },
    { label: t("剪切"), role: "cut" },
    { label: t("复制"), role: "copy" },
    { label: t("粘贴"), role: "paste" },
    { label: t("另存为..."), enabled, click: () => saveMsgAs({ message }) },
  ];
}
