import { setImmediate as otherCalls } from "node:timers/promises";
import type { ConversationListCommands, MatchedMember, PlaceSearch } from "../../bridge/commands/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentRecord } from "../../bridge/people.ts";
import { caseless } from "../../common/caseless.ts";
import { namesIn } from "../../common/nameList.ts";
import type { Context, Handlers } from "../context.ts";
import { searchConversation } from "../message/finding.ts";
import { chainsOf, seesDirectory } from "../profile/directory.ts";
import { recordsOf } from "../profile/records.ts";
import { findPeople, whyFound } from "../profile/search.ts";
import { soundsLike } from "../profile/spelling.ts";
import { countHistory, searchHistory } from "./messageManager.ts";
import { conversationOf, type RoomId, roomOf } from "./rooms.ts";
import { rowsOfRooms } from "./rows.ts";

export type SearchingCommand =
  | "conversation/search"
  | "conversation/findOptimumUsers"
  | "conversation/searchUserAndConver"
  | "conversation/countHistory"
  | "conversation/getFormerSpeakers";

export const search: Handlers<Pick<ConversationListCommands, SearchingCommand>> = {
  "conversation/search": async (asked, context) => {
    if (asked.searchType === "messagesInConver") return searchConversation(asked, context);
    const apps = await roomsCalled(context, asked.keyword, "app");
    return { applicationConversationIdList: apps.slice(0, asked.appConversationCount).map(conversationOf) };
  },

  "conversation/findOptimumUsers": ({ userNames }, context) => {
    const names = namesIn(userNames);
    const found = seesDirectory(context) ? peopleByName(context, names) : new Map<string, UserId>();
    return {
      matchUserIds: [...new Set(names.flatMap((name) => found.get(caseless(name)) ?? []))],
      unMatchStings: names.filter((name) => !found.has(caseless(name))),
    };
  },

  "conversation/countHistory": countHistory,

  "conversation/getFormerSpeakers": ({ conversationId }, { organisation, me }) => {
    const room = roomOf(conversationId, me);
    const speakers = organisation.rows<{ sender: UserId }>`
      SELECT DISTINCT sender FROM seats JOIN messages INDEXED BY counted_messages
        ON messages.room = seats.room AND number > after AND number <= until AND counts
      WHERE seats.person = ${me} AND seats.room = ${room} AND NOT (is_member AND sender IN
        (SELECT person FROM seats INDEXED BY members_of_room WHERE room = ${room} AND is_member))`;
    return { userIds: speakers.map(({ sender }) => sender) };
  },

  "conversation/searchUserAndConver": async (asked, context) => {
    switch (asked.searchType) {
      case "user": {
        const { users, matchItem } = foundPeople(context, asked);
        return { users, matchItem };
      }
      case "userAndConversation": {
        const people = peopleCalled(context, asked, ALL);
        const { users, matchItem } = foundPeople(context, asked, people.slice(0, asked.userCount ?? 0));
        return { users, matchItem, ...(await foundConversations(asked, context, people)) };
      }
      case "collectionConversation": {
        // Pages show groups above people. So groups that were found by a member's name are left out: the person is
        // meant.
        const { conversations } = await foundConversations({ ...asked, conversationCount: ALL }, context, []);
        return { conversations: conversations.filter(({ isCollect }) => isCollect).slice(0, asked.conversationCount) };
      }
      case "department":
        return { departmentList: await foundDepartments(asked, context) };
      case "server": {
        if (asked.serverSearchType === 2) return { serverDepartmentList: await foundDepartments(asked, context) };
        const { users, ...beside } = foundPeople(context, asked);
        // Best results last: pages take entries from the end.
        return { users: users.reverse(), ...beside };
      }
      case "messageManager":
        return searchHistory(asked, context);
    }
  },
};

const ALL = 10_000;
const SPELLED_AT_ONCE = 200;

/**
 * People by their names in `caseless` form. If several have the same name, it is the one with whom `me` has most
 * contact.
 */
