import { shallowReactive } from "vue";
import type { MessageId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { appHelper } from "../lib/appHelper.ts";
import * as kvtool from "../lib/kvtool.ts";
import { t } from "../lib/translator.ts";
import { useMessage } from "./modules/Message.ts";

const EXPLAINED = "has_show_translate_info_dialog";

/** The text of a voice message, or how far the request for it has come. */
export interface VoiceText {
  isShown: boolean;
  state: "running" | "done" | "failed" | "offline";
  words: string;
}

const texts = shallowReactive(new Map<MessageId, VoiceText>());

export const voiceTextOf = ({ messageId }: PageMessage): VoiceText | undefined => {
  const text = texts.get(messageId);
  return text?.isShown ? text : undefined;
};

export function hideVoiceText({ messageId }: PageMessage): void {
  const text = texts.get(messageId);
  if (text) texts.set(messageId, { ...text, isShown: false });
}

/**
 * Asking for the text counts as hearing the message. The text is requested once, and again if there was no connection.
 */
export async function showVoiceText(message: PageMessage): Promise<void> {
  const { messageId, serverId } = message;
  if (!(await isUnderstood())) return;
  const known = texts.get(messageId);
  if (known && known.state !== "offline") return void texts.set(messageId, { ...known, isShown: true });
  texts.set(messageId, { isShown: true, state: "running", words: "" });
  const answer = request("conversation/convertVoice2Text", { serverId });
  if (!message.hasRead) useMessage().refreshRedPointStatus({ message });
  const { code, data } = await answer;
  const { isShown } = texts.get(messageId)!;
  const failure = navigator.onLine ? "failed" : "offline";
  texts.set(
    messageId,
    code === 0 ? { isShown, state: "done", words: data.result } : { isShown, state: failure, words: "" },
  );
}

/** Explains the function once on each computer. */
async function isUnderstood(): Promise<boolean> {
  if (await kvtool.get(EXPLAINED)) return true;
  const message = t("此功能目前仅支持普通话，转换结果仅供参考");
  const answer = await new Promise<object>((resolve) =>
    appHelper.getContext().dialog.show({ title: t("提示"), message, buttons: [t("我知道了")] }, resolve),
  );
  if (!("index" in answer && answer.index === 0)) return false;
  return kvtool.set(EXPLAINED, true);
}
