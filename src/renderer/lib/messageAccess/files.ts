import type { FilePlaceRequest } from "../../../bridge/commands/message.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../bridge/native.ts";
import type { PageFile, PageMessage } from "../../../bridge/pageMessage.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { type Crossing, crosssNetworkManager } from "../crossNetwork.ts";
import { fileInLocal, relativeToAbsolute } from "../filePathUtil.ts";
import { isFileExist } from "../files.ts";
import { getMessageFileLocalPath } from "../message/files.ts";
import { isCaboraFileMsg, isFileMsg, isP2pFile, isVideoMsg } from "../message/kinds.ts";
import { getSwitch } from "../switches.ts";

/** The path of a file on this machine. Empty when it is not here, or was deleted after its download. */
export async function ipcGetCachedFile(fileId: string, isVideo = false): Promise<string> {
  return fileId ? askForPlace({ fileCacheType: isVideo ? "video" : "file", fileId }) : "";
}

async function askForPlace(asked: FilePlaceRequest): Promise<string> {
  const { code, data } = await request("message/getCachedFile", asked);
  return (code === 0 && fileInLocal(data.fileLocalPath)) || "";
}

export const fileIdOf = ({ fileId, videoId, url }: Partial<PageMessage>): string => videoId || fileId || url || "";

/**
 * The question for the present place of a message's file. The path in the message is where the file was once: another
 * one may lie there now. Nothing for pictures, and for files that are not uploaded.
 */
export function placeRequestOf(message: Partial<PageMessage>): FilePlaceRequest | undefined {
  const fileId = fileIdOf(message);
  const isVideo = isVideoMsg(message);
  const isKnown = !isP2pFile(message) && (isVideo || isFileMsg(message) || isCaboraFileMsg(message));
  return fileId && isKnown ? { fileCacheType: isVideo ? "video" : "file", fileId } : undefined;
}

/**
 * The absolute path of a message's file if it is on this machine, otherwise "". With `asSent` a file that the person has
 * changed since does not count.
 */
export async function presentFile(message: Partial<PageMessage>, asSent = false): Promise<string> {
  const asked = placeRequestOf(message);
  if (asked) return relativeToAbsolute(await askForPlace({ ...asked, asSent }));
  const path = relativeToAbsolute(getMessageFileLocalPath(message));
  return (await isFileExist(path)) ? path : "";
}

/** In bytes. Nothing when the organisation allows no automatic downloads. */
export async function autoDownloadLimit(): Promise<number | undefined> {
  const [isOn, kilobytes] = await Promise.all([
    getSwitch(FeatureSwitchKey.isAutoDownload),
    getSwitch(FeatureSwitchKey.autoDownloadSize),
  ]);
  return isOn ? 1024 * Number(kilobytes) : undefined;
}

const marked = <Entry extends Crossing>(entry: Entry): Entry => ({
  ...entry,
  isNetworkLimited: crosssNetworkManager.markOf(entry),
});

/** Nothing when they cannot be read. */
export async function ipcGetConversationFiles(asked: ArgsOf<"message/getConversationFiles">) {
  const [{ code, data }] = await Promise.all([
    request("message/getConversationFiles", asked),
    crosssNetworkManager.init(),
  ]);
  if (code !== 0) return undefined;
  const messages = Object.entries<PageMessage>(data.messageMap).map(([id, message]) => [id, marked(message)] as const);
  const messageMap: Partial<Record<string, PageMessage>> = Object.fromEntries(messages);
  // The list says "video" for every file of a message, so the message decides.
  const files = data.files.map(
    (file): PageFile => marked({ ...file, contentType: messageMap[file.messageId]?.contentType }),
  );
  return { ...data, files, messageMap };
}
