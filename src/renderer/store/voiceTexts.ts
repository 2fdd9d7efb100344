import { shallowReactive } from "vue";
import type { MessageId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { appHelper } from "../lib/appHelper.ts";
import * as kvtool from "../lib/kvtool.ts";
import { t } from "../lib/translator.ts";
import { useMessage } from "./modules/Message.ts";

const EXPLAINED = "has_show_translate_info_dialog";

/** What was said in a voice message, or where the way to it has ended. */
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

/** Whoever has asked for the words knows the message. They are asked for once, and again when there was no network. */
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

/** It is explained once on each machine. */
async function isUnderstood(): Promise<boolean> {
  if (await kvtool.get(EXPLAINED)) return true;
  const message = t("此功能目前仅支持普通话，转换结果仅供参考");
  const answer = await new Promise<object>((resolve) =>
    appHelper.getContext().dialog.show({ title: t("提示"), message, buttons: [t("我知道了")] }, resolve),
  );
  if (!("index" in answer && answer.index === 0)) return false;
  return kvtool.set(EXPLAINED, true);
}
