const UNITS = ["Byte", "KB", "MB", "GB"] as const;

/** The sent and the total amount in a suitable unit, and the percentage. */
export function uploadAmounts({ current, total }: { current: number; total: number }) {
  const power = Math.min(Math.floor(Math.log2(Math.max(total, 1)) / 10), UNITS.length - 1);
  const [sent, whole] = [current, total].map((bytes) => Math.trunc(bytes / 1024 ** power)) as [number, number];
  const percent = whole === 0 ? 0 : Math.min(Math.trunc((sent / whole) * 100), 100);
  return { sent, whole, unit: UNITS[power]!, percent };
}
