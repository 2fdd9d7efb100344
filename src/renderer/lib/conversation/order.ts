import type { TemplateConversation } from "../../../bridge/conversation.ts";

/** Pinned ones first, then the newest. Equal ones stay as they are: a list that is sorted again must not jump. */
export function conversationSortFun(
  a: Pick<TemplateConversation, "isStickied" | "modifyTime">,
  b: Pick<TemplateConversation, "isStickied" | "modifyTime">,
): number {
  return Number(b.isStickied) - Number(a.isStickied) || b.modifyTime - a.modifyTime;
}
