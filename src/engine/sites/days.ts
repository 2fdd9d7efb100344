/** For example "2026-05-04". */
export type Day = string;

export const today = (): Day => new Date().toLocaleDateString("sv-SE");

/** For example "08:57". */
export const timeNow = (): string => new Date().toLocaleTimeString("sv-SE", { hour: "2-digit", minute: "2-digit" });

export const isDay = (text: string): boolean =>
  /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(Date.parse(text)) && addDays(text, 0) === text;

export function addDays(day: Day, count: number): Day {
  const date = new Date(day);
  date.setUTCDate(date.getUTCDate() + count);
  return date.toISOString().slice(0, 10);
}

/** Includes the first and the last day. */
export const daysBetween = (first: Day, last: Day): number => (Date.parse(last) - Date.parse(first)) / 86_400_000 + 1;

/** For example "5月4日 周一". */
export function wordsFor(day: Day): string {
  const words = { month: "long", day: "numeric", weekday: "short", timeZone: "UTC" } as const;
  return new Date(day).toLocaleDateString("zh-CN", words).replace("日周", "日 周");
}
