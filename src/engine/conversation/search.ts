import { setImmediate as otherCalls } from "node:timers/promises";
import type { ConversationListCommands, MatchedMember, PlaceSearch } from "../../bridge/commands/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentRecord } from "../../bridge/people.ts";
import { namesIn } from "../../common/nameList.ts";
import type { Context, Handlers } from "../context.ts";
import { searchConversation } from "../message/finding.ts";
import { chainsOf, seesDirectory } from "../profile/directory.ts";
import { recordsOf } from "../profile/records.ts";
import { findPeople, whyFound } from "../profile/search.ts";
import { soundsLike } from "../profile/spelling.ts";
import { searchHistory } from "./messageManager.ts";
import { conversationOf, type RoomId } from "./rooms.ts";
import { rowsOfRooms } from "./rows.ts";

export const search: Handlers<
  Pick<
    ConversationListCommands,
    "conversation/search" | "conversation/findOptimumUsers" | "conversation/searchUserAndConver"
  >
> = {
  "conversation/search": (asked, context) => {
    if (asked.searchType === "messagesInConver") return searchConversation(asked, context);
    const apps = roomsNamed(context, asked.keyword, "app", asked.appConversationCount);
    return { applicationConversationIdList: apps.map(conversationOf) };
  },

  "conversation/findOptimumUsers": ({ userNames }, context) => {
    const names = namesIn(userNames);
    const found = seesDirectory(context) ? peopleByName(context, names) : new Map<string, UserId>();
    return {
      matchUserIds: [...new Set(names.flatMap((name) => found.get(name.toLowerCase()) ?? []))],
      unMatchStings: names.filter((name) => !found.has(name.toLowerCase())),
    };
  },

  "conversation/searchUserAndConver": async (asked, context) => {
    switch (asked.searchType) {
      case "user": {
        const { users, matchItem } = foundPeople(context, asked);
        return { users, matchItem };
      }
      case "userAndConversation": {
        const spelled = await groupsSpelled(asked, context);
        const people = peopleCalled(context, asked, ALL);
        const { users, matchItem } = foundPeople(context, asked, people.slice(0, asked.userCount ?? 0));
        return { users, matchItem, ...foundConversations(asked, context, people, spelled) };
      }
      case "collectionConversation": {
        // They are shown before all people: whoever types a colleague's name means the colleague, not their group.
        const spelled = await groupsSpelled(asked, context);
        const { conversations } = foundConversations({ ...asked, conversationCount: ALL }, context, [], spelled);
        return { conversations: conversations.filter(({ isCollect }) => isCollect).slice(0, asked.conversationCount) };
      }
      case "department":
        return { departmentList: foundDepartments(asked, context) };
      case "server": {
        if (asked.serverSearchType === 2) return { serverDepartmentList: foundDepartments(asked, context) };
        const { users, ...beside } = foundPeople(context, asked);
        // The best come last: clients take from the end what they add to their own.
        return { users: users.reverse(), ...beside };
      }
      case "messageManager":
        return searchHistory(asked, context);
    }
  },
};

const ALL = 10_000;
const SPELLED_AT_ONCE = 200;

/** By the name in small letters. Of several people with one name the one with whom this person has most to do. */
function peopleByName({ organisation, me }: Context, names: readonly string[]): Map<string, UserId> {
  const asked = JSON.stringify(names.map((name) => name.toLowerCase()));
  // However many names there are, everybody is looked at once.
  const people = organisation.rows<{ id: UserId; name: string; englishName: string; account: string }>`
    WITH asked AS MATERIALIZED (SELECT value FROM json_each(${asked}))
    SELECT id, lower(name) AS name, lower(replace(english_name, ' ', '')) AS englishName, lower(account) AS account
    FROM people LEFT JOIN contact_counts ON owner = ${me} AND person = id
    WHERE company = (SELECT company FROM people WHERE id = ${me}) AND status = 'member'
      AND (lower(name) IN asked OR lower(replace(english_name, ' ', '')) IN asked OR lower(account) IN asked)
    ORDER BY count DESC, id`;
  const found = new Map<string, UserId>();
  for (const { id, ...called } of people) {
    for (const name of Object.values(called)) if (!found.has(name)) found.set(name, id);
  }
  return found;
}

function peopleCalled(context: Context, { keyword = "" }: PlaceSearch, most: number): UserId[] {
  const wanted = keyword.trim().toLowerCase();
  return wanted ? findPeople(context, wanted, most) : [];
}

function foundPeople(
  context: Context,
  asked: PlaceSearch,
  found: readonly UserId[] = peopleCalled(context, asked, asked.userCount ?? 0),
) {
  const { organisation, me } = context;
  const wanted = asked.keyword?.trim().toLowerCase() ?? "";
  const matchItem = organisation.rows<{ userId: UserId; frequence: number }>`
    SELECT value AS userId, coalesce(count, 0) AS frequence FROM json_each(${JSON.stringify(found)})
    LEFT JOIN contact_counts ON owner = ${me} AND person = value ORDER BY key`;
  const departmentInfos = chainsOf(context, found);
  const chains = new Map(departmentInfos.map(({ userId, allDepartmentInfo }) => [userId, allDepartmentInfo]));
  const users = recordsOf(organisation, me, found).map((user) => ({
    ...user,
    searchUserDesc: whyFound(user, wanted),
    searchUserDepartmetChain: chains.get(user.userId)?.[0]?.departmentChain ?? "",
  }));
  return { users, matchItem, departmentInfos };
}

