import type { ConversationId } from "../../../bridge/ids.ts";
import { getConversationTypeByConversationId } from "../../../common/conversationKind.ts";
import { escapeHTML, parse, parseHarmless } from "../markup.ts";
import { EMAILS, isWebAddress, LINK_CLASS, RICH_LINKS, WEB_LINKS } from "./rules.ts";

/** Turns a link into markup. */
type Render = (link: string) => string;

const PLAIN_STYLE = "color: #267EF0;cursor:pointer;";
const RICH_STYLE = "color: #006ef0;cursor:pointer;";

/**
 * Makes markup of a message's text, with links that can be clicked. People write plain text; other senders may use
 * markup. Each link has the conversation and the sender, which decide where it opens.
 */
export function converToLinkMsg(
  text: string,
  plain: boolean,
  conversation?: { conversationId: ConversationId },
  senderKind = 0,
): string {
  const kind = (conversation && getConversationTypeByConversationId(conversation.conversationId)) ?? "";
  return plain ? plainMarkup(text, kind) : richMarkup(text, kind, senderKind);
}

function plainMarkup(text: string, kind: string): string {
  const span: Render = (link) => linkSpan(link, PLAIN_STYLE, kind);
  return withLinks(text, WEB_LINKS, (link) =>
    isWebAddress(link) || link.search(EMAILS) < 0 ? span(link) : withLinks(link, EMAILS, span),
  );
}

function richMarkup(text: string, kind: string, senderKind: number): string {
  const span: Render = (link) => linkSpan(link, RICH_STYLE, kind);
  const lines = text.replace(/<br\/?>/g, "\n");
  const hasMarkup = /<br\s*\/?>|<a\b[^<>]*>[^<]*<\/a\s*>/i.test(lines);
  if (!hasMarkup) return withLinks(lines, RICH_LINKS, span);

  const template = parseHarmless(lines);
  for (const anchor of template.content.querySelectorAll<HTMLElement>("a[href]")) {
    anchor.setAttribute("style", RICH_STYLE);
    Object.assign(anchor.dataset, { sendtype: senderKind, convtype: kind });
  }
  linkTexts(template.content, span);
  return template.innerHTML;
}

/** Escapes a text, and renders its links. */
function withLinks(text: string, rule: RegExp, render: Render): string {
  let markup = "";
  let end = 0;
  for (const { 0: link, index } of text.matchAll(rule)) {
    markup += escapeHTML(text.slice(end, index)) + render(link);
    end = index + link.length;
  }
  return markup + escapeHTML(text.slice(end));
}

/** A link never contains quotes or angle brackets, so it cannot break the markup. */
function linkSpan(link: string, style: string, kind: string): string {
  // "&" is kept as it was typed, unless the browser would read an entity there, as in "&copy=1".
  const shown = parse(link).content.textContent === link ? link : escapeHTML(link);
  return `<span class="${LINK_CLASS}" style="${style}" data-convtype="${kind}" href="${shown}">${shown}</span>`;
}

function linkTexts(parent: ParentNode, render: Render): void {
  for (const node of [...parent.childNodes]) {
    if (node instanceof Text) node.replaceWith(parse(withLinks(node.data, RICH_LINKS, render)).content);
    else if (node instanceof Element && !node.hasAttribute("href")) linkTexts(node, render);
  }
}
