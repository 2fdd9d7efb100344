import type { UserId } from "../../bridge/ids.ts";
import { LANGUAGES } from "../../common/texts.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import { Hidden } from "./hidden.ts";

/**
 * The name of a person in a text for `reader`, who gets the one that they can read. Undefined for an unknown id. Names that
 * pages show follow the same rule (`latinName` there).
 */
export function readableName(organisation: Reader, reader: UserId, person: string): string | undefined {
  const found = organisation.row<{ name: string; latinName: string | null }>`
    SELECT name, (SELECT person.english_name FROM people AS reader WHERE reader.id = ${reader}
      AND reader.company = person.company AND NOT person.hides & ${Hidden.englishName}) AS latinName
    FROM people AS person WHERE id = ${person}`;
  return (LANGUAGES[i18n.locale].hasLatinNames && found?.latinName) || found?.name;
}
