/** Compares names as people sort them: Chinese ones by their sound, and "2" before "10". SQLite can do neither. */
export const { compare: compareNames } = new Intl.Collator("zh-CN", { numeric: true });
