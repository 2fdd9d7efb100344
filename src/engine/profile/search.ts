import type { PeopleCommands } from "../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { caseless } from "../../common/caseless.ts";
import { i18n } from "../../common/translator.ts";
import type { Context, Handlers } from "../context.ts";
import { seesDirectory } from "./directory.ts";
import { Hidden } from "./hidden.ts";
import { recordsOf } from "./records.ts";

export const search: Handlers<Pick<PeopleCommands, "profile/search">> = {
  "profile/search": ({ keyword, userCount, needContainMemberIds }, context) => {
    const userIdList = findPeople(context, keyword, userCount, needContainMemberIds);
    const userDescList = recordsOf(context.organisation, context.me, userIdList).map((user) => ({
      userId: user.userId,
      userDescription: whyFound(user, keyword),
    }));
    return { userIdList, userDescList };
  },
};

/**
 * Colleagues and contacts outside, or only those among whom to look; the best matches first. A mobile number finds its
 * owner only when it is whole: nobody can guess it digit by digit.
 */
export function findPeople(context: Context, keyword: string, most: number, among?: readonly UserId[]): UserId[] {
  const { organisation, me } = context;
  const wanted = caseless(keyword.trim());
  if (!wanted) return [];
  const typed = wanted.replaceAll(" ", "");
  const found = organisation.rows<{ userId: UserId }>`
    WITH noted AS (SELECT person FROM remarks WHERE owner = ${me} AND instr(caseless(name), ${wanted}))
    SELECT id AS userId FROM people
    WHERE (instr(search_text, ${typed}) OR id IN noted
        OR id IN (SELECT id FROM other_capitals WHERE instr(caseless(search_text), ${typed}))
        OR mobile = ${typed} AND NOT (hides | hides_outside) & ${Hidden.mobile})
      AND CASE
        WHEN ${Number(among !== undefined)} THEN id IN (SELECT value FROM json_each(${JSON.stringify(among ?? [])}))
        WHEN company = (SELECT company FROM people WHERE id = ${me})
          THEN status = 'member' AND ${Number(seesDirectory(context))}
        ELSE id IN (SELECT person FROM outside_contacts WHERE owner = ${me})
      END
    ORDER BY id IN noted DESC, instr(caseless(name), ${wanted}) = 1 DESC, instr(pinyin || ' ', ${wanted} || ' ') = 1 DESC,
      instr(replace(pinyin, ' ', ''), ${typed}) = 1 DESC, instr(initials, ${typed}) = 1 DESC, length(name), pinyin, id
    LIMIT ${most}`;
  return found.map(({ userId }) => userId);
}

/** The field by which somebody was found, if it is not their name. */
export function whyFound({ name, py, remarkName, englishName, account, phone }: UserRecord, keyword: string): string {
  const wanted = caseless(keyword.trim());
  const has = (text: string) => caseless(text).includes(wanted);
  if (has(remarkName)) return `${i18n.t("备注:")}${remarkName}`;
  if (has(name) || has(py)) return "";
  if (has(englishName)) return englishName;
  if (phone && has(phone)) return phone;
  return has(account) ? account : "";
}