/** Groups whose Chinese names sound like the letters typed, in full or by their initials. */
async function groupsSpelled({ keyword = "" }: PlaceSearch, { organisation, me }: Context): Promise<RoomId[]> {
  const typed = keyword.toLowerCase().replaceAll(" ", "");
  if (!/^[a-z]{2,}$/.test(typed)) return [];
  const groups = organisation.rows<{ room: RoomId; name: string }>`
    SELECT room, name FROM seats JOIN rooms ON rooms.id = room
    WHERE person = ${me} AND (is_member OR removed_at IS NULL) AND room GLOB '[RE]:*' AND name <> ''
    ORDER BY length(name), room`;
  const found: RoomId[] = [];
  for (const [at, { room, name }] of groups.entries()) {
    if (at % SPELLED_AT_ONCE === 0) await otherCalls(); // the first time each name has to be spelled
    if (await soundsLike(name, typed)) found.push(room);
  }
  return found;
}

function foundConversations(
  asked: PlaceSearch,
  context: Context,
  people: readonly UserId[] = peopleCalled(context, asked, ALL),
  spelled: readonly RoomId[] = [],
) {
  const { organisation, me } = context;
  const { keyword = "", conversationCount = 0, appConversationCount = 0 } = asked;
  const wanted = keyword.trim().toLowerCase();
  const named = wanted ? roomsNamed(context, wanted, "group", conversationCount) : [];
  const groups = [...new Set([...named, ...spelled])].slice(0, conversationCount);
  // The plus makes it go through the members of each group, not through thousands of found people for each group.
  const withMember = organisation.rows<{ room: RoomId; person: UserId }>`
    SELECT own.room, min(other.person) AS person FROM seats AS own
    JOIN seats AS other ON other.room = own.room AND other.is_member
      AND +other.person IN (SELECT value FROM json_each(${JSON.stringify(people)}))
    WHERE own.person = ${me} AND own.is_member AND own.room GLOB '[RE]:*' AND other.person <> ${me}
      AND own.room NOT IN (SELECT value FROM json_each(${JSON.stringify(groups)}))
    GROUP BY own.room LIMIT ${Math.max(conversationCount - groups.length, 0)}`;
  const matches = new Map(
    recordsOf(organisation, me, [...new Set(withMember.map(({ person }) => person))]).map(
      ({ userId, name, englishName, realName, remarkName }): [UserId, MatchedMember] => [
        userId,
        // Clients show the English name before the other one: it comes only when it is what was looked for.
        {
          userId,
          name,
          englishName: englishName.toLowerCase().includes(wanted) ? englishName : "",
          realName,
          remarkName,
        },
      ],
    ),
  );
  const rooms = [...groups, ...withMember.map(({ room }) => room)];
  return {
    conversations: rowsOfRooms(organisation, me, rooms),
    conversationUserListMap: Object.fromEntries(
      withMember.map(({ room, person }) => [conversationOf(room), [me, matches.get(person)!] as const]),
    ),
    applicationConversationList: rowsOfRooms(
      organisation,
      me,
      wanted ? roomsNamed(context, wanted, "app", appConversationCount) : [],
    ),
  };
}

function roomsNamed({ organisation, me }: Context, keyword: string, kind: "group" | "app", most: number): RoomId[] {
  const wanted = keyword.trim().toLowerCase();
  const rooms = organisation.rows<{ room: RoomId }>`
    SELECT room FROM seats JOIN rooms ON rooms.id = room
    LEFT JOIN apps ON room GLOB 'O:*' AND apps.id = CAST(owner AS INTEGER)
    WHERE seats.person = ${me} AND (is_member OR removed_at IS NULL) AND instr(lower(coalesce(apps.name, rooms.name)), ${wanted})
      AND CASE WHEN ${kind} = 'app' THEN apps.id IN (SELECT app FROM app_users WHERE app_users.person = ${me})
        ELSE room GLOB '[RE]:*' END
    ORDER BY length(rooms.name), room LIMIT ${most}`;
  return rooms.map(({ room }) => room);
}

function foundDepartments({ keyword = "", departmentCount = 0 }: PlaceSearch, context: Context) {
  const { organisation, me } = context;
  const wanted = keyword.trim().toLowerCase();
  if (!wanted || !seesDirectory(context)) return [];
  const departments = organisation.rows<Omit<DepartmentRecord, "parentDepartmentName">>`
    SELECT departments.id AS departmentId, departments.name, above.id AS superiorDepartmentId,
      coalesce(above.name, '') AS superiorName
    FROM departments LEFT JOIN departments AS above ON above.id = departments.parent
    WHERE departments.company = (SELECT company FROM people WHERE id = ${me}) AND instr(lower(departments.name), ${wanted})
    ORDER BY length(departments.name), departments.place LIMIT ${departmentCount}`;
  return departments.map((department) => ({ ...department, parentDepartmentName: department.superiorName }));
}
