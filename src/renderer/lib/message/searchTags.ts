import { escapeHTML, parse, parseHarmless } from "../markup.ts";

interface Colours {
  textColor?: string;
  backgroundColor?: string;
}

const SYNTAX = /[\\^$.*+?()[\]{}|]/g;

/** Marks what was searched for in markup. */
export function addSearchKeyTag(
  words: string[] | undefined,
  markup: string,
  { textColor = "#267EF0", backgroundColor = "#fffb3c" }: Colours = {},
): string {
  const patterns = words?.filter(Boolean).map((word) => word.replace(SYNTAX, "\\$&")) ?? [];
  if (patterns.length === 0 || !markup) return markup;
  const hits = new RegExp(`(${patterns.join("|")})`, "gi");
  const opening = `<span class="search_key_tag" style="background-color:${backgroundColor};color:${textColor}">`;

  const template = parseHarmless(markup);
  const texts = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  const marked: [node: Text, markup: string][] = [];
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    const parts = node.data.split(hits).map(escapeHTML);
    if (parts.length > 1)
      marked.push([node, parts.map((part, at) => (at % 2 ? `${opening}${part}</span>` : part)).join("")]);
  }
  for (const [node, text] of marked) node.replaceWith(parse(text).content);
  return template.innerHTML;
}
