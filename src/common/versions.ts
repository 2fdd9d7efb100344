/** Whether a text is a valid version. Versions come from servers and become part of file names. */
export function isVersion(text: string): boolean {
  return /^\d+(?:\.\d+)*$/.test(text);
}

export function isOlder(version: string, least: string): boolean {
  const [have, need] = [version, least].map((text) => text.split(".").map(Number));
  for (const [place, number] of need!.entries()) {
    const difference = (have![place] ?? 0) - number;
    if (difference !== 0) return difference < 0;
  }
  return false;
}
