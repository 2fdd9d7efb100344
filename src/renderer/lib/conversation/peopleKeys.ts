import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { nickNameInConv } from "./userNames.ts";

/** What is found in long texts beyond this would only surprise. */
const LONGEST_PART = 20;

type Listed = (Partial<UserRecord> & { userInfo?: Partial<UserRecord> }) | { corpShortName: string };

/** By what people in a list can be searched. Lists of members have lines with companies among them. */
export function buildKeyWordsList(
  entries: Listed[],
  conversation?: ConversationRecord,
): { key: string; userId: UserId | undefined }[] {
  return entries.flatMap((entry) => {
    if ("corpShortName" in entry) return [];
    const user = entry.userInfo ?? entry;
    const names = [user.name, user.py, user.account, user.englishName, nickNameInConv(conversation, user.userId)];
    const texts = [user.description, user.remarkName, user.realName, user.unitName, user.corpany?.corpShortName];
    const key = [...names, ...texts.map((text) => text?.slice(0, LONGEST_PART))].join("");
    return [{ key, userId: user.userId }];
  });
}
