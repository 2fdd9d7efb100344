/** Turn round what is written behind them: what reads "exe.jpg" may be a program, "gpj.exe". */
const TURNS = /[\u202a-\u202e\u2066-\u2069]+/g;
const BREAKS = /[\p{Cc}\p{Zl}\p{Zp}]+/gu;

/** Of a person, a group or a file: it stands in one line, amid what others say. Empty when nobody would see it. */
export function plainName(name: string): string {
  const plain = name.replace(TURNS, "").replace(BREAKS, " ").trim();
  return /[^\p{Z}\p{C}]/u.test(plain) ? plain : "";
}
