/**
 * Turns a number of bytes into short text, in steps of 1024. Both formats share one conversion and
 * differ in decimals and spacing.
 */
const UNITS = ["B", "K", "M", "G", "T", "P"];

/** "1.5 K" */
export function readablizeBytes(size: number | string): string {
  const [value, unit] = inUnits(size);
  return value === 0 ? "0 B" : `${value.toFixed(unit < 2 ? 1 : 2)} ${UNITS[unit]}`;
}

/** "2K" */
export function readablizeSimpleBytes(size: number | string): string {
  const [value, unit] = inUnits(size);
  return value === 0 ? "0 B" : `${value.toFixed(0)}${UNITS[unit]}`;
}

function inUnits(size: number | string): [value: number, unit: number] {
  // Text that is not a number becomes NaN and then 0, so it is shown as "0 B".
  let value = Math.trunc(Number(size)) || 0;
  let unit = 0;
  // Stops at the last unit, so larger values stay in P.
  while (value >= 1024 && unit < UNITS.length - 1) {
    value /= 1024;
    unit++;
  }
  return [value, unit];
}
