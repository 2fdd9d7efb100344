/*
 * Builds HTML as strings through a template tag that escapes whatever is not marked as HTML. The
 * result of the tag is marked itself, so templates can be nested without escaping anything twice.
 * paragraphs and pageOf are built on the tag, and pageOf ends the chain by returning the bare
 * string of a whole document. The Markup class alone decides what is inserted as it stands, so
 * text wrapped in it by hand skips the escaping.
 */
import { i18n } from "../../common/translator.ts";

/** Text that is HTML already. All other values in a template are escaped. */
export class Markup {
  /**
   * Read where a bare string is needed, as for the whole page in pageOf or for the description of
   * a card in the leave messages.
   */
  readonly text: string;

  /**
   * Escapes nothing, so the caller answers for the text. In this module html passes values it has
   * escaped, and STYLE is a fixed text.
   */
  constructor(text: string) {
    this.text = text;
  }
}

/**
 * undefined is allowed so that an optional piece can be left out, and prints as nothing. Booleans
 * are not, so a condition written with && has to start from a string or an optional value. Arrays
 * hold Markup only, because their items are joined without escaping.
 */
type Value = string | number | Markup | Markup[] | undefined;

/**
 * reduce has no start value, so it begins with the first part as the whole and with index 1. The
 * value that belongs before a part is therefore the one at index - 1. Parts x, y, z with the
 * values 1 and 2 give x1y2z. There is one more part than there are values, so a template without
 * values returns its single part.
 */
export function html(parts: TemplateStringsArray, ...values: Value[]): Markup {
  return new Markup(parts.reduce((whole, part, index) => whole + markupOf(values[index - 1]) + part));
}

