import type { UserId } from "../../bridge/ids.ts";
import { LANGUAGES } from "../../common/texts.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import { Hidden } from "./hidden.ts";

/**
 * Where there is room for one name only, people get the one that they can read. Names that pages show follow the same rule
 * (`latinName` there).
 */
export function chooseName(name: string, englishName: string, hides: number): string {
  const isWanted = LANGUAGES[i18n.locale].hasLatinNames && !(hides & Hidden.englishName);
  return (isWanted && englishName) || name;
}

/** The name of a person in a text for `reader`. Undefined for an unknown id. Other companies see no English names. */
export function readableName(organisation: Reader, reader: UserId, person: string): string | undefined {
  return organisation.row<{ name: string }>`
    SELECT readable(person.name, iif(person.company = reader.company, person.english_name, ''), person.hides) AS name
    FROM people AS person JOIN people AS reader ON reader.id = ${reader} WHERE person.id = ${person}`?.name;
}
