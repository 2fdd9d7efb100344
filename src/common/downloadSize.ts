/** For the largest file that is downloaded automatically: the engine counts in KB, people and windows in MB. */
export const KB_IN_MB = 1024;

/** Old clients have stored MB, so a very small number is taken for MB. */
export function toMegabytes(size: number): number {
  return size < KB_IN_MB ? size : size / KB_IN_MB;
}
