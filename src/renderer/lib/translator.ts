import { fill, type Locale, lookUp, type TranslationTable, type Values } from "../../common/translator.ts";

/** Organisations may call these features otherwise. */
declare global {
  var _caboraName: string | undefined;
  var _notaroName: string | undefined;
}

const tables = import.meta.glob<TranslationTable>("../../../i18n/files/lang/*.json", { import: "default" });
let table: TranslationTable = {};

/** The page's language; "system" has been resolved. */
export const i18n = { locale: "zh_CN" as Locale, t, tc };

/** A page lives in one language: only its table is loaded. */
export async function loadTranslations(search: string): Promise<void> {
  const query = new URLSearchParams(search);
  const lang = query.get("lang") ?? "zh_CN";
  i18n.locale = (lang === "system" ? (query.get("system") ?? "zh_CN") : lang) as Locale;
  document.documentElement.lang = i18n.locale.replace("_", "-");
  table = (await tables[`../../../i18n/files/lang/${i18n.locale}.json`]?.()) ?? {};
}

export function t(key: string, values: Values = {}): string {
  return finish(lookUp(table, key), values);
}

/** Chooses among the forms of a text: for one and many, or for none, one and many. */
export function tc(key: string, count: number, values: Values = {}): string {
  const forms = lookUp(table, key).split("|");
  const [none, one, many] = forms.length > 2 ? forms : [forms.at(-1), ...forms];
  const form = count === 0 ? none : count === 1 ? one : many;
  return finish((form ?? forms[0] ?? "").trim(), { a: count, ...values });
}

function finish(text: string, values: Values): string {
  return fill(text, (name) => String(values[name] ?? ""))
    .replace("Cabora", () => globalThis._caboraName || "Cabora")
    .replace("Notaro", () => globalThis._notaroName || "Notaro");
}
