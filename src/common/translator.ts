import en_US from "../../i18n/files/lang/en_US.json" with { type: "json" };
import zh_CN from "../../i18n/files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "../../i18n/files/lang/zh_HK.json" with { type: "json" };
import { fill, type Locale, langResPath, lookUp, type TranslationTable, type Values } from "./texts.ts";

export type { Locale };

const tables: Record<Locale, TranslationTable> = { zh_CN, zh_HK, en_US };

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
