import type { MatchedMember } from "../../../bridge/commands/conversation.ts";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import { halfWidth } from "../../../common/caseless.ts";
import { isFileAssistConv, isOutterConv } from "../conversation/rules.ts";
import { t, tc } from "../translator.ts";
import type { FoundEverywhere } from "./everywhere.ts";
import { FEW, type RankedUser } from "./merging.ts";

export type Group = "user" | "conv" | "app";

/** `idx` is unique in a list. */
export type ResultRow =
  /** `titleAction` shows all entries of the group, or only the first ones again. */
  | { idx: Group; type: "title"; title: string; titleAction: string }
  | { idx: string; type: "user"; user: RankedUser }
  /** `member`: the member by whom the group was found. */
  | { idx: string; type: "conversation"; conversation: ConversationInRow; member?: MatchedMember }
  | { idx: "openHistory" | "searchPhone" | "moreApps"; type: "action"; actionName: string };

export interface RowOptions {
  /** Groups whose entries are all shown. */
  expanded?: ReadonlySet<Group>;
  /** All found people, which are only loaded when the group is expanded. */
  allUsers?: readonly RankedUser[];
  /** For choosing a recipient: applications are left out, and the folder leads to more chats. */
  isPicker?: boolean;
  /** Offers to search people outside by their phone number. */
  maySearchPhone?: boolean;
}

export function initBuildResItems(found: FoundEverywhere, options: RowOptions = {}): ResultRow[] {
  const { expanded, allUsers = found.users, isPicker = false, maySearchPhone = false } = options;
  const rowOf = (conversation: ConversationInRow): ResultRow => ({
    ...conversationRow(conversation),
    member: found.matchedMembers[conversation.conversationId],
  });
  const apps = isPicker ? found.apps.filter((chat) => isFileAssistConv(chat) || isOutterConv(chat)) : found.apps;
  const section = (idx: Group, title: string, first: ResultRow[], all = first): ResultRow[] => {
    if (first.length === 0) return [];
    const isWhole = expanded?.has(idx);
    const titleAction = isWhole ? t("收起") : first.length > FEW[idx] ? t("查看更多") : "";
    return [{ idx, type: "title", title, titleAction }, ...(isWhole ? all : first.slice(0, FEW[idx]))];
  };
  return [
    ...section("user", t("联系人"), found.users.map(userRow), allUsers.map(userRow)),
    ...section("conv", tc("群聊", 2), found.conversations.map(rowOf)),
    ...section("app", t("应用"), apps.map(rowOf)),
    ...(isPicker ? [] : [historyRow()]),
    ...(maySearchPhone && !isPicker && isPhone(found.keyword) ? [phoneRow(found.keyword)] : []),
  ];
}

/** The rows of a search for applications, without titles. */
export function appRows(apps: readonly ConversationInRow[], isWhole: boolean): ResultRow[] {
  if (apps.length <= FEW.app) return apps.map(conversationRow);
  const more: ResultRow = { idx: "moreApps", type: "action", actionName: isWhole ? t("收起") : t("显示更多") };
  return [...(isWhole ? apps : apps.slice(0, FEW.app)).map(conversationRow), more];
}

const userRow = (user: RankedUser): ResultRow => ({ idx: user.userId, type: "user", user });
const conversationRow = (conversation: ConversationInRow) =>
  ({ idx: conversation.conversationId, type: "conversation", conversation }) as const;

/** Opens the message manager, which searches the messages. */
const historyRow = (): ResultRow => ({ idx: "openHistory", type: "action", actionName: t("查看相关聊天记录") });

/** Numbers are often copied in groups of digits. */
const isPhone = (keyword: string) => /^\d{6,}$/.test(halfWidth(keyword).replaceAll(" ", ""));
const phoneRow = (keyword: string): ResultRow => ({
  idx: "searchPhone",
  type: "action",
  actionName: t("网络查找手机号:{a}", { a: keyword }),
});
