/*
 * Words the line that stands in for a recalled message, and can store it as the message's msgStr.
 * A recall by the viewer is worded with a pronoun, one by somebody else with a name. That name
 * depends on the conversation being in the cache; otherwise the senderName of the message has to
 * do.
 */
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { UserType } from "../../../common/codes/user.ts";
import { isSystemApp } from "../conversation/rules.ts";
import { inConversation, userShowName, type Viewer } from "../conversation/userNames.ts";
import { conversation_cache } from "../conversationCache.ts";
import { t } from "../translator.ts";
import { capitalised } from "./plainText.ts";
import { isRevoke } from "./state.ts";

/** The text that replaces a recalled message. In a one-line text the name of another sender is added by the view. */
export function generateRevokeContent(message: Partial<PageMessage>, viewer: Viewer, isAbstract = false): string {
  const ownId = viewer.user.userId;
  // The check of ownId keeps an empty id from matching an empty sender, which would turn a
  // stranger's recall into the viewer's.
  const isOwn = message.isSelf || (ownId && [message.sender, message.sendUser?.userId].includes(ownId));
  if (isOwn) return capitalised(t("{a}撤回了一条消息", { a: t("你") }));
  return t("{a}撤回了一条消息", { a: isAbstract ? "" : senderName(message, viewer) });
}

/** Puts the text into the message. */
export function processRevokeContent(message: PageMessage, viewer: Viewer): void {
  // Other messages keep their msgStr, so this can be called for a message in any state.
  if (isRevoke(message)) message.msgStr = generateRevokeContent(message, viewer);
}

function senderName(message: Partial<PageMessage>, viewer: Viewer): string {
  const { conversationId, sendUser: user, senderType, senderName = "" } = message;
  const conversation = conversationId && conversation_cache.getConv(conversationId);
  // Both cases skip the lookup of names and companies, even if the message has a sendUser.
  if (!conversation || senderType === UserType.kApp) return senderName;
  if (!user) return isSystemApp(conversation) ? `"${conversation.name}"` : senderName;

  const name = userShowName(inConversation(user, conversation), viewer, { conversation }) || senderName;
  const company = user.externalCompanyName || user.corpany?.corpShortName || user.corpany?.name;
  // An external Bob of North becomes 来自North的Bob. Without any company name he is shown as Bob
  // alone.
  return user.isExternal && company ? t("来自{a}的{b}", { a: company, b: name }) : name;
}
