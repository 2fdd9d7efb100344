/** The colour token of each kind of file, its extensions, and the letter that is shown instead of the extension. */
const KINDS: [colour: string, endings: string[], letter?: string][] = [
  ["word", ["doc", "docx", "docm", "wps", "odt"], "W"],
  ["sheet", ["xls", "xlsx", "xlsm", "et", "ods"], "X"],
  ["slides", ["ppt", "pptx", "dps", "odp"], "P"],
  ["pdf", ["pdf"]],
  ["picture", ["png", "jpg", "jpeg", "gif", "bmp", "webp", "tif", "tiff", "svg"]],
  ["sound", ["mp3", "wav", "amr", "ogg", "m4a", "flac", "mp4", "mov", "mkv", "avi", "wmv", "webm", "rm", "rmvb"]],
  ["archive", ["zip", "rar", "7z", "tar", "gz", "xz", "bz2"]],
];

const LONGEST_LETTERS = 4;

export function sheetOf(name: string): { colour: string; letters: string } {
  const ending = /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? "";
  const [colour = "other", , letter] = KINDS.find(([, endings]) => endings.includes(ending)) ?? [];
  const isShort = /^[a-z\d]+$/.test(ending) && ending.length <= LONGEST_LETTERS;
  return { colour, letters: letter ?? (isShort ? ending.toUpperCase() : "") };
}
