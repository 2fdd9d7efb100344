import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { PageFile, PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { crosssNetworkManager } from "../../../lib/crossNetwork.ts";
import { isImageMsg, isVideoMsg } from "../../../lib/message/kinds.ts";
import { findCardPictures } from "../../../lib/messageTool/cardPictures.ts";
import {
  autoDownloadLimit,
  fileIdOf,
  ipcGetCachedFile,
  ipcGetConversationFiles,
} from "../../../lib/messageTool/files.ts";
import { getMessagesByIds } from "../../../lib/messageTool/messages.ts";
import { findPicture } from "../../../lib/messageTool/pictures.ts";
import { processMessages } from "../../../lib/messageTool/processing.ts";
import { currentViewer } from "../../viewer.ts";
import type { DownloadActions } from "./downloading.ts";
import type { UpdateActions } from "./updates.ts";

/** A conversation's files and pictures as lists of their own. */
export function fileListActions({ beforeUpdateFile }: UpdateActions, { ipcDownloadFile }: DownloadActions) {
  /** The entries with all that their messages tell. Those whose message is gone are left out. */
  async function processFiles(files: PageFile[]): Promise<PageFile[]> {
    const records = await getMessagesByIds(files.map(({ messageId }) => messageId));
    const messages = await processMessages(records, currentViewer(), { source: MessageSource.history });
    return files.flatMap((file) => {
      const message = messages.find(({ messageId }) => messageId === file.messageId);
      return message ? { ...file, ...message } : [];
    });
  }

  async function ipcGetConversationFilesByMatchConditions(
    asked: ArgsOf<"message/getConversationFilesByMatchConditions">,
  ): Promise<PageFile[]> {
    const { code, data } = await request("message/getConversationFilesByMatchConditions", asked);
    if (code !== 0) return [];
    return asked.fileType === "file" ? processFiles(data.files) : data.files;
  }

  /** The entry with its pictures, and with its file where that is small. */
  async function processImgAndVideoMessage(file: PageFile): Promise<PageFile> {
    const [[record]] = await Promise.all([getMessagesByIds([file.messageId]), crosssNetworkManager.init()]);
    if (!record) return file;
    const [message = record] = await processMessages([record], currentViewer(), { source: MessageSource.history });
    const local = crosssNetworkManager.checkIsLimited({ message }) ? {} : await findLocal(message);
    return { ...file, ...message, ...local, fileId: file.fileId };
  }

  async function findLocal(message: PageMessage): Promise<Partial<PageMessage>> {
    if (isImageMsg(message)) return findPicture(message);
    const [pictures, present, limit = 0] = await Promise.all([
      findCardPictures(message),
      ipcGetCachedFile(fileIdOf(message), isVideoMsg(message)),
      autoDownloadLimit(),
    ]);
    const isWanted = !present && !message.isFileExpired && (message.size ?? 0) < limit;
    const fileLocalPath = isWanted ? await ipcDownloadFile({ message, source: MessageSource.history }) : present;
    return { ...pictures, fileLocalPath };
  }

  /** One after the other, so that the first are there first. The lists that hold them follow. */
  async function postProcessFiles(files: PageFile[], conversationId: ConversationId): Promise<PageFile[]> {
    const done: PageFile[] = [];
    for (const file of files) {
      const kvs = await processImgAndVideoMessage(file);
      beforeUpdateFile({ conversationId, messageId: file.messageId, kvs });
      done.push(kvs);
    }
    return done;
  }

  async function getHistoryFiles(conversationId: ConversationId): Promise<PageFile[] | undefined> {
    const { files } = (await ipcGetConversationFiles({ conversationId })) ?? {};
    if (files) postProcessFiles(files, conversationId);
    return files;
  }

  async function getHistoryImageAndVideo(conversationId: ConversationId): Promise<PageFile[] | undefined> {
    const { files } = (await ipcGetConversationFiles({ conversationId, fileType: "imageAndVideo" })) ?? {};
    return files && postProcessFiles(files, conversationId);
  }

  return {
    ipcGetConversationFilesByMatchConditions,
    processImgAndVideoMessage,
    postProcessFiles,
    getHistoryFiles,
    getHistoryImageAndVideo,
  };
}
