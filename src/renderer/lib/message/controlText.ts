/*
 * Turns an event message into the markup of its line, for the chat or for the history. The kinds
 * are checked in order and the first that matches decides; messages of no special kind fall
 * through to the link in `linkText`, then to `controlContent`. The texts are escaped or filtered
 * before they are returned or put into a span.
 */
import { escapeHTML, escapeXSSHTML } from "../markup.ts";
import { t } from "../translator.ts";
import { aroundFavourites, isNeedAddFriendsMsg } from "./events.ts";
import {
  isChatPermissionApproved,
  isChatPermissionPassed,
  isCommunicationControlMsg,
  isConfirmMessageSenderControlMsg,
  type SomeMessage,
} from "./kinds.ts";

const HIGHLIGHT = "message_item__control_detail_highLight_history";

const span = (name: string, markup: string) => `<span class="${name}">${markup}</span>`;

/** The text of an event as markup. In the chat some events have links, which the view draws. */
export function getControlContent(message: SomeMessage, isHistory = false): string {
  const { controlContent = "", linkText = "", confirmTips, word = "" } = message ?? {};
  if (isChatPermissionPassed(message) || isChatPermissionApproved(message)) {
    if (!isHistory) return "";
    // Without the words for the favourites there is nothing to highlight, and the whole sentence
    // is shown as plain text.
    const parts = aroundFavourites(controlContent);
    if (!parts) return escapeHTML(controlContent);
    return escapeHTML(parts.before) + span(HIGHLIGHT, escapeHTML(parts.label)) + escapeHTML(parts.after);
  }
  if (isCommunicationControlMsg(message)) return escapeXSSHTML(word);
  if (isNeedAddFriendsMsg(message)) {
    if (!isHistory) return "";
    if (linkText) return escapeXSSHTML(linkText);
    return escapeXSSHTML(controlContent) + span(HIGHLIGHT, escapeHTML(t("发送联系人申请")));
  }
  if (isConfirmMessageSenderControlMsg(message)) return escapeXSSHTML(t("{a}回执消息", { a: confirmTips }));

  // `Hi <a href="x">Add</a>` gives "Hi " and "Add": the history shows only the label, the chat
  // only the text before it. Without a link both stay empty and `controlContent` is used.
  const [, before = "", label = ""] = /^(.*)<a [^<>]*>(.*?)<\/a>/m.exec(linkText) ?? [];
  if (label) return isHistory ? span("message_item__control_detail", escapeXSSHTML(label)) : escapeXSSHTML(before);
  return escapeXSSHTML(controlContent);
}
