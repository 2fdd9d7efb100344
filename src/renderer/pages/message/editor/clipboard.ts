import { type Content, type Piece, plainTextOf } from "../../../lib/content/content.ts";
import type { Box } from "./box.ts";

/** Stands on the clipboard beside the plain text, and only as long as nothing else was copied. */
const OWN_TYPE = "application/x-kelvo-copy";

/** What was copied stays here: nobody else can hand us content with files of this machine in it. */
let copied: { key: string; content: Content } | undefined;

interface PasteActions {
  insertPictures(pictures: File[]): void;
  insertPaths(paths: string[]): void;
}

/** Copies are whole: pictures, files, faces and mentions come along to other chats, words to other programs. */
export function listenToClipboard(box: Box, { insertPictures, insertPaths }: PasteActions): void {
  const { quill } = box;

  function copy(event: ClipboardEvent): void {
    const range = quill.getSelection();
    if (!range?.length || !event.clipboardData) return;
    copied = { key: crypto.randomUUID(), content: box.read(range) };
    event.clipboardData.setData("text/plain", plainTextOf(copied.content));
    event.clipboardData.setData(OWN_TYPE, copied.key);
    event.preventDefault();
    if (event.type === "cut") box.insert([]);
  }

  function paste(event: ClipboardEvent): void {
    const { clipboardData } = event;
    if (!clipboardData) return;
    event.preventDefault();
    const isOwn = copied && clipboardData.getData(OWN_TYPE) === copied.key;
    const text = cleanText(clipboardData.getData("text/plain"));
    const files = [...clipboardData.files];
    const paths = files.length > 0 ? pathsIn(text) : [];
    if (copied && isOwn) box.insert(copied.content.ops);
    else if (paths.length > 0) insertPaths(paths);
    // Office programs add a picture of the text.
    else if (text) box.insert(asPieces(text));
    else insertPictures(files.filter(({ type }) => type.startsWith("image/")));
  }

  const { container } = quill;
  container.addEventListener("copy", copy, { capture: true });
  container.addEventListener("cut", copy, { capture: true });
  container.addEventListener("paste", paste, { capture: true });
}

const asPieces = (insert: string): Piece[] => [{ insert }];

export function cleanText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terminals leave them behind
  const invisible = /\u001b\[[\d;]*m|[\0-\u0008\u000b-\u001f\u007f\ufeff]/g;
  return text.replace(/\r\n?/g, "\n").replace(invisible, "").replaceAll("\u00a0", " ");
}

/** File managers put the files' places beside them. */
export function pathsIn(text: string): string[] {
  const paths = text.split("\n").filter(Boolean).map(pathOf);
  return paths.every((path) => path.startsWith("/")) ? paths : [];
}

function pathOf(line: string): string {
  try {
    return line.startsWith("file://") ? decodeURIComponent(line.slice("file://".length)) : line;
  } catch {
    return line;
  }
}
