import { type Content, type Piece, plainTextOf } from "../../../lib/content/content.ts";
import { piecesOfMarkup, piecesOfSpokenText } from "../../../lib/content/richText.ts";
import type { Box } from "./box.ts";

/** Stands on the clipboard beside the plain text, and only as long as nothing else was copied. */
const OWN_TYPE = "application/x-kelvo-copy";

/** What was copied stays here: nobody else can hand us content with files of this machine in it. */
let copied: { key: string; content: Content } | undefined;

interface PasteActions {
  insertFiles(files: File[]): void;
  insertPaths(paths: string[], otherwise: string): void;
}

/** Copies are whole: pictures, files, faces and mentions come along to other chats, words to other programs. */
export function listenToClipboard(box: Box, { insertFiles, insertPaths }: PasteActions): void {
  const { quill } = box;

  function copy(event: ClipboardEvent): void {
    event.preventDefault();
    const range = quill.getSelection();
    if (!range?.length || !event.clipboardData) return;
    copied = { key: crypto.randomUUID(), content: box.read(range) };
    event.clipboardData.setData("text/plain", plainTextOf(copied.content));
    event.clipboardData.setData(OWN_TYPE, copied.key);
    if (event.type === "cut") box.insert([]);
  }

  function take(given: DataTransfer, piecesOf: (text: string) => Piece[]): void {
    const text = cleanText(given.getData("text/plain"));
    const paths = pathsIn(text);
    const isOfFileManager = given.files.length > 0 || text.startsWith(FILE_MANAGER);
    if (copied && given.getData(OWN_TYPE) === copied.key) box.insert(copied.content.ops);
    else if (paths.length > 0) insertPaths(paths, isOfFileManager ? "" : text);
    // Office programs add a picture of the text.
    else if (text) box.insert(piecesOf(text));
    else if (given.files.length > 0) insertFiles([...given.files]);
  }

  function paste(event: ClipboardEvent): void {
    event.preventDefault();
    if (!event.clipboardData) return;
    const isOfMessage = event.clipboardData.getData("text/html").includes('class="message_item_emotion');
    take(event.clipboardData, isOfMessage ? piecesOfSpokenText : (insert) => [{ insert }]);
  }

  /** What is dragged out of the box itself stays where it is. */
  let isOwnDrag = false;

  function drop(event: DragEvent): void {
    event.preventDefault();
    // The box would make embeds of its own of dropped pictures.
    event.stopPropagation();
    if (isOwnDrag || !event.dataTransfer) return;
    box.moveCursorTo(event);
    take(event.dataTransfer, piecesOfMarkup);
  }

  const { container } = quill;
  container.addEventListener("copy", copy, { capture: true });
  container.addEventListener("cut", copy, { capture: true });
  container.addEventListener("paste", paste, { capture: true });
  container.addEventListener("drop", drop, { capture: true });
  for (const name of ["dragstart", "dragend"]) {
    container.addEventListener(name, () => {
      isOwnDrag = name === "dragstart";
    });
  }
}

export function cleanText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terminals leave them behind
  const invisible = /\u001b\[[\d;?]*[a-zA-Z]|[\0-\u0008\u000e-\u001f\u007f\ufeff]/g;
  return text
    .replace(/\r\n?|[\v\f\u2028\u2029]/g, "\n")
    .replace(invisible, "")
    .replaceAll("\u00a0", " ");
}

/** With this line, and a second one that says "copy" or "cut", some file managers begin their text. */
const FILE_MANAGER = "x-special/nautilus-clipboard\n";

/** None unless each line is one. Slashes alone are signs, though a folder has that name. */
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
