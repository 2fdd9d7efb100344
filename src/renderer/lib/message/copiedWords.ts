import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { UserType } from "../../../common/codes/user.ts";
import { t } from "../translator.ts";
import { getIsControlMsg } from "./events.ts";
import * as is from "./kinds.ts";
import { getAtagContent } from "./plainText.ts";
import { isGroupNotice, isRevoke } from "./state.ts";

const joined = (...parts: (string | undefined)[]): string => parts.filter(Boolean).join(" ");

/** The first rule that holds gives the words. They are not translated, because other programs get them. */
const WORDS: [rule: is.MessageRule, words: (message: PageMessage) => string][] = [
  [isRevoke, () => ""],
  [(message) => getIsControlMsg(message?.contentType), () => ""],
  [is.isTextMsg, spokenWords],
  [(message) => is.isLinkMsg(message) || is.isNotaroMsg(message), ({ title, url }) => joined(title, url)],
  [is.isImageMsg, () => "[图片]"],
  [is.isVideoMsg, () => "[视频]"],
  [(message) => is.isFileMsg(message) || is.isCaboraFileMsg(message), ({ name }) => joined("[文件]", name)],
  [is.isVoiceMsg, () => "[语音]"],
  [is.isLocationMsg, ({ title, address }) => joined("[位置]", title, address)],
  [is.isForwardMsg, ({ forwardMessage }) => joined("[聊天记录]", forwardMessage?.title)],
  [is.isStickerMsg, ({ emotionDescription }) => `[${emotionDescription || "表情"}]`],
];

/** What stands for a message among several that are copied as text. Nothing for what nobody has said. */
export function copiedWords(message: PageMessage): string {
  const [, words] = WORDS.find(([rule]) => rule(message)) ?? [];
  return words ? words(message) : "[暂不支持此类型消息]";
}

/** Applications write their texts with markup. */
export function spokenWords(message: PageMessage): string {
  const { originalStr = "", senderType = UserType.kNormal } = message;
  const words = senderType >= UserType.kApp ? getAtagContent(originalStr) : originalStr;
  return isGroupNotice(message) ? t("群公告\n{a}", { a: words }) : words;
}
