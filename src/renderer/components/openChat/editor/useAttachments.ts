import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { WeighedFile } from "../../../../bridge/hostRequests.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { toast } from "../../../lib/appHelper.ts";
import type { Piece } from "../../../lib/content/content.ts";
import { filePiece, picturePiece } from "../../../lib/content/embeds.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { selector } from "../../../lib/filedialog.ts";
import { pathOfFile } from "../../../lib/files.ts";
import { createLocalMsg } from "../../../lib/message/notices.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { type Shape, shapeOf } from "./attachments.ts";
import type { InsertSoon } from "./useInsertions.ts";

/** Reads pictures and files and inserts them into the text box. */
export function useAttachments(insertSoon: InsertSoon) {
  const store = useMessage();

  let hasToldOfMoving = false;

  /** Makes pictures of those files that can be sent as pictures, and cards of the others. */
  async function piecesOf(
    paths: string[],
    conversation: ConversationRecord | undefined,
    { isQuiet = false } = {},
  ): Promise<Piece[]> {
    const files = await weigh(paths);
    if (!conversation) return files.map(cardOf);
    const shapes = files.map((file) => shapeOf(file, isExternalConv(conversation)));
    if (!isQuiet) tell(shapes, conversation);
    return Promise.all(files.map((file, at) => (shapes[at]?.isPicture ? pictureOf(file.path) : cardOf(file))));
  }

  /** Says why pictures are sent as files. For animated pictures this is only said once. */
  function tell(shapes: Shape[], { conversationId }: ConversationRecord): void {
    const told = shapes.filter(({ isMoving }) => !(isMoving && hasToldOfMoving));
    hasToldOfMoving ||= shapes.some(({ isMoving }) => isMoving);
    const notices = new Set(told.flatMap(({ notice }) => notice ?? []));
    const line = { conversationId, contentType: ContentType.kContentTextControl };
    store.addLocalControlMessages([...notices].map((controlContent) => createLocalMsg({ ...line, controlContent })));
  }

  /** `otherwise`: the text that is used if one of the paths does not exist. */
  async function readPaths(paths: string[], otherwise: string, conversation: ConversationRecord | undefined) {
    const isText = otherwise && (await ipcInvoke("look_at_files", paths)).length < paths.length;
    return isText ? [{ insert: otherwise }] : piecesOf(paths, conversation);
  }

  /**
   * Reads pasted or dropped files, which have a path, or pictures, which may have none. `isQuiet` leaves out the
   * notices.
   */
  async function readFiles(files: File[], conversation?: ConversationRecord, manner?: { isQuiet: boolean }) {
    const paths = await Promise.all(files.map(pathOfFile));
    if (paths.every(Boolean)) return piecesOf(paths, conversation, manner);
    return Promise.all(files.map(async (picture) => pictureOf(await dataAddress(picture))));
  }

  return {
    conversationNow: () => store.currentConversation,
    readPaths,
    readFiles,

    /** Inserts the files at the present place of the cursor. `find` answers no paths if there is nothing to insert. */
    insertPaths(find: () => Promise<string[]>, conversation: ConversationRecord | undefined): void {
      insertSoon(async () => {
        const paths = await find();
        return paths.length > 0 ? readPaths(paths, "", conversation) : [];
      }, conversation?.conversationId);
    },

    insertLogs(): void {
      toast(t("日志生成中"));
      insertSoon(async () => {
        const path = await ipcInvoke("packLogs").catch(() => undefined);
        toast(path ? t("日志生成成功") : t("日志生成失败"));
        return path ? (await weigh([path])).map(cardOf) : [];
      });
    },

    async choose(kind: "picture" | "file"): Promise<void> {
      // Another one may be open before the person has chosen.
      const conversation = store.currentConversation;
      const paths = await selector(kind === "picture").catch(() => []); // the dialog was cancelled
      if (paths.length === 0) return;
      await insertSoon(
        async () => (kind === "file" ? (await weigh(paths)).map(cardOf) : piecesOf(paths, conversation)),
        conversation?.conversationId,
      );
    },
  };
}

/**
 * The size of a folder is not counted for longer. The files are only stored in the draft once they are in the text box,
 * and would be lost if the program ended before.
 */
const LONGEST_WEIGHING_MS = 200;

async function weigh(paths: string[]): Promise<WeighedFile[]> {
  const files = await ipcInvoke("weigh_files", paths, LONGEST_WEIGHING_MS);
  if (files.length === 0) throw new Error("None of the files is there");
  return files;
}

async function pictureOf(source: string): Promise<Piece> {
  return picturePiece(await ipcInvoke("keep_picture", source));
}

function cardOf({ path, size, isFolder, isLarger }: WeighedFile): Piece {
  const name = path.split("/").findLast(Boolean) ?? path;
  return filePiece({ name, path, isFolder, size: isLarger ? undefined : size });
}

function dataAddress(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
