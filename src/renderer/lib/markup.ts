import { checkUrlHost, isLink, LINK_CLASS } from "./links/rules.ts";

const ESCAPED: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&apos;" };

export function escapeHTML(value: unknown): string {
  return String(value ?? "").replace(/[&<>"']/g, (character) => ESCAPED[character] ?? character);
}

export function removeHTML(text: string): string {
  return text.replace(/<[^>]+>/g, "");
}

const QUOTES_CLOSED = `(?:[^<>"']|"[^<>"]*"|'[^<>']*')*`;
const EMOTION = `img class="message_item_emotion(?:_emoji)?" src="(?!//)[\\w/.@]+"(?: alt="[^<>"]*")?\\s*/?`;
/** Tags that are allowed in texts from outside. Everything else between angle brackets is shown as text. */
const KNOWN_TAG = new RegExp(`^<(?:/?(?:div|br|span|a)(?:[\\s/]${QUOTES_CLOSED})?|${EMOTION})>$`, "i");

const OWN_CLASSES = [
  LINK_CLASS,
  "search_key_tag",
  "mention",
  "mention me",
  "message_item_emotion",
  "message_item_emotion_emoji",
  "message_item_notice",
  "message_item_notice_container",
  "message_item__control_detail",
  "message_item__control_detail_highLight",
  "message_item__control_detail_highLight_history",
];

/** Only words and colours: nothing that loads a picture or moves an element. */
const HARMLESS_STYLE =
  /^(?:\s*(?:color|background|background-color|cursor|font-weight|font-style|text-align|text-decoration)\s*:\s*#?[\w-]+\s*(?:;|$))+\s*$/i;

const HARMLESS_ATTRIBUTES = new Map<string, (value: string) => boolean>([
  ["class", (value) => OWN_CLASSES.includes(value)],
  ["style", (value) => HARMLESS_STYLE.test(value)],
  ["href", isLink],
  ["src", () => true], // the only pictures are emotions
  ["alt", () => true],
  ["data-convtype", () => true],
  ["data-sendtype", () => true],
]);

/** Makes markup from outside safe to show. */
export function escapeXSSHTML<Text extends string | undefined>(text: Text): Text | string {
  return text?.includes("<") ? parseHarmless(text).innerHTML : text;
}

/** Unknown tags are escaped before the browser parses the text. What it has parsed is then checked again. */
export function parseHarmless(text: string): HTMLTemplateElement {
  const template = parse(text.replace(/<[^<>]*>|</g, (tag) => (KNOWN_TAG.test(tag) ? tag : escapeHTML(tag))));
  for (const element of template.content.querySelectorAll("*")) {
    for (const { name, value } of [...element.attributes]) {
      if (!HARMLESS_ATTRIBUTES.get(name)?.(value)) element.removeAttribute(name);
    }
  }
  for (const anchor of template.content.querySelectorAll<HTMLAnchorElement>("a[href]")) {
    // Without this class the browser would follow the link itself and replace the page.
    anchor.className = LINK_CLASS;
    anchor.href = checkUrlHost(anchor.getAttribute("href") ?? "");
  }
  return template;
}

/** In a template nothing is run or loaded. */
export function parse(markup: string): HTMLTemplateElement {
  const template = document.createElement("template");
  template.innerHTML = markup;
  return template;
}
