import { fill, type Locale, langResPath, lookUp, type TranslationTable, type Values } from "../../common/texts.ts";
import { isMac, isWin32 } from "./platform.ts";

/** The organisation's own names for these two features. */
declare global {
  var _caboraName: string | undefined;
  var _notaroName: string | undefined;
}

/** Simplified Chinese needs no table: each key is its own text. */
const tables: Record<Exclude<Locale, "zh_CN">, () => Promise<{ default: TranslationTable }>> = {
  zh_HK: () => import("../../../i18n/files/lang/zh_HK.json"),
  en_US: () => import("../../../i18n/files/lang/en_US.json"),
};
let table: TranslationTable | undefined;

/** The page's language; "system" has been resolved. */
export const i18n = { locale: "zh_CN" as Locale, t, tc };

/** Loads the table of the page's language, which does not change afterwards. */
export async function loadTranslations(search: string): Promise<void> {
  const lang = getLang(search);
  i18n.locale = (lang === "system" ? (new URLSearchParams(search).get("system") ?? "zh_CN") : lang) as Locale;
  document.documentElement.lang = i18n.locale.replace("_", "-");
  table = await tableFor(i18n.locale);
}

const hasTable = (locale: Locale): locale is keyof typeof tables => Object.hasOwn(tables, locale);
const tableFor = async (locale: Locale) => (hasTable(locale) ? (await tables[locale]()).default : undefined);

/** For texts in a language that was just chosen and is not used yet. */
export async function translatorFor(locale: Locale): Promise<typeof t> {
  const other = await tableFor(locale);
  return (key, values = {}) => finish(lookUp(other, key), values);
}

/** The value of the settings, which may be "system". */
function getLang(search = location.search): string {
  return new URLSearchParams(search).get("lang") ?? "zh_CN";
}

export function getLangResPath(path: string): string {
  return langResPath(path, i18n.locale, isWin32() ? "win32" : isMac() ? "darwin" : "linux");
}

export function t(key: string, values: Values = {}): string {
  return finish(lookUp(table, key), values);
}

/** Chooses the singular or plural of a text. Some texts also have a form for zero. */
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
