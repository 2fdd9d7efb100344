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
 * Colleagues, contacts outside and people outside whom `me` has met in a conversation, or only those among whom to look;
 * the best matches first. A mobile number finds its owner only when it is whole: nobody can guess it digit by digit.
 * People outside who do not show `me` how they can be reached are found by their names alone.
 */
export function findPeople(context: Context, keyword: string, most: number, among?: readonly UserId[]): UserId[] {
  const { organisation, me } = context;
  const wanted = caseless(keyword.trim());
  if (!wanted) return [];
  const typed = wanted.replaceAll(" ", "");
  // Wide letters and digits begin with the bytes EF BC or EF BD. Comparing all people in `caseless` form would be slow.
  const found = organisation.rows<{ userId: UserId }>`
    WITH noted AS (SELECT person FROM remarks WHERE owner = ${me} AND instr(caseless(name), ${wanted})),
      contacts AS (SELECT person FROM outside_contacts WHERE owner = ${me}),
      close_contacts AS (
        SELECT person FROM contacts
        WHERE EXISTS (SELECT 1 FROM outside_contacts WHERE owner = contacts.person AND person = ${me})),
      met AS (
        SELECT other.person FROM seats AS own
        CROSS JOIN rooms ON rooms.id = own.room AND outside <> 'none'
        CROSS JOIN seats AS other ON other.room = own.room AND other.is_member
        WHERE own.person = ${me} AND own.is_member)
    SELECT id AS userId FROM people
    WHERE (instr(search_text, ${typed}) OR id IN noted
        OR id IN (SELECT id FROM other_capitals WHERE instr(caseless(search_text), ${typed}))
        OR (instr(CAST(search_text AS BLOB), x'EFBC') OR instr(CAST(search_text AS BLOB), x'EFBD'))
          AND instr(caseless(search_text), ${typed})
        OR mobile = ${typed} AND NOT (hides | hides_outside) & ${Hidden.mobile})
      AND CASE
        WHEN ${Number(among !== undefined)} THEN id IN (SELECT value FROM json_each(${JSON.stringify(among ?? [])}))
        WHEN company = (SELECT company FROM people WHERE id = ${me})
          THEN status = 'member' AND ${Number(seesDirectory(context))}
        WHEN id IN close_contacts THEN 1
        WHEN id IN contacts OR id IN met
          THEN id IN noted OR instr(caseless(replace(name || char(10) || pinyin || char(10) || initials, ' ', '')), ${typed})
        ELSE 0
      END
    ORDER BY id IN noted DESC, instr(caseless(name), ${wanted}) = 1 DESC, instr(pinyin || ' ', ${wanted} || ' ') = 1 DESC,
      instr(replace(pinyin, ' ', ''), ${typed}) = 1 DESC, instr(initials, ${typed}) = 1 DESC,
      company = (SELECT company FROM people WHERE id = ${me}) OR id IN contacts DESC, length(name), pinyin, id
    LIMIT ${most}`;
  return found.map(({ userId }) => userId);
}

/** The field by which somebody was found, if it is not their name. */
export function whyFound(user: UserRecord, keyword: string): string {
  const { name, py, remarkName, englishName, account, phone, isExternal } = user;
  const wanted = caseless(keyword.trim());
  const has = (text: string) => caseless(text).includes(wanted);
  if (has(remarkName)) return `${i18n.t("备注:")}${remarkName}`;
  if (has(name) || has(py) || has(py.replaceAll(" ", ""))) return "";
  if (has(englishName)) return englishName;
  if (phone && has(phone)) return phone;
  return has(account) && !isExternal ? account : "";
}
