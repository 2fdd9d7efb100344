import en_US from "../../i18n/files/lang/en_US.json" with { type: "json" };
import zh_CN from "../../i18n/files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "../../i18n/files/lang/zh_HK.json" with { type: "json" };

export type Locale = "zh_CN" | "zh_HK" | "en_US";

/** A text's key is the text itself in simplified Chinese. */
export type TranslationTable = Record<string, string>;

export type Values = Record<string, string | number | boolean | null | undefined>;

const tables: Record<Locale, TranslationTable> = { zh_CN, zh_HK, en_US };

/** Texts made at run time pass through here too: what no table has is shown as it is. */
export function lookUp(table: TranslationTable | undefined, key: string): string {
  return (table && Object.hasOwn(table, key) && table[key]) || key;
}

/** A placeholder for which `valueFor` gives nothing stays. Braces inside a value are the value's own. */
export function fill(text: string, valueFor: (name: string) => string | undefined): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name) => valueFor(name) ?? placeholder);
}

/** Windows and macOS packages carry pictures for each language; Linux packages have one set. */
export function langResPath(path: string, locale: Locale, platform: NodeJS.Platform): string {
  const perLanguage = platform === "win32" || platform === "darwin";
  return `static/image/${perLanguage ? `custom_pack_lang_res/${locale}/` : ""}${path}`;
}

function t(key: string, values: Values = {}): string {
  return fill(lookUp(tables[i18n.locale], key), (name) =>
    Object.hasOwn(values, name) && values[name] ? String(values[name]) : undefined,
  );
}

/** The host's translator. Pages have their own over the same tables: it chooses plural forms, this one does not. */
export const i18n = { locale: "zh_CN" as Locale, t, tc: t };

export function getLangResPath(path: string): string {
  return langResPath(path, i18n.locale, process.platform);
}
