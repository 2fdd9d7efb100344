import type { UserRecord } from "../../../../bridge/people.ts";
import { namesIn } from "../../../../common/nameList.ts";
import { Event } from "../../../lib/event.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { userPool } from "../../../lib/userPool.ts";

interface Named {
  people: UserRecord[];
  /** Words that match nobody's name. */
  unknown: string[];
}

/** The people in the search field. Nothing for a single word or for text without names: that is searched instead. */
export async function peopleNamed(listed: UserRecord[], words: string): Promise<Named | undefined> {
  if (!words) return { people: listed, unknown: [] };
  if (listed.length + namesIn(words).length < 2) return undefined;
  const { code, data } = await requestInTime("conversation/findOptimumUsers", { userNames: words });
  if (code !== 0) return undefined;
  const ids = new Set([...listed.map(({ userId }) => userId), ...data.matchUserIds]);
  if (ids.size + data.unMatchStings.length < 2 || ids.size === 0) return undefined;
  return { people: await userPool.getsByUserIdArr([...ids], { arraytype: true }), unknown: data.unMatchStings };
}

export function choosePeopleWith({ people, unknown }: Named): void {
  Event.$emit("showMemberPicker", {
    defaultNotEditableShowRight: true,
    isDefaultEditable: true,
    defaultCheckedUsers: people.map((userInfo) => ({ userId: userInfo.userId, userInfo })),
    defaultInputWords: unknown.join(";"),
  });
}
