/*
 * Makes pieces for the text box out of file paths and picture data. Both ways in hand `insertSoon`
 * an async function that resolves to the pieces, so the slow work with the host happens inside it.
 * Paths are looked up first, then sorted by `shapeOf` into pictures and cards, with notices for
 * the conversation where a picture goes as a file. `choose` is the file dialog in front of
 * `insertPaths`.
 */
import type { FoundFile } from "../../../../bridge/hostRequests.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import type { Piece } from "../../../lib/content/content.ts";
import { filePiece, picturePiece } from "../../../lib/content/embeds.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { selector } from "../../../lib/filedialog.ts";
import { createLocalMsg } from "../../../lib/messageTool/notices.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { shapeOf } from "./attachments.ts";
import type { InsertSoon } from "./useInsertions.ts";

/** Pictures and files on their way into the text box. */
export function useAttachments(insertSoon: InsertSoon) {
  const store = useMessage();

  /** `otherwise`: what stands there instead, unless all of them exist. */
  function insertPaths(paths: string[], { asFiles = false, otherwise = "" } = {}): Promise<void> {
    // Read before any waiting: another conversation may be open by the time the files are known,
    // and the limits and notices belong to this one.
    const conversation = store.currentConversation;
    return insertSoon(async () => {
      const found = await ipcInvoke("look_at_files", paths);
      // If one of two paths is missing, the text goes in instead of both; without such a text the
      // one that was found goes in alone.
      if (otherwise && found.length < paths.length) return [{ insert: otherwise }];
      if (found.length === 0) throw new Error("None of the files is there");
      // A single folder among them has all the paths weighed, since the sizes on the cards come
      // from this answer.
      const files = found.some(({ isFolder }) => isFolder) ? await ipcInvoke("weigh_files", paths) : found;
      // Files chosen as files skip the size rules, and so bring no notices.
      if (asFiles || !conversation) return files.map(cardOf);

      const shapes = files.map((file) => shapeOf(file, isExternalConv(conversation)));
      const line = { conversationId: conversation.conversationId, contentType: ContentType.kContentTextControl };
      // Three pictures over the same limit give one notice, not three.
      const notices = new Set(shapes.flatMap(({ notice }) => notice ?? []));
      store.addLocalControlMessages([...notices].map((controlContent) => createLocalMsg({ ...line, controlContent })));
      return Promise.all(
        files.map((file, at) => (shapes[at]?.isPicture ? pictureOf(file.path, file.size) : cardOf(file))),
      );
    });
  }

  return {
    insertPaths,
    /** From the clipboard, or dropped. */
    insertPictures: (pictures: File[]): Promise<void> =>
      insertSoon(() => Promise.all(pictures.map(async (picture) => pictureOf(await dataAddress(picture))))),
    async choose(kind: "picture" | "file"): Promise<void> {
      const paths = await selector(kind === "picture").catch(() => []); // somebody has changed their mind
      if (paths.length > 0) await insertPaths(paths, { asFiles: kind === "file" });
    },
  };
}

async function pictureOf(source: string, size?: number): Promise<Piece> {
  return picturePiece(await ipcInvoke("keep_picture", source), size);
}

/**
 * Empty parts are skipped, so "/home/photos/" is named "photos"; "/" has no other part and keeps
 * its path as the name.
 */
function cardOf({ path, size }: FoundFile): Piece {
  return filePiece({ name: path.split("/").findLast(Boolean) ?? path, size, path });
}

/**
 * One file that can't be read rejects, and with it the `Promise.all` in `insertPictures`: no
 * pieces come of that batch.
 */
function dataAddress(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
