import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { type Content, openEmbed, type Piece, plainTextOf } from "../../../lib/content/content.ts";
import { piecesOfSpokenText } from "../../../lib/content/richText.ts";
import { driveCardOf } from "../../../lib/drive/clipboard.ts";
import { relativeToAbsolute } from "../../../lib/filePathUtil.ts";
import { error } from "../../../lib/log.ts";
import { getFileLocalPathFromMsg } from "../../../lib/message/files.ts";
import { withoutRecalled } from "../../../lib/messageAccess/recalled.ts";
import { COPY_MARK, copiedMessage, copiedWithFile } from "../../../store/copying.ts";
import { hasFaces } from "../../../store/selectedWords.ts";
import type { Box } from "./box.ts";
import { piecesOfDriveCard } from "./driveCards.ts";
import { recordOf } from "./embedRecords.ts";
import type { useAttachments } from "./useAttachments.ts";
import type { InsertSoon } from "./useInsertions.ts";
import { piecesOfWhole } from "./wholeMessages.ts";

/**
 * The last copied content. It is kept in this page, and the clipboard only has its key, so that no other program can
 * make the page read files of this computer.
 */
let copied: Copied | undefined;
interface Copied {
  key: string;
  content: Content;
}

type Reading = Pick<ReturnType<typeof useAttachments>, "readFiles" | "readPaths">;
type PasteActions = { insertSoon: InsertSoon } & Reading & Pick<ReturnType<typeof useAttachments>, "conversationNow">;

/**
 * Copies keep pictures, files, emoji and mentions when they are pasted into a conversation. Other programs get the
 * text.
 */
export function listenToClipboard(box: Box, { insertSoon, conversationNow, ...reading }: PasteActions): void {
  const { quill } = box;

  function copy(event: ClipboardEvent): void {
    event.preventDefault();
    const range = quill.getSelection();
    if (!range?.length || !event.clipboardData) return;
    copied = { key: crypto.randomUUID(), content: box.read(range) };
    event.clipboardData.setData("text/plain", plainTextOf(copied.content));
    event.clipboardData.setData(COPY_MARK, copied.key);
    // After this event, because the browser then writes its own data to the clipboard and would replace the file.
    setTimeout(offerFile, 0, copied);
    if (event.type === "cut") box.insert([]);
  }

  function paste(event: ClipboardEvent): void {
    event.preventDefault();
    if (!event.clipboardData) return;
    const pasted = readPasted(event.clipboardData, conversationNow(), reading);
    if (typeof pasted === "function") insertSoon(pasted);
    else box.insert(pasted);
  }

  const { container } = quill;
  container.addEventListener("copy", copy, { capture: true });
  container.addEventListener("cut", copy, { capture: true });
  container.addEventListener("paste", paste, { capture: true });
}

/** Answers what was pasted into this conversation, or a function where reading it takes time. */
export function readPasted(
  given: DataTransfer,
  conversation: ConversationRecord | undefined,
  { readFiles, readPaths }: Reading,
): Piece[] | (() => Piece[] | Promise<Piece[]>) {
  const text = cleanText(given.getData("text/plain"));
  const paths = pathsIn(text);
  const files = [...given.files];
  const isOfMessage = hasFaces(given);
  const key = given.getData(COPY_MARK);
  const driveCard = driveCardOf(given);
  if (copied && key === copied.key) return copied.content.ops;
  if (key) return () => whole(copiedMessage(key), rest);
  if (driveCard) return () => ofDrive(driveCard, rest);
  if (!text && files.length === 1) return () => whole(copiedWithFile(files[0]!), rest);
  return text && paths.length === 0 ? words() : rest;

  function rest(): Piece[] | Promise<Piece[]> {
    if (paths.length > 0 && files.length === paths.length) return readFiles(files, conversation);
    if (paths.length > 0) return readPaths(paths, text.startsWith(FILE_MANAGER) ? "" : text, conversation);
    // Office programs add a picture of the copied text, which is ignored.
    if (text) return words();
    return files.length > 0 ? readFiles(files, conversation) : [];
  }

  function words(): Piece[] {
    return isOfMessage ? piecesOfSpokenText(text) : [{ insert: text }];
  }
}

/** Offers a picture or file that is copied alone to other programs. The browser could only give them its text. */
async function offerFile({ key, content: { ops } }: Copied): Promise<void> {
  const [only, more] = ops;
  if (!only || more || typeof only.insert === "string") return;
  const embed = openEmbed(only.insert);
  const { fileLocalPath } = recordOf(...embed);
  if (!fileLocalPath) return;
  await ipcInvoke("copy_file_to_clipboard", {
    file: relativeToAbsolute(fileLocalPath),
    marks: { [COPY_MARK]: key },
    isPicture: embed[0] === "image",
  }).catch((cause) => error(`[clipboard] other programs get no file, ${cause}`));
}

type Otherwise = () => Piece[] | Promise<Piece[]>;

/**
 * `otherwise`: reads what other programs get, if another client or program has copied it or the message itself cannot
 * be inserted, such as a picture in a format that cannot be sent.
 */
async function whole(copied: Promise<PageMessage | undefined>, otherwise: Otherwise): Promise<Piece[]> {
  const message = await copied;
  const isMeant = message && !(await isOwnTakenBack(message));
  const pieces = isMeant && (await piecesOfWhole(message).catch((cause) => error(`[clipboard] ${cause}`)));
  return pieces || otherwise();
}

/**
 * Whoever has sent a file to the wrong chat copies it, recalls it and pastes it in the right one: the file itself is on
 * the clipboard too. What somebody else has recalled is pasted by nobody.
 */
const isOwnTakenBack = async (message: PageMessage): Promise<boolean> =>
  message.isSelf === true && Boolean(getFileLocalPathFromMsg(message)) && !(await withoutRecalled(message));

/** `otherwise`: reads the text instead if the file or document cannot be used here. */
async function ofDrive(card: string, otherwise: Otherwise): Promise<Piece[]> {
  const pieces = await piecesOfDriveCard(card);
  return pieces.length > 0 ? pieces : otherwise();
}

export function cleanText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terminals leave them behind
  const invisible = /\u001b\[[\d;?]*[a-zA-Z]|[\0-\u0008\u000e-\u001f\u007f\ufeff]/g;
  return text
    .replace(/\r\n?|[\v\f\u2028\u2029]/g, "\n")
    .replace(invisible, "")
    .replaceAll("\u00a0", " ");
}

/** The first line of the text that some file managers copy. The second one says "copy" or "cut". */
const FILE_MANAGER = "x-special/nautilus-clipboard\n";

/**
 * The paths in a text, or none unless each line is one. Lines such as "/" or "//" count as text, although "/" is a
 * folder.
 */
export function pathsIn(text: string): string[] {
  const lines = text.split("\n").slice(text.startsWith(FILE_MANAGER) ? 2 : 0);
  const paths = lines.filter(Boolean).map(pathOf);
  return paths.every((path) => /^\/[^/]/.test(path)) ? paths : [];
}

function pathOf(line: string): string {
  try {
    return line.startsWith("file://") ? decodeURIComponent(line.slice("file://".length)) : line;
  } catch {
    return line;
  }
}
