import type { ConversationId } from "../../../../bridge/ids.ts";
import type { FileEntry } from "../../../../bridge/message.ts";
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
import { requestInTime } from "../../../lib/requestInTime.ts";
import { currentViewer } from "../../viewer.ts";
import type { DownloadActions } from "./downloading.ts";
import type { UpdateActions } from "./updates.ts";

/** The file may have come to this machine since. */
function withPath(message: PageMessage | undefined, { fileLocalPath }: FileEntry<string>): PageMessage | undefined {
  return message && fileLocalPath && !message.fileLocalPath ? { ...message, fileLocalPath } : message;
}

/** A conversation's files and pictures as lists of their own. */
export function fileListActions({ beforeUpdateFile }: UpdateActions, { ipcDownloadFile }: DownloadActions) {
  /** The entries with all that their messages tell. Those whose message is gone are left out. */
  async function processFiles(files: FileEntry<string>[]): Promise<PageMessage[] | undefined> {
    const records = await getMessagesByIds(files.map(({ messageId }) => messageId));
    if (records.length === 0 && files.length > 0) return undefined; // the engine has just listed them
    const messages = await processMessages(records, currentViewer(), { source: MessageSource.history });
    const byId = new Map(messages.map((message) => [message.messageId, message]));
    return files.flatMap((file) => {
      const message = byId.get(file.messageId);
      return message ? { ...file, ...message } : [];
    });
  }

  /** Nothing when they cannot be read. Of those that are `known` the messages are not asked for again. */
  async function ipcGetConversationFilesByMatchConditions(
    asked: ArgsOf<"message/getConversationFilesByMatchConditions">,
    known: readonly PageMessage[] = [],
  ): Promise<PageMessage[] | undefined> {
    const { code, data } = await requestInTime("message/getConversationFilesByMatchConditions", asked);
    if (code !== 0) return undefined;
    const byId = new Map(known.map((message) => [message.messageId, message]));
    const news = await processFiles(data.files.filter(({ messageId }) => !byId.has(messageId)));
    for (const message of news ?? []) byId.set(message.messageId, message);
    return news && data.files.flatMap((file) => withPath(byId.get(file.messageId), file) ?? []);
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
