import type { KeptLink, KeptMessages } from "../../../bridge/commands/messageKeeping.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { isEmergencyMsg } from "./kinds.ts";
import { linkBehind } from "./linkBehind.ts";

/** The sender of all emergency notices. */
const NOTICES = 10077;

/**
 * The request that adds messages to the favourites. An application's page is kept as a link, several messages as one
 * record.
 */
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
  const link = linkBehind(message);
  if (!link) return undefined;
  const { messageId, conversationId, sender } = message;
  const senderUserId = isEmergencyMsg(message) ? NOTICES : sender;
  const { title, description, imageUrl, url: webUrl } = link;
  return { isWeb: true, messageId, conversationId, senderUserId, title, webUrl, imageUrl, description };
}
