import { onScopeDispose } from "vue";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { embed } from "../../../lib/content/content.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { selector } from "../../../lib/filedialog.ts";
import { error } from "../../../lib/log.ts";
import { createLocalMsg } from "../../../lib/messageTool/notices.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { shapeOf } from "./attachments.ts";
import type { Box } from "./box.ts";

/** Pictures and files on their way into the text box. */
export function useAttachments(box: () => Box | undefined) {
  const store = useMessage();
  let last = Promise.resolve();
  let waiting = 0;
  let isGone = false;
  onScopeDispose(() => {
    isGone = true;
  });

  /** One after the other, in the order in which they were chosen, and only into the conversation they were meant for. */
  function inTurn(read: () => Promise<Parameters<Box["insert"]>[0]>): Promise<void> {
    const id = store.currentConversationId;
    waiting += 1;
    last = last.then(async () => {
      try {
        const pieces = await read();
        if (!isGone && store.currentConversationId === id && pieces.length > 0) box()?.insert(pieces);
      } catch (cause) {
        error(`[editor] ${cause instanceof Error ? cause.message : cause}`);
      }
      waiting -= 1;
    });
    return last;
  }

  async function pictureOf(source: string, type: "normal" | "small") {
    const url = await ipcInvoke("keep_picture", source);
    return embed("image", { contentType: String(ContentType.CONTENT_IMAGEE), alt: "alt", src: url, url, type });
  }

  function fileOf(path: string, size: number) {
    const title = path.slice(path.lastIndexOf("/") + 1);
    return embed("file", { contentType: String(ContentType.CONTENT_FILE), title, size: String(size), url: path });
  }

  function insertPaths(paths: string[], { asFiles = false } = {}): Promise<void> {
    const conversation = store.currentConversation;
    return inTurn(async () => {
      const files = (await ipcInvoke("look_at_files", paths)).filter(({ isFolder }) => !isFolder);
      const shapes = files.map((file) =>
        asFiles ? { as: "file" as const } : shapeOf(file, isExternalConv(conversation)),
      );
      const notices = new Set(shapes.flatMap((shape) => ("notice" in shape && shape.notice) || []));
      if (conversation) {
        const { conversationId } = conversation;
        const contentType = ContentType.kContentTextControl;
        store.addLocalControlMessages(
          [...notices].map((controlContent) => createLocalMsg({ conversationId, contentType, controlContent })),
        );
      }
      return Promise.all(
        files.map(({ path, size }, at) => {
          const as = shapes[at]?.as;
          return as === "file" ? fileOf(path, size) : pictureOf(path, as === "small picture" ? "small" : "normal");
        }),
      );
    });
  }

  return {
    insertPaths,
    /** From the clipboard. */
    insertPictures: (pictures: File[]): Promise<void> =>
      inTurn(() => Promise.all(pictures.map(async (picture) => pictureOf(await dataAddress(picture), "normal")))),
    async choose(kind: "picture" | "file"): Promise<void> {
      const paths = await selector(kind === "picture").catch(() => []); // somebody has changed their mind
      if (paths.length > 0) await insertPaths(paths, { asFiles: kind === "file" });
    },
    isBusy: (): boolean => waiting > 0,
    settled: (): Promise<void> => last,
  };
}

function dataAddress(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