function peopleByName({ organisation, me }: Context, names: readonly string[]): Map<string, UserId> {
  const asked = JSON.stringify(names.map(caseless));
  // One pass over all people, however many names are searched.
  const people = organisation.rows<{ id: UserId; name: string; englishName: string; account: string }>`
    WITH asked AS MATERIALIZED (SELECT value FROM json_each(${asked}))
    SELECT id, caseless(name) AS name, caseless(replace(english_name, ' ', '')) AS englishName, caseless(account) AS account
    FROM people LEFT JOIN contact_counts ON owner = ${me} AND person = id
    WHERE company = (SELECT company FROM people WHERE id = ${me}) AND status = 'member'
      AND (caseless(name) IN asked OR caseless(replace(english_name, ' ', '')) IN asked OR caseless(account) IN asked)
    ORDER BY count DESC, id`;
  const found = new Map<string, UserId>();
  for (const { id, ...called } of people) {
    for (const name of Object.values(called)) if (!found.has(name)) found.set(name, id);
  }
  return found;
}

function peopleCalled(context: Context, { keyword = "" }: PlaceSearch, most: number): UserId[] {
  return findPeople(context, keyword, most);
}

function foundPeople(
  context: Context,
  asked: PlaceSearch,
  found: readonly UserId[] = peopleCalled(context, asked, asked.userCount ?? 0),
) {
  const { organisation, me } = context;
  const matchItem = organisation.rows<{ userId: UserId; frequence: number }>`
    SELECT value AS userId, coalesce(count, 0) AS frequence FROM json_each(${JSON.stringify(found)})
    LEFT JOIN contact_counts ON owner = ${me} AND person = value ORDER BY key`;
  const departmentInfos = chainsOf(context, found);
  const chains = new Map(departmentInfos.map(({ userId, allDepartmentInfo }) => [userId, allDepartmentInfo]));
  const users = recordsOf(organisation, me, found).map((user) => ({
    ...user,
    searchUserDesc: whyFound(user, asked.keyword ?? ""),
    searchUserDepartmetChain: chains.get(user.userId)?.[0]?.departmentChain ?? "",
  }));
  return { users, matchItem, departmentInfos };
}

/** Whatever has the keyword in its name, followed by what sounds like it in pinyin. */
async function thoseCalled<Named extends { name: string }>(all: readonly Named[], keyword: string): Promise<Named[]> {
  const wanted = caseless(keyword.trim());
  const found = new Set(all.filter(({ name }) => caseless(name).includes(wanted)));
  const letters = wanted.replaceAll(" ", "");
  if (!/^[a-z]{2,}$/.test(letters)) return [...found];
  for (const [at, named] of all.entries()) {
    if (at % SPELLED_AT_ONCE === 0) await otherCalls(); // the first time, all names have to be spelled
    if (await soundsLike(named.name, letters)) found.add(named);
  }
  return [...found];
}

/** Finds applications by the name that the reader sees, and by the one that colleagues use. */
async function roomsCalled({ organisation, me }: Context, keyword = "", kind: "group" | "app"): Promise<RoomId[]> {
  if (!keyword.trim()) return [];
  const rooms = organisation.rows<{ room: RoomId; name: string }>`
    SELECT room, coalesce(app_name(apps.id, apps.name) || char(10) || apps.name, rooms.name) AS name
    FROM seats JOIN visible_rooms AS rooms ON rooms.viewer = person AND rooms.id = room
    LEFT JOIN apps ON room GLOB 'O:*' AND apps.id = CAST(owner AS INTEGER)
    WHERE seats.person = ${me} AND (is_member OR removed_at IS NULL OR EXISTS
        (SELECT 1 FROM findable_messages WHERE viewer = ${me} AND findable_messages.room = seats.room))
      AND CASE WHEN ${kind} = 'app' THEN apps.id IN (SELECT app FROM app_users WHERE app_users.person = ${me})
        ELSE room GLOB '[RE]:*' AND rooms.name <> '' END
    ORDER BY length(coalesce(app_name(apps.id, apps.name), rooms.name)), room`;
  return (await thoseCalled(rooms, keyword)).map(({ room }) => room);
}

interface FoundByPerson {
  room: RoomId;
  person: UserId;
}

