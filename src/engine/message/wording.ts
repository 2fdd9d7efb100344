import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import type { Sentence } from "./checking.ts";

/** In the language of whoever reads it here. */
export function lineFor(organisation: Reader, sentence: Sentence, isOwn: boolean): string {
  const { text, toOthers = text, person, values, terms = {} } = sentence;
  const name = person && organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${person}`?.name;
  const translated = Object.fromEntries(Object.entries(terms).map(([key, term]) => [key, i18n.t(term)]));
  return i18n.t(isOwn ? text : toOthers, { ...values, ...translated, name });
}

/** Puts the texts of a card into their places. */
export function reword(organisation: Reader, content: object, wording: Record<string, Sentence>): void {
  for (const [place, sentence] of Object.entries(wording)) {
    const path = place.split(".");
    const last = path.pop()!;
    const part = path.reduce<unknown>((at, name) => Object(at)[name], content);
    if (part instanceof Object && Object.hasOwn(part, last)) {
      Object.assign(part, { [last]: lineFor(organisation, sentence, false) });
    }
  }
}
