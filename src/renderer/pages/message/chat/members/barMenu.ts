/*
 * Builds the menu for a whole group and carries out its two copying entries. Searching and sorting
 * are handed in by the caller, while accounts and mail addresses are requested only on a click.
 * Accounts arrive as one finished text. Addresses arrive by user id and are put together here,
 * with a dialog for whatever could not be copied.
 */
import type { ConversationRecord } from "../../../../../bridge/conversation.ts";
import type { MenuItem } from "../../../../../bridge/menu.ts";
import { UserType } from "../../../../../common/codes/user.ts";
import { ask, toast } from "../../../../lib/appHelper.ts";
import { copyText } from "../../../../lib/clipboard.ts";
import { isMaster } from "../../../../lib/conversation/rights.ts";
import { isExternalConv, isMvOuterConversation } from "../../../../lib/conversation/rules.ts";
import { reasonOf } from "../../../../lib/reasonOf.ts";
import { requestInTime } from "../../../../lib/requestInTime.ts";
import { t } from "../../../../lib/translator.ts";
import { currentViewer } from "../../../../store/viewer.ts";
import type { Member } from "./barRows.ts";

/** The menu for all members of a group. */
export function barMenu(
  members: readonly Member[],
  group: ConversationRecord,
  { search, sort }: { search: () => void; sort: () => void },
): MenuItem<() => void>[] {
  const isOwner = isMaster(group, currentViewer().user.userId!);
  // Sorting by hand is offered to the owner alone, and not in external or outer groups.
  const canSort = isOwner && !isExternalConv(group) && !isMvOuterConversation(group);
  return [
    { label: t("搜索群成员"), click: search },
    { label: t("复制群成员帐号"), click: () => copyAccounts(members) },
    { label: t("复制群成员邮箱地址"), click: () => copyAddresses(members, group) },
    ...(canSort ? [{ type: "separator" as const }, { label: t("手动排序"), click: sort }] : []),
  ];
}

async function copyAccounts(members: readonly Member[]): Promise<void> {
  const userIds = members.map(({ userId }) => userId);
  const answer = await requestInTime("conversation/getConversationMembersAccount", { userIds });
  // An answer without an error but with an empty text also ends in the toast, so the clipboard is
  // not overwritten with nothing.
  if (answer.code === 0 && answer.data.userStr) await copyText(answer.data.userStr);
  else toast(reasonOf(answer, t("复制失败")));
}

/**
 * Failures end early with a dialog, and so does a group without a single address. Partial success
 * copies first and then names those left out.
 */
async function copyAddresses(members: readonly Member[], { conversationId }: ConversationRecord): Promise<void> {
  const answer = await requestInTime("profile/getConversationMembersEmail", { conversationId });
  if (answer.code !== 0) return tell(reasonOf(answer, t("获取邮箱异常，请稍后再试")));
  const { data } = answer;
  // Members without an address yield an empty array, which flatMap drops.
  const addresses = members.flatMap(({ userId }) => data[userId] || []);
  // Only normal users are reported as missing, so an application without an address causes no
  // message.
  const missing = members.filter(({ userId, userType }) => userType === UserType.kNormal && !data[userId]);
  if (addresses.length === 0) return tell(t("全员没有邮箱地址，无法复制"));
  // The dialog below says that the other addresses have been copied, so it must not appear if
  // copying failed.
  if (!(await copyText(addresses.map((address) => `${address};`).join("")))) return;
  // Names are joined by commas, and the text is empty when nobody is missing.
  const a = missing.map(({ name }) => name).join();
  if (a) await tell(t("无法获取以下成员的邮箱地址：{a}。其余成员的邮箱地址已复制到剪贴板。", { a }));
}

async function tell(message: string): Promise<void> {
  await ask({ type: "info", title: t("提示"), message, buttons: [t("确定")], showClose: true, showMask: true });
}
