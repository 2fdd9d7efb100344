import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { EVERYBODY } from "../../../lib/message/richText.ts";

/** A text message's markup in which people who are mentioned stand out, whoever reads it most of all. */
export function withMentions(
  { msgStr = "", mentions = [] }: Pick<PageMessage, "msgStr" | "mentions">,
  me: UserId | undefined,
): string {
  return mentions.reduceRight((markup, { userId, from, to }) => {
    const kind = userId === me || userId === EVERYBODY ? "mention me" : "mention";
    return `${markup.slice(0, from)}<span class="${kind}">${markup.slice(from, to)}</span>${markup.slice(to)}`;
  }, msgStr);
}
