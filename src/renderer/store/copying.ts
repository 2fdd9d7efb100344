import { ipcGetGlobalAttr, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { toast } from "../lib/appHelper.ts";
import { copyText } from "../lib/clipboard.ts";
import { relativeToAbsolute } from "../lib/filePathUtil.ts";
import { pathOfFile } from "../lib/files.ts";
import { error } from "../lib/log.ts";
import { copiedWords, spokenWords } from "../lib/message/copiedWords.ts";
import { getFileLocalPathFromMsg } from "../lib/message/files.ts";
import { isForwardMsg, isLocationMsg, isTextMsg, isVoiceMsg, isWithoutContent } from "../lib/message/kinds.ts";
import { buildDragBlueContentForRealClipboard } from "../lib/message/plainText.ts";
import { presentFile } from "../lib/messageAccess/files.ts";
import { addressOf } from "../lib/messageAccess/opening.ts";
import { t } from "../lib/translator.ts";
import { marksOfWords, putWords } from "./selectedWords.ts";
import { asOne } from "./severalMessages.ts";
import { voiceTextOf } from "./voiceTexts.ts";

/*
 * Whole messages on the clipboard. What is pasted in our text boxes is the message itself, which the host keeps for all
 * windows; other programs get its words. Once something else is copied, wherever that is, the mark has gone.
 */

/** The mark beside the plain text that names the copied message. It goes when anything else is copied. */
export const COPY_MARK = "application/x-kelvo-copy";

/**
 * Has the host keep the message for the window in which it is pasted. `key`: of the same message, which stands on the
 * clipboard until this one does.
 */
export function markOf(message: PageMessage, key: string = crypto.randomUUID()): Record<string, string> {
  ipcSetGlobalAttr("copied", { key, message }).catch((cause) => error(`[copying] ${cause}`));
  return { [COPY_MARK]: key };
}

/** The message that was copied. Nothing when another client has copied it, or this one before its last start. */
export async function copiedMessage(key: string): Promise<PageMessage | undefined> {
  const copied = await ipcGetGlobalAttr("copied");
  return copied?.key === key ? copied.message : undefined;
}

/**
 * Copies a message whose file has yet to come. Until then our text boxes get the message, and other programs the name.
 * Answers the message's key.
 */
export async function copyAhead(message: PageMessage, name: string): Promise<string> {
  const marks = markOf(message);
  await copyText(name, marks);
  return marks[COPY_MARK]!;
}

/**
 * The browser drops marks that stand beside a file, so the message is found by the file's path. Whoever has edited the
 * file since means what it has become, and not what the message has brought.
 */
export async function copiedWithFile(file: File): Promise<PageMessage | undefined> {
  const [path, copied] = await Promise.all([pathOfFile(file), ipcGetGlobalAttr("copied")]);
  const own = copied && relativeToAbsolute(getFileLocalPathFromMsg(copied.message) ?? "");
  if (!copied || !path || path !== own) return undefined;
  return (await presentFile(copied.message, true)) === path ? copied.message : undefined;
}

/** Puts messages on the clipboard during the browser's event for copying. */
export function putOnClipboard(event: ClipboardEvent, messages: readonly PageMessage[]): void {
  const copied = event.clipboardData && copiedOf(messages);
  if (!copied) return;
  event.preventDefault();
  putWords(event.clipboardData, copied.text, copied.marks);
}

/** Copies messages at any other time, such as after a click in a menu. */
export async function copyMessages(messages: readonly PageMessage[]): Promise<void> {
  const copied = copiedOf(messages);
  if (copied) await copyText(copied.text, copied.marks);
  else toast(t("复制失败"));
}

/** The text for other programs, and the marks for our text boxes. Nothing if the messages have neither. */
function copiedOf(messages: readonly PageMessage[]): { text: string; marks: Record<string, string> } | undefined {
  const [first, second] = messages;
  if (!first) return undefined;
  const text = second ? buildDragBlueContentForRealClipboard(messages.map(withWords)) : wordsOf(first);
  const whole = !second && isOnlyWords(first) ? undefined : asOne(messages);
  if (!text && !whole) return undefined;
  const isSpoken = !second && isTextMsg(first);
  if (isSpoken) return { text, marks: marksOfWords(first.richMessage?.some((item) => "emotion" in item) === true) };
  return { text, marks: whole ? markOf(whole) : {} };
}

const withWords = (message: PageMessage): PageMessage => ({ ...message, originalStr: copiedWords(message) });

/** Messages that are copied as words only, because a text box could not send them. */
const isOnlyWords = (message: PageMessage) => isVoiceMsg(message) || isWithoutContent(message);

function wordsOf(message: PageMessage): string {
  if (message.isNetworkLimited) return "";
  if (isTextMsg(message)) return spokenWords(message);
  if (isWithoutContent(message)) return t("暂不支持的消息类型，请在手机端查看");
  if (isVoiceMsg(message)) return voiceTextOf(message)?.words ?? "";
  if (isForwardMsg(message)) return message.forwardMessage?.title ?? "";
  return (isLocationMsg(message) ? message.title : addressOf(message)) || (message.originalStr ?? "");
}
