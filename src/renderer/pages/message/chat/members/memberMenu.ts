/*
 * Builds the menus for one member and for several selected ones, from shared entries for copying
 * and mentioning. What an entry offers is decided when the menu is built, from the viewer, the
 * member and the group passed in. The actions run later, on a click, and keep using that group
 * even if another conversation has been opened since.
 */
import type { ConversationRecord } from "../../../../../bridge/conversation.ts";
import type { MenuItem } from "../../../../../bridge/menu.ts";
import { mayRemove } from "../../../../../common/groupRights.ts";
import { copyText } from "../../../../lib/clipboard.ts";
import { standingOf } from "../../../../lib/conversation/rights.ts";
import { isExternalConv } from "../../../../lib/conversation/rules.ts";
import { fomateName, getAtName, nickNameInConv } from "../../../../lib/conversation/userNames.ts";
import { Event } from "../../../../lib/event.ts";
import { t } from "../../../../lib/translator.ts";
import { windowManager } from "../../../../lib/windowManager.ts";
import { useMessage } from "../../../../store/modules/Message.ts";
import { openTogether } from "../../../../store/switching/found.ts";
import { currentViewer } from "../../../../store/viewer.ts";
import type { Member } from "./barRows.ts";

type Item = MenuItem<() => void>;

const SEPARATOR: Item = { type: "separator" };

interface Offers {
  showCard: () => void;
  /** The entry for leaving the group, in the person's own row. */
  leaving: () => Item;
}

/** The menu of one member. */
export function memberMenu(member: Member, group: ConversationRecord, { showCard, leaving }: Offers): Item[] {
  const viewer = currentViewer();
  const { userId } = member;
  const isMe = userId === viewer.user.userId;
  // Only used in the viewer's own row, so falling back to the viewer's name never gives somebody
  // else's.
  const nickname = nickNameInConv(group, userId) || viewer.user.name || "";
  // Entries that do not apply are spread as empty arrays together with their separator, so no
  // separator is left over. The viewer's own row has no mention and no removal, but ends with the
  // entry for leaving.
  return [
    { label: t("发消息"), click: () => openTogether([member]) },
    { label: t("查看资料"), click: showCard },
    ...(isMe && isExternalConv(group)
      ? [
          {
            label: t("设置我在本群的昵称"),
            click: () => windowManager.showModifyNickName({ conversation: group, nickname }),
          },
        ]
      : []),
    ...(isMe ? [] : [{ label: `@${getAtName(member, viewer, group)}`, click: () => mention([member], group) }]),
    SEPARATOR,
    copyNamesItem([member]),
    ...(member.emailAddr ? [copyAddressesItem([member])] : []),
    ...(isMe ? [SEPARATOR, leaving()] : []),
    ...(isRemovable(member, group) ? [SEPARATOR, { label: t("移出群聊"), click: () => remove(member, group) }] : []),
  ];
}

/** The menu of several selected members. */
export function membersMenu(members: Member[], group: ConversationRecord): Item[] {
  return [
    { label: t("发消息"), click: () => openTogether(members) },
    { label: t("@多人"), click: () => mention(members, group) },
    copyNamesItem(members),
    copyAddressesItem(members),
  ];
}

/**
 * Hands the names to the text box through an event. The check happens on the click, because the
 * menu may have been open while the chat changed.
 */
function mention(members: Member[], group: ConversationRecord): void {
  // the text box belongs to another chat by now
  if (useMessage().currentConversationId !== group.conversationId) return;
  const viewer = currentViewer();
  Event.$emit(
    "setAtUsers",
    members.map((member) => ({ userId: member.userId, name: getAtName(member, viewer, group) })),
  );
}

/**
 * Ends each text with a semicolon, the last one too: "a" and "b" become "a;b;".
 */
const listed = (texts: string[]) => texts.map((text) => `${text};`).join("");

function copyNamesItem(members: Member[]): Item {
  const viewer = currentViewer();
  return {
    label: t("复制帐号"),
    // The names are formatted on the click, for the viewer who was current when the menu was
    // built.
    click: () => copyText(listed(members.map((member) => fomateName(member, viewer)))),
  };
}

function copyAddressesItem(members: Member[]): Item {
  // Members without an address are left out silently. If none remains the entry is disabled, which
  // can only be seen in the menu for several, since the menu for one omits it.
  const addresses = members.map(({ emailAddr }) => emailAddr).filter(Boolean);
  return { label: t("复制邮箱地址"), enabled: addresses.length > 0, click: () => copyText(listed(addresses)) };
}

function isRemovable({ userId }: Member, group: ConversationRecord): boolean {
  const me = currentViewer().user.userId!;
  if (group.isAlreadyExitGroupConversation || userId === me) return false;
  // Both roles are looked up in the same group. Somebody without a standing there has no role and
  // cannot be removed, whatever the viewer's own role is.
  const [own, other] = [me, userId].map((id) => standingOf(group, id)?.role);
  return other !== undefined && mayRemove(own, other);
}

/** Given the group, because another one may be open by now. */
function remove({ userId }: Member, { conversationId }: ConversationRecord): void {
  useMessage().removeConversationMembers({ conversationId, userIds: [userId] });
}
