/** After the last conversation of a working day. */
export const EVENING = 18;

/**
 * Weekends do not count, and nothing depends on the time of day: the sample's chats follow each other alike whenever an
 * organisation is made.
 */
export function atWork(now: number, workdaysAgo: number, hour: number): number {
  const date = new Date(now * 1000);
  for (let left = workdaysAgo; left > 0; ) {
    date.setDate(date.getDate() - 1);
    const isWeekend = date.getDay() % 6 === 0;
    if (!isWeekend) left--;
  }
  return date.setHours(hour, 0, 0, 0) / 1000;
}
