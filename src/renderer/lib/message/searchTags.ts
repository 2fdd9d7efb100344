import type { PageMessage, SearchTags } from "../../../bridge/pageMessage.ts";
import { caseless, halfWidth } from "../../../common/caseless.ts";
import { escapeHTML, parse, parseHarmless } from "../markup.ts";

interface Colours {
  textColor?: string;
  backgroundColor?: string;
}

const SYNTAX = /[\\^$.*+?()[\]{}|]/g;

/** Letters that the search treats as equal, but a pattern without case does not. */
const ALIKE: [found: string, pattern: string][] = [
  ["ss", "(?:ss|ß)"],
  ["i", "(?:i\u0307?|ı|İ)"],
];

/** A pattern for splitting a text, so that every second part is one of the words. Nothing without words. */
export function hitsOf(words: readonly string[] = []): RegExp | undefined {
  const forms = words.filter(Boolean).flatMap((word) => (halfWidth(word) === word ? word : [word, halfWidth(word)]));
  const patterns = forms.map((word) => {
    const exact = (halfWidth(word) === word ? caseless(word) : word).replace(SYNTAX, "\\$&");
    return ALIKE.reduce((pattern, [found, alike]) => pattern.replaceAll(found, alike), exact);
  });
  return patterns.length > 0 ? new RegExp(`(${patterns.join("|")})`, "gi") : undefined;
}

/** The words to highlight: the message's own, otherwise those of the list. */
export function wordsToMark(message: PageMessage, listed?: SearchTags, hasFileName = false): string[] {
  const wordsOf = ({ all = [], chat = [], file = [] }: SearchTags = {}) => [
    ...new Set([...all, ...chat, ...(hasFileName ? file : [])]),
  ];
  const own = wordsOf(message.searchTags);
  return own.length > 0 ? own : wordsOf(listed);
}

/** Highlights searched words in markup. */
export function addSearchKeyTag(
  words: string[] | undefined,
  markup: string,
  { textColor = "#267EF0", backgroundColor = "#fffb3c" }: Colours = {},
): string {
  const hits = hitsOf(words);
  if (!hits || !markup) return markup;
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
