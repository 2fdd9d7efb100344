import type { UserId } from "../../../bridge/ids.ts";
import type { UserInRow } from "../../../bridge/people.ts";
import { buildKeyWordsList, loadKeySearch } from "../../lib/conversation/peopleKeys.ts";
import { requestInTime } from "../../lib/requestInTime.ts";

type Found = UserInRow & { searchUserDesc?: string };

/** Finds some of the given people: first those that the engine finds, then those with a matching name or spelling. */
export async function findAmong(people: readonly UserInRow[], typed: string): Promise<Found[]> {
  const keyword = typed.toLowerCase();
  const asked = { searchType: "user", keyword, userCount: people.length } as const;
  const [isMeant, { code, data }] = await Promise.all([
    loadKeySearch(),
    requestInTime("profile/search", { ...asked, needContainMemberIds: people.map(({ userId }) => userId) }),
  ]);
  const { userIdList, userDescList } = code === 0 ? data : { userIdList: [], userDescList: [] };
  const byId = new Map(people.map((person) => [person.userId, person]));
  const found = new Map<UserId, Found>();
  for (const userId of userIdList) {
    // Without a text of its own, the row shows the department.
    const searchUserDesc = userDescList.find((about) => about.userId === userId)?.userDescription || undefined;
    const person = byId.get(userId);
    if (person) found.set(userId, { ...person, searchUserDesc });
  }
  for (const { key, userId } of buildKeyWordsList([...people])) {
    if (userId && !found.has(userId) && isMeant(key, keyword)) found.set(userId, byId.get(userId)!);
  }
  return [...found.values()];
}
