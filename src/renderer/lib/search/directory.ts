/*
 * Finds people, departments and saved groups in two stages. `searchContact` waits for three local
 * searches, then starts the server's two and hands out their promise without waiting for it. That
 * promise gives a function, so the results are merged into whatever list the view shows by then.
 * `nodeId` decides which entries are the same.
 */
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { DataOf } from "../../../bridge/native.ts";
import type { DepartmentRecord, UserRecord } from "../../../bridge/people.ts";
import { requestInTime } from "../requestInTime.ts";
import { MOST, type RankedUser, usersOf } from "./merging.ts";

export interface ContactSearch {
  keyword: string;
  userCount: number;
  departmentCount: number;
  /** Only colleagues. */
  shouldFilterExternalUsers?: boolean;
}

export type ContactNode = RankedUser | DepartmentRecord | ConversationInRow;

interface FoundContacts {
  searchUsers: RankedUser[];
  searchDepartments: DepartmentRecord[];
  /** Saved groups. */
  conversations: ConversationInRow[];
  /** Results of the server, to be added to the nodes that the view has made of the others. */
  addFromServer: Promise<(shown: readonly ContactNode[]) => ContactNode[]>;
  /** The engine has not answered, so an empty result means nothing. */
  hasFailed: boolean;
}

/** Searches the directory. Answers with what is known on this machine; the server's results follow. */
export async function searchContact(asked: ContactSearch): Promise<FoundContacts> {
  const { keyword, userCount, departmentCount } = asked;
  // A refused search counts as empty, so the results of the other two are still used while
  // `hasFailed` becomes true.
  const [people, departments, saved] = await Promise.all([
    ask({ searchType: "user", keyword, userCount }),
    ask({ searchType: "department", keyword, departmentCount }),
    ask({ searchType: "collectionConversation", keyword, conversationCount: MOST }),
  ]);
  return {
    searchUsers: described(people.data, asked),
    searchDepartments: (departments.data.departmentList ?? []).slice(0, departmentCount),
    conversations: saved.data.conversations ?? [],
    addFromServer: askServer(asked),
    hasFailed: [people, departments, saved].some(({ code }) => code !== 0),
  };
}

async function askServer(asked: ContactSearch): Promise<(shown: readonly ContactNode[]) => ContactNode[]> {
  const { keyword, userCount, departmentCount } = asked;
  const [people, departments] = await Promise.all([
    ask({ searchType: "server", serverSearchType: 1, keyword, userCount }),
    ask({ searchType: "server", serverSearchType: 2, keyword, departmentCount }),
  ]);
  // People are added first and may use up the room: with 195 nodes shown and 10 new people, 5 of
  // them are added and no department.
  return (shown) => {
    const withPeople = withMore(shown, described(people.data, asked), "beforeDepartments");
    return withMore(withPeople, departments.data.serverDepartmentList ?? [], "atEnd");
  };
}

async function ask(search: Parameters<typeof requestInTime<"conversation/searchUserAndConver">>[1]) {
  const { code, data } = await requestInTime("conversation/searchUserAndConver", search);
  // The data of a refusal is dropped, so callers can read the lists without looking at the code.
  return { code, data: code === 0 ? data : {} };
}

/** Adds a person's department if nothing else says why they were found. */
function described(
  data: DataOf<"conversation/searchUserAndConver">,
  { userCount, shouldFilterExternalUsers }: ContactSearch,
): RankedUser[] {
  // Of several departments, only the first one is kept for each person.
  const chains = new Map(
    data.departmentInfos?.map(({ userId, allDepartmentInfo }) => [userId, allDepartmentInfo[0]?.departmentChain]),
  );
  // People outside are removed before `usersOf` cuts the list, so they take no places: with a
  // limit of 2, "a x b" gives a and b, not a alone.
  const users = data.users?.filter(({ isExternal }) => !(shouldFilterExternalUsers && isExternal));
  return usersOf({ ...data, users }, userCount).map((user) => ({
    ...user,
    searchUserDesc: user.searchUserDesc || user.searchUserDepartmetChain || chains.get(user.userId) || "",
  }));
}

function withMore(
  shown: readonly ContactNode[],
  more: readonly ContactNode[],
  place: "beforeDepartments" | "atEnd",
): ContactNode[] {
  const known = new Set(shown.map(nodeId));
  // Repeats are removed before the cut, so they use up no room. `Math.max` matters when more than
  // `MOST` nodes are shown: a negative end would make `slice` drop entries from the end instead of
  // adding none.
  const added = more.filter((node) => !known.has(nodeId(node))).slice(0, Math.max(0, MOST - shown.length));
  const firstDepartment = shown.findIndex((node) => "departmentId" in node);
  // For a, x, b, 1, 2 the first department is at 3, so new people go between b and 1. Without a
  // department they go to the end.
  const at = place === "atEnd" || firstDepartment < 0 ? shown.length : firstDepartment;
  // `toSpliced` makes a new array, so the view's own list stays unchanged.
  return shown.toSpliced(at, 0, ...added);
}

/** The id of a person, a department or a conversation. */
export function nodeId(
  node: Pick<UserRecord, "userId"> | Pick<DepartmentRecord, "departmentId"> | Pick<ConversationInRow, "conversationId">,
): string {
  if ("userId" in node) return node.userId;
  return "departmentId" in node ? String(node.departmentId) : node.conversationId;
}
