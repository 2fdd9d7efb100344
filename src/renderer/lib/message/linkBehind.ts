/*
 * Finds the page that a card leads to and returns it in one common shape. Articles, emergency
 * notices and text cards keep these details in different fields, so each has its own branch, and
 * other messages give undefined.
 */
import type { OutgoingLink } from "../../../bridge/commands/message.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { isAppTextCardMsg, isArticleMsg, isEmergencyMsg } from "./kinds.ts";

/**
 * The page behind a message of an application. Only applications can send such cards, so others forward and keep a
 * link.
 */
export function linkBehind(message: Partial<PageMessage>): OutgoingLink | undefined {
  if (isArticleMsg(message)) {
    // Without an index the first article is taken; an index beyond the list gives no link.
    const article = message.articles?.[message.articleIndex ?? 0];
    if (!article) return undefined;
    const { title, content: description = "", previewImageUrl: imageUrl = "", url } = article;
    return { title, description, imageUrl, url };
  }
  if (isEmergencyMsg(message)) {
    const { mainTitle = "", mainDesc, imageTextArea, verticalContentList: [first] = [], cardImageUrl = "" } = message;
    // Empty texts are skipped as well as missing ones, so the first description with any content
    // wins.
    const description = mainDesc || imageTextArea?.desc || first?.desc || first?.title || "";
    return { title: mainTitle, description, imageUrl: cardImageUrl, url: message.cardAction?.url ?? "" };
  }
  if (!isAppTextCardMsg(message)) return undefined;
  const { title = "", description = "", url = "" } = message;
  return { title, description, imageUrl: "", url };
}