/**
 * Groups without a name that are over for `me`, because they or all others have left. Lists show them by the names of
 * those who were there last, so they are found by these.
 */
function formerGroupsOf({ organisation, me }: Context, people: readonly UserId[]): FoundByPerson[] {
  const rooms = organisation.rows<{ room: RoomId }>`
    SELECT own.room FROM seats AS own JOIN visible_rooms AS rooms ON rooms.viewer = own.person AND rooms.id = own.room
    WHERE own.person = ${me} AND own.room GLOB '[RE]:*' AND rooms.name = ''
      AND CASE WHEN own.is_member
        THEN NOT EXISTS (SELECT 1 FROM seats WHERE seats.room = own.room AND seats.is_member AND seats.person <> ${me})
        ELSE own.removed_at IS NULL OR EXISTS
          (SELECT 1 FROM findable_messages WHERE viewer = ${me} AND findable_messages.room = own.room) END
      AND EXISTS (SELECT 1 FROM seats WHERE seats.room = own.room AND seats.person <> ${me}
        AND +seats.person IN (SELECT value FROM json_each(${JSON.stringify(people)})))`.map(({ room }) => room);
  const wanted = new Set(people);
  return rowsOfRooms(organisation, me, rooms).flatMap(({ titleIdList, memberList }, at) => {
    const shown = [...titleIdList, ...memberList.map(({ userId }) => userId)];
    const person = shown.find((id) => id !== me && wanted.has(id));
    return person ? [{ room: rooms[at]!, person }] : [];
  });
}

async function foundConversations(asked: PlaceSearch, context: Context, people: readonly UserId[]) {
  const { organisation, me } = context;
  const { keyword = "", conversationCount = 0, appConversationCount = 0 } = asked;
  const wanted = caseless(keyword.trim());
  const groups = (await roomsCalled(context, keyword, "group")).slice(0, conversationCount);
  const apps = appConversationCount > 0 ? await roomsCalled(context, keyword, "app") : [];
  // The unary plus keeps SQLite from using the index on `person`: going through the members of each group is faster
  // here.
  const withMember = organisation.rows<FoundByPerson>`
    SELECT own.room, min(other.person) AS person FROM seats AS own
    JOIN seats AS other ON other.room = own.room AND other.is_member
      AND +other.person IN (SELECT value FROM json_each(${JSON.stringify(people)}))
    WHERE own.person = ${me} AND own.is_member AND own.room GLOB '[RE]:*' AND other.person <> ${me}
      AND own.room NOT IN (SELECT value FROM json_each(${JSON.stringify(groups)}))
    GROUP BY own.room LIMIT ${Math.max(conversationCount - groups.length, 0)}`;
  const wantedMore = conversationCount - groups.length - withMember.length;
  if (wantedMore > 0) withMember.push(...formerGroupsOf(context, people).slice(0, wantedMore));
  const matches = new Map(
    recordsOf(organisation, me, [...new Set(withMember.map(({ person }) => person))]).map(
      ({ userId, name, englishName, realName, remarkName }): [UserId, MatchedMember] => [
        userId,
        // Pages show the English name first, so it is only sent if it was what matched.
        {
          userId,
          name,
          englishName: caseless(englishName).includes(wanted) ? englishName : "",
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
    applicationConversationList: rowsOfRooms(organisation, me, apps.slice(0, appConversationCount)),
  };
}

async function foundDepartments({ keyword = "", departmentCount = 0 }: PlaceSearch, context: Context) {
  const { organisation, me } = context;
  if (!keyword.trim() || !seesDirectory(context)) return [];
  const departments = organisation.rows<Omit<DepartmentRecord, "parentDepartmentName">>`
    SELECT departments.id AS departmentId, departments.name, above.id AS superiorDepartmentId,
      coalesce(above.name, '') AS superiorName
    FROM departments LEFT JOIN departments AS above ON above.id = departments.parent
    WHERE departments.company = (SELECT company FROM people WHERE id = ${me})
    ORDER BY length(departments.name), departments.place`;
  const found = (await thoseCalled(departments, keyword)).slice(0, departmentCount);
  return found.map((department) => ({ ...department, parentDepartmentName: department.superiorName }));
}
