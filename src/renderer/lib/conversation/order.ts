import type { TemplateConversation } from "../../../bridge/conversation.ts";

/**
 * Pinned conversations first, then the newest. Equal ones keep their order, so that a list does not jump when it is
 * sorted again.
 */
export function conversationSortFun(
  a: Pick<TemplateConversation, "isStickied" | "modifyTime">,
  b: Pick<TemplateConversation, "isStickied" | "modifyTime">,
): number {
  return Number(b.isStickied) - Number(a.isStickied) || b.modifyTime - a.modifyTime;
}
