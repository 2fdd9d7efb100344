import type { UserId } from "../../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../../bridge/pageMessage.ts";
import { escapeHTML } from "../../../../lib/markup.ts";
import { EVERYBODY, plainText } from "../../../../lib/message/richText.ts";

/** A text message's markup in which people who are mentioned stand out, whoever reads it most of all. */
export function withMentions(
  { msgStr = "", richMessage = [] }: Pick<PageMessage, "msgStr" | "richMessage">,
  me: UserId | undefined,
): string {
  let [done, rest] = ["", msgStr];
  for (const item of richMessage) {
    if (!("atUserId" in item)) continue;
    const name = escapeHTML(plainText(item).trimEnd());
    const at = rest.indexOf(`${name} `);
    if (at < 0) continue;
    const concernsMe = item.atUserId === me || item.atUserId === EVERYBODY;
    done += `${rest.slice(0, at)}<span class="mention${concernsMe ? " me" : ""}">${name}</span>`;
    rest = rest.slice(at + name.length);
  }
  return done + rest;
}
