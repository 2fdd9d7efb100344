import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import { readableName } from "../profile/readableName.ts";
import type { Sentence } from "./checking.ts";

/** The text of a sentence in the reader's language. */
export function lineFor(organisation: Reader, reader: UserId, sentence: Sentence, isOwn: boolean): string {
  const { text, toOthers = text, person, people = {}, values, terms = {} } = sentence;
  const nameOf = (id: string) => readableName(organisation, reader, id);
  const names = Object.fromEntries(Object.entries(people).map(([key, id]) => [key, nameOf(id)]));
  const translated = Object.fromEntries(Object.entries(terms).map(([key, term]) => [key, i18n.t(term)]));
  return i18n.t(isOwn ? text : toOthers, { ...values, ...translated, ...names, name: person && nameOf(person) });
}

/**
 * Replaces the texts of a card by those in the reader's language. A place leads through the card's own fields alone:
 * "constructor.keys" would replace a function that the whole engine uses.
 */
export function reword(organisation: Reader, reader: UserId, content: object, wording: Record<string, Sentence>): void {
  for (const [place, sentence] of Object.entries(wording)) {
    const path = place.split(".");
    const last = path.pop()!;
    const part = path.reduce<unknown>(
      (at, name) => (Object.hasOwn(Object(at), name) ? Object(at)[name] : undefined),
      content,
    );
    if (part instanceof Object && Object.hasOwn(part, last)) {
      Object.assign(part, { [last]: lineFor(organisation, reader, sentence, false) });
    }
  }
}
