export type Locale = "zh_CN" | "zh_HK" | "en_US";

interface Language {
  /** As the language itself has it. */
  name: string;
  /** Names of people are shown in Latin letters first, where there is room for one only. */
  hasLatinNames: boolean;
  /** Behind the number of a year stands a word for it. */
  hasWordForYear: boolean;
  /** Between a date and its weekday. */
  beforeWeekday: "" | " ";
  /** Before noon, a clock of twelve hours shows what one of 24 does: 00 and 09, not 12 and 9. */
  hasMorningsOf24Hours: boolean;
}

const CHINESE = { hasLatinNames: false, hasWordForYear: true, beforeWeekday: "", hasMorningsOf24Hours: true } as const;

/** What differs between languages beside their texts. */
export const LANGUAGES: Record<Locale, Language> = {
  zh_CN: { ...CHINESE, name: "简体中文" },
  zh_HK: { ...CHINESE, name: "繁體中文" },
  en_US: {
    name: "English",
    hasLatinNames: true,
    hasWordForYear: false,
    beforeWeekday: " ",
    hasMorningsOf24Hours: false,
  },
};

/** A text's key is the text itself in simplified Chinese. */
export type TranslationTable = Record<string, string>;

export type Values = Record<string, string | number | boolean | null | undefined>;

/** Returns the key itself if the table does not have it, as for texts made at run time. */
export function lookUp(table: TranslationTable | undefined, key: string): string {
  return (table && Object.hasOwn(table, key) && table[key]) || key;
}

/**
 * Replaces placeholders such as {name}. Those without a value stay as they are, and braces inside a value are not
 * replaced.
 */
export function fill(text: string, valueFor: (name: string) => string | undefined): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name) => withoutStacks(valueFor(name) ?? placeholder));
}

/** No language uses more than eight marks on a letter. Names with hundreds of them would cover the text around them. */
const withoutStacks = (value: string): string => value.replace(/(\p{M}{8})\p{M}+/gu, "$1");

/** Windows and macOS packages carry pictures for each language; Linux packages have one set. */
export function langResPath(path: string, locale: Locale, platform: NodeJS.Platform): string {
  const perLanguage = platform === "win32" || platform === "darwin";
  return `static/image/${perLanguage ? `custom_pack_lang_res/${locale}/` : ""}${path}`;
}
