/** Text that is markup already. Whatever else stands in a page is escaped. */
export class Markup {
  readonly text: string;

  constructor(text: string) {
    this.text = text;
  }
}

type Value = string | number | Markup | Markup[] | undefined;

export function html(parts: TemplateStringsArray, ...values: Value[]): Markup {
  return new Markup(parts.reduce((whole, part, index) => whole + markupOf(values[index - 1]) + part));
}

function markupOf(value: Value): string {
  if (value instanceof Markup) return value.text;
  if (Array.isArray(value)) return value.map(({ text }) => text).join("");
  return String(value ?? "").replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

/** Each line of a text is a paragraph. */
export const paragraphs = (text: string): Markup[] =>
  text.split("\n").flatMap((line) => (line.trim() ? [html`<p>${line}</p>`] : []));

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
  img { display: block; width: 100%; margin: 16px 0; border-radius: 8px }
  ul.list { padding: 0; list-style: none }
  ul.list a { display: block; padding: 14px 18px; margin-bottom: 10px; border: 1px solid #dfe5e3; border-radius: 8px; background: #fff; color: inherit; text-decoration: none }
  ul.list a:hover { border-color: #27777d }
  ul.list strong, ul.list small { display: block }
  form { display: grid; gap: 14px; max-width: 420px; margin-top: 20px }
  label { display: grid; gap: 4px; font-size: 13px; color: #51605f }
  input, textarea { padding: 8px 10px; border: 1px solid #aebbb8; border-radius: 6px; background: #fff; color: #1c2a2c; font: inherit; font-size: 15px }
  textarea { min-height: 120px; resize: vertical }
  button { justify-self: start; padding: 8px 22px; border: 0; border-radius: 6px; background: #27777d; color: #fff; font: inherit; cursor: pointer }
  button:hover { background: #1b6c74 }
  :focus-visible { outline: 2px solid #27777d; outline-offset: 2px }
  [role=alert] { margin: 0; color: #b3261e }`);

/** A whole page of the organisation's. */
export function pageOf(title: string, organisation: string, content: Markup, person = ""): string {
  return html`<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>${STYLE}</style>
<body>
<header><a href="/">${organisation}</a><span>${person}</span></header>
<main>${content}</main>
</body>
</html>`.text;
}
