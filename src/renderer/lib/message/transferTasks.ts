import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { type FileStatus, MessageSource } from "../../../common/codes/message.ts";
import { isVideoMsg, type SomeMessage } from "./kinds.ts";

export type TransferKind = "download" | "upload" | "compress";

/** One running transfer. Several lists may show it, and several messages may hold the same file. */
export interface FileLoad {
  persent: number;
  sources: MessageSource[];
  speed: string;
  remainTime: string | 0;
  message: PageMessage;
  fileStatus: FileStatus;
  type: TransferKind;
  /** The messages that show the transfer, by `getMessageTag`. */
  messageTags: Record<string, PageMessage>;
  isP2p: boolean;
  /** Distinguishes it from an earlier transfer of the same file, whose end may be reported late. */
  serial: number;
  /** Started by another window, which reports the end to the person. */
  isWatched?: boolean;
  /** The progress of a direct transfer when the server took it over. */
  prePersent: number;
  preP2pPersent: number;
}

let lastSerial = 0;

export function createFileLoad(
  message: PageMessage,
  source: MessageSource = MessageSource.main,
  fileStatus: FileStatus = "normal",
  type: TransferKind = "download",
  isP2p = false,
): FileLoad {
  const messageTags = { [getMessageTag(source, message)]: message };
  const progress = { persent: 0, speed: "0B/S", remainTime: 0, prePersent: 0, preP2pPersent: 0 } as const;
  return { ...progress, sources: [source], message, fileStatus, type, messageTags, isP2p, serial: ++lastSerial };
}

export function getTaskKeyFromQueue(message: SomeMessage, kind: TransferKind = "download"): string {
  if (kind === "upload") return message?.messageId ?? "";
  return (isVideoMsg(message) ? message?.videoId : message?.fileId || message?.url || message?.messageId) ?? "";
}

export function getMessageTag(source: MessageSource, { messageId }: Pick<PageMessage, "messageId">): string {
  return tagsOf(source) + messageId;
}

/** Whether this list shows the transfer at this message. Lists of the same conversation show the same transfers. */
export function needShowDownloadProgress(source: MessageSource, message: PageMessage, task: FileLoad): boolean {
  return listsBeside(source).some((list) => getMessageTag(list, message) in task.messageTags);
}

const { main, history, sideHistoryMsg, sideHistoryFile, historyMsg, historyFile } = MessageSource;
const OF_CONVERSATION: MessageSource[] = [main, history, sideHistoryMsg, sideHistoryFile, historyMsg, historyFile];
/** Lists of favourites and records hold copies, so they do not count. */
export const isOfConversation = (source: MessageSource): boolean => OF_CONVERSATION.includes(source);
export const listsBeside = (source: MessageSource): MessageSource[] =>
  isOfConversation(source) ? OF_CONVERSATION : [source];

const tagsOf = (source: MessageSource) => `source:${source}&messageId:`;

/** Adds a list to a running transfer, with the progress so far. */
export function joinTasks(running: FileLoad, added: FileLoad): FileLoad {
  const isFresh = added.persent === 0 && added.type !== "compress";
  return {
    ...(isFresh ? { ...added, ...running } : { ...running, ...added }),
    serial: running.serial,
    isWatched: running.isWatched && added.isWatched,
    sources: [...new Set([...running.sources, ...added.sources])],
    fileStatus: added.fileStatus,
    messageTags: { ...running.messageTags, ...added.messageTags },
  };
}

/** Removes a list from a transfer, which continues for other messages and lists. */
export function withoutScene(running: FileLoad, source: MessageSource, message: PageMessage): FileLoad {
  const { [getMessageTag(source, message)]: _, ...messageTags } = running.messageTags;
  const isStillShown = Object.keys(messageTags).some((tag) => tag.startsWith(tagsOf(source)));
  return { ...running, messageTags, sources: running.sources.filter((other) => isStillShown || other !== source) };
}
