import { shallowRef } from "vue";
import type { MessageId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { toast } from "../lib/appHelper.ts";
import { crosssNetworkManager } from "../lib/crossNetwork.ts";
import { relativeToAbsolute } from "../lib/filePathUtil.ts";
import { localSound } from "../lib/localPicture.ts";
import { fileIdOf, ipcGetCachedFile } from "../lib/messageAccess/files.ts";
import { t } from "../lib/translator.ts";
import { useMessage } from "./modules/Message.ts";
import type { Shown } from "./modules/message/downloading.ts";

/** Plays voice messages, one at a time in each window. */
const current = shallowRef<MessageId>();
let sound: HTMLAudioElement | undefined;

export const isPlaying = ({ messageId }: PageMessage): boolean => current.value === messageId;

export function stopVoice(): void {
  sound?.pause();
  sound = undefined;
  current.value = undefined;
}

/** If the message is playing, it is stopped instead. It counts as heard once the sound has begun. */
export async function playVoice(shown: Shown): Promise<void> {
  const { message } = shown;
  const { checkIsLimitedInCache, ACTION } = crosssNetworkManager;
  if (checkIsLimitedInCache({ message, action: ACTION.open })) return;
  const isStopped = isPlaying(message);
  stopVoice();
  if (isStopped) return;
  current.value = message.messageId;
  const problem = await begin(shown);
  if (!problem || !isPlaying(message)) return;
  stopVoice();
  toast(problem);
}

/** Answers why the message cannot be played, or undefined. After each wait another message may have been started. */
async function begin(shown: Shown): Promise<string | undefined> {
  const { message } = shown;
  if ((await request("voip/getCurrentRoom", {})).code === 0) return t("正在通话中");
  const path = (await ipcGetCachedFile(fileIdOf(message))) || (await useMessage().ipcDownloadFile(shown));
  if (!path) return t("语音消息下载失败");
  const { code, data } = await request("message/decodeVoice", { saveFilePath: relativeToAbsolute(path) });
  if (code !== 0) return t("播放失败，请重试");
  if (!isPlaying(message)) return undefined;
  const own = new Audio(localSound(data.fileLocalPath));
  sound = own;
  own.addEventListener("ended", () => sound === own && stopVoice());
  try {
    await own.play();
  } catch {
    return sound === own ? t("播放失败") : undefined; // undefined if it was stopped before it began
  }
  if (!message.hasRead) useMessage().refreshRedPointStatus({ message });
  return undefined;
}
