import { AsyncLocalStorage } from "node:async_hooks";
import en_US from "../../i18n/files/lang/en_US.json" with { type: "json" };
import zh_CN from "../../i18n/files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "../../i18n/files/lang/zh_HK.json" with { type: "json" };
import { fill, type Locale, langResPath, lookUp, type TranslationTable, type Values } from "./texts.ts";

export type { Locale };

const tables: Record<Locale, TranslationTable> = { zh_CN, zh_HK, en_US };
const reader = new AsyncLocalStorage<Locale>();
let own: Locale = "zh_CN";

function t(key: string, values: Values = {}): string {
  const text = lookUp(tables[i18n.locale], key);
  const form = /[|｜]/.test(key) ? text : text.split(" | ")[0]!;
  return fill(form, (name) => (Object.hasOwn(values, name) && values[name] ? String(values[name]) : undefined));
}

/** The host's translator. Pages have their own over the same tables: it chooses plural forms, this one takes the first. */
export const i18n = {
  /** The client's own language, and inside `inLanguage` that of whoever is answered. */
  get locale() {
    return reader.getStore() ?? own;
  },
  set locale(locale: Locale) {
    own = locale;
  },
  t,
  tc: t,
};

/** Does a piece of work, with all that it waits for, in the language of somebody else than this client's person. */
export const inLanguage = <Result>(locale: Locale, work: () => Result): Result => reader.run(locale, work);

export function getLangResPath(path: string): string {
  return langResPath(path, i18n.locale, process.platform);
}
