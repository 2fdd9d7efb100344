interface Spelling {
  pinyin: string;
  initials: string;
}

/** How a name is typed on a Latin keyboard: "林晓雨" is "lin xiao yu", or "lxy" in short. */
export async function spell(name: string): Promise<Spelling> {
  // Loaded when needed: the dictionary is large, and names seldom change.
  const { pinyin } = await import("pinyin-pro");
  const syllables = pinyin(name, {
    toneType: "none",
    type: "array",
    surname: "head",
    nonZh: "consecutive",
    v: true,
  }).flatMap((syllable) => syllable.toLowerCase().match(/[\p{L}\d]+/gu) ?? []);
  return { pinyin: syllables.join(" "), initials: syllables.map(([letter]) => letter).join("") };
}

/** How each syllable can be read. Cached, because a search compares the same names again with every letter. */
const readings = new Map<string, string[][]>();

/** Whether the typed letters match the name's pinyin from the beginning of a syllable, or its initials. */
export async function soundsLike(name: string, letters: string): Promise<boolean> {
  if (!readings.has(name)) readings.set(name, await readingsOf(name));
  const syllables = readings.get(name)!;
  return syllables.some((_, at) => beginWith(syllables, at, letters));
}

async function readingsOf(name: string): Promise<string[][]> {
  const { polyphonic } = await import("pinyin-pro");
  const syllables = polyphonic(name, { toneType: "none", type: "array", nonZh: "consecutive", v: true });
  // What is not Chinese comes as one piece, however many words it has.
  return syllables.flatMap((read) =>
    read.length > 1 ? [read] : (read[0]?.toLowerCase().match(/[\p{L}\d]+/gu) ?? []).map((word) => [word]),
  );
}

/** Each syllable can be typed whole or by its initial, the last one also in part. */
function beginWith(syllables: readonly string[][], at: number, letters: string): boolean {
  const read = syllables[at] ?? [];
  return read.some(
    (syllable) =>
      syllable.startsWith(letters) ||
      [syllable, syllable.slice(0, 1)].some(
        (typed) => letters.startsWith(typed) && beginWith(syllables, at + 1, letters.slice(typed.length)),
      ),
  );
}
