import type { KeptLink, KeptMessages } from "../../../bridge/commands/messageKeeping.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { isAppTextCardMsg, isArticleMsg, isEmergencyMsg } from "./kinds.ts";

/** Emergency notices come from nobody else. */
const NOTICES = 10077;

/** Pages that applications recommend are kept as links. Several messages are kept as one record. */
export function collectedAs(messages: readonly PageMessage[], combinMessageTitle = ""): KeptMessages | KeptLink {
  const [first] = messages;
  const link = first && messages.length === 1 && linkOf(first);
  if (link) return link;
  const messageIds = messages.map(({ messageId }) => messageId);
  return {
    messageIds,
    ...(messages.length > 1 && { combinMessageTitle, isCombinMessage: true }),
    ...(isEmergencyMsg(first) && { senderUserId: NOTICES }),
  };
}

function linkOf(message: PageMessage): KeptLink | undefined {
  const { messageId, conversationId, sender, title = "", url = "" } = message;
  const kept = { isWeb: true, messageId, conversationId, senderUserId: sender as UserId | number } as const;
  if (isAppTextCardMsg(message)) return { ...kept, title, webUrl: url };
  const [article] = message.articles ?? [];
  if (isArticleMsg(message) && article) {
    const { previewImageUrl: imageUrl = "", content: description = "" } = article;
    return { ...kept, title: article.title, webUrl: article.url, imageUrl, description };
  }
  if (!isEmergencyMsg(message)) return undefined;
  const { mainTitle = "", mainDesc, imageTextArea, verticalContentList = [], cardImageUrl = "", cardAction } = message;
  const [line] = verticalContentList;
  const description = mainDesc || imageTextArea?.desc || line?.desc || line?.title || "";
  return {
    ...{ ...kept, senderUserId: NOTICES, title: mainTitle, webUrl: cardAction?.url ?? "" },
    ...{ imageUrl: cardImageUrl, description },
  };
}