function markupOf(value: Value): string {
  // Has to come before the general case, which would print the object itself instead of its text.
  if (value instanceof Markup) return value.text;
  if (Array.isArray(value)) return value.map(({ text }) => text).join("");
  // Only null and undefined become empty; the number 0 is printed. Each of the five signs becomes
  // a numeric character reference, 38 for the ampersand for instance. One pass does it all, so the
  // ampersands of new references are not escaped again. Quotes are included because values also
  // stand inside attributes.
  return String(value ?? "").replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

/** Makes each line of a text a paragraph. */
export const paragraphs = (text: string): Markup[] =>
  text.split("\n").flatMap((line) => (line.trim() ? [html`<p>${line}</p>`] : []));

/**
 * Wrapped directly because browsers do not decode character references inside a style element:
 * escaped quotes or child selectors would break the rules. Pages depend on the class names here,
 * and the state of a leave request is itself used as a class. approved and refused have colours of
 * their own, while waiting keeps those of .state. The rule for [hidden] is needed because the one
 * for img sets display, which would otherwise show the hidden preview in the leave form.
 */
const STYLE = new Markup(`
  :root { color-scheme: light; font: 15px/1.7 system-ui, "Noto Sans CJK SC", sans-serif; color: #1c2a2c; background: #f6f8f7 }
  body { max-width: 720px; margin: 0 auto; padding: 24px 32px 48px }
  header { display: flex; justify-content: space-between; align-items: center; gap: 16px; margin-bottom: 24px; color: #51605f; font-size: 13px }
  header a { color: inherit; text-decoration: none }
  h1 { margin: 0 0 4px; font-size: 24px; line-height: 1.4 }
  h2 { margin: 28px 0 4px; font-size: 17px }
  p { margin: 0 0 12px; overflow-wrap: anywhere }
  a { color: #1b6c74 }
  small, .note { color: #51605f; font-size: 13px }
  img { display: block; max-width: 100%; margin: 16px 0; border-radius: 8px }
  ul.list { padding: 0; list-style: none }
  ul.list a { display: block; padding: 14px 18px; margin-bottom: 10px; border: 1px solid #dfe5e3; border-radius: 8px; background: #fff; color: inherit; text-decoration: none }
  ul.list a:hover { border-color: #27777d }
  ul.list strong, ul.list small { display: block }
  .acting li { display: flex; gap: 8px; align-items: center; margin: 0 -4px 2px; padding: 4px; content-visibility: auto; contain-intrinsic-height: auto 60px }
  .acting li > :is(a, div) { flex: 1; min-width: 0; margin: 0; overflow-wrap: anywhere }
  .acting strong, .acting small { display: block }
  .acting button { padding: 4px 12px }
  button.link, button.link:hover { padding: 0; background: none; color: #1b6c74 }
  pre { overflow-wrap: anywhere; white-space: pre-wrap; font: inherit }
  form#document { max-width: none }
  #content { display: contents }
  .bar { display: flex; position: sticky; bottom: 0; gap: 14px; align-items: center; padding: 10px 0; background: #f6f8f7 }
  /* Else whoever writes at the end of a long text writes behind the bar. */
  :root:has(.bar) { scroll-padding-bottom: 80px }
  .bar button { flex: none }
  .bar:has(> #notice:only-child:empty) { padding: 0 }
  select { justify-self: start; padding: 4px 8px; border: 1px solid #aebbb8; border-radius: 6px; background: #fff; font: inherit }
  table.sheet tr > :first-child { width: auto; color: inherit }
  table.sheet td:has(input) { padding: 0; background: #fff }
  table.sheet input { box-sizing: border-box; width: 100%; border: 0; border-radius: 0; background: none }
  nav { display: flex; flex-wrap: wrap; align-items: center; gap: 4px 18px; margin: 12px 0 18px }
  nav a:not(.button) { padding: 4px 0; border-bottom: 2px solid transparent; color: #51605f; text-decoration: none }
  nav a:not(.button):hover { color: #1c2a2c }
  nav a[aria-current] { border-color: #27777d; color: #1c2a2c }
  nav .button { margin-left: auto }
  .state { margin-left: 8px; padding: 1px 8px; border-radius: 4px; background: #e8eeec; color: #51605f; font-size: 13px; font-weight: 400; vertical-align: 2px }
  .state.approved { background: #dceee3; color: #1d6340 }
  .state.refused { background: #fae4e1; color: #a02c22 }
  dl { display: grid; grid-template-columns: max-content 1fr; gap: 8px 20px }
  dt { color: #51605f }
  dd { margin: 0; overflow-wrap: anywhere }
  dd p:last-child { margin: 0 }
  table { width: 100%; border-collapse: collapse; table-layout: fixed; background: #fff }
  th, td { height: 36px; padding: 0 4px; border: 1px solid #dfe5e3; font-weight: 400; text-align: center; overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
  th small { display: block; line-height: 1.3 }
  thead th { height: 52px }
  tr > :first-child { width: 56px; color: #51605f }
  td { background: #f1f4f3 }
  td a { text-decoration: none; color: inherit }
  td.own { background: #dceeec }
  td:has(button) { padding: 0; background: #fff }
  td button { width: 100%; height: 100%; padding: 0; border-radius: 0; background: none; color: #1b6c74 }
  td button:hover { background: #e4f1f0 }
  [hidden] { display: none }
  form { display: grid; gap: 14px; max-width: 420px; margin: 20px 0 16px }
  form:has(table) { max-width: none }
  form p { margin: 0 }
  .pair { display: flex; gap: 18px }
  .pair > * { flex: 1; min-width: 0 }
  .pick > span { display: block; color: #51605f; font-size: 13px }
  .pick label { display: inline; margin-right: 18px; color: inherit; font-size: 15px }
  .pick output { display: block; overflow-wrap: anywhere }
  .pick img { max-height: 120px; margin: 10px 0 0 }
  label { display: grid; gap: 4px; font-size: 13px; color: #51605f }
  input:not([type=radio]), textarea { padding: 8px 10px; border: 1px solid #aebbb8; border-radius: 6px; background: #fff; color: #1c2a2c; font: inherit; font-size: 15px }
  h1 input:not([type=radio]) { box-sizing: border-box; min-width: 8em; max-width: 100%; margin-left: -9px; padding: 0 8px; font: inherit; field-sizing: content }
  textarea { min-height: 96px; resize: vertical }
  button, .button { justify-self: start; padding: 8px 22px; border: 0; border-radius: 6px; background: #27777d; color: #fff; font: inherit; text-decoration: none; cursor: pointer }
  button:hover, .button:hover { background: #1b6c74 }
  button.second { background: #fff; box-shadow: inset 0 0 0 1px #aebbb8; color: #1b6c74 }
  button.second:hover { background: #e4f1f0 }
  button:disabled { opacity: 0.5; cursor: default }
  .choices { display: flex; gap: 12px }
  :focus-visible { outline: 2px solid #27777d; outline-offset: 2px }
  [role=alert] { margin: 0; color: #b3261e }
  @media (max-width: 400px) {
    body { padding: 10px 24px }
    header { margin-bottom: 6px }
    h1 { font-size: 17px }
    form { gap: 6px; margin-top: 6px }
  }`);

/**
 * A complete page in the style of the organisation. It names an empty icon, because browsers would ask for one by
 * themselves a moment later.
 */
export function pageOf(title: string, organisation: string, content: Markup, person = ""): string {
  // Title, organisation and person are strings and get escaped; content is inserted as it stands.
  // The locale is read at each call and turned into a language tag, zh_CN into zh-CN. Without a
  // person the span in the header stays empty.
  return html`<!doctype html>
<html lang="${i18n.locale.replace("_", "-")}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<link rel="icon" href="data:,">
<title>${title}</title>
<style>${STYLE}</style>
<body>
<header><a href="/">${organisation}</a><span>${person}</span></header>
<main>${content}</main>
</body>
</html>`.text;
}
