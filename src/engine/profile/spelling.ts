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

/** Cached, because a search spells the same names again with every letter. */
const spellings = new Map<string, Spelling>();

/** Whether the typed letters match the name's pinyin from the beginning of a syllable, or its initials. */
export async function soundsLike(name: string, letters: string): Promise<boolean> {
  if (!spellings.has(name)) spellings.set(name, await spell(name));
  const { pinyin, initials } = spellings.get(name)!;
  const syllables = pinyin.split(" ");
  return initials.includes(letters) || syllables.some((_, at) => syllables.slice(at).join("").startsWith(letters));
}
