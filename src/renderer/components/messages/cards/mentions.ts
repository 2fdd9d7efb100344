import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { EVERYBODY } from "../../../lib/message/richText.ts";

/** The markup of a text message in which mentions are highlighted, with a stronger colour for the reader. */
export function withMentions(
  { msgStr = "", mentions = [] }: Pick<PageMessage, "msgStr" | "mentions">,
  me: UserId | undefined,
): string {
  return mentions.reduceRight((markup, { userId, from, to }) => {
    const kind = userId === me || userId === EVERYBODY ? "mention me" : "mention";
    return `${markup.slice(0, from)}<span class="${kind}">${markup.slice(from, to)}</span>${markup.slice(to)}`;
  }, msgStr);
}
