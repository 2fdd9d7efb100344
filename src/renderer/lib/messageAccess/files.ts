import { request } from "../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../bridge/native.ts";
import type { PageFile, PageMessage } from "../../../bridge/pageMessage.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { type Crossing, crosssNetworkManager } from "../crossNetwork.ts";
import { fileInLocal } from "../filePathUtil.ts";
import { getSwitch } from "../switches.ts";

/** The path of a file on this machine. Empty when it is not here, or was deleted after its download. */
export async function ipcGetCachedFile(fileId: string, isVideo = false): Promise<string> {
  if (!fileId) return "";
  const { code, data } = await request("message/getCachedFile", { fileCacheType: isVideo ? "video" : "file", fileId });
  return (code === 0 && fileInLocal(data.fileLocalPath)) || "";
}

export const fileIdOf = ({ fileId, videoId, url }: Partial<PageMessage>): string => videoId || fileId || url || "";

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
