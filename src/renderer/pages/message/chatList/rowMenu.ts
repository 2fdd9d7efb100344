/*
 * Builds the context menu of a conversation in the list, in three sections: the state of the row,
 * windows about the group, and removal. Conditions leave false where an item does not apply, and
 * the end of rowMenu drops these and sets separators between the sections that remain. It is
 * asynchronous because feature switches are awaited before the items are known. Clicks act on the
 * state read while the menu was built, and most pass their request to explainRefusal.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import type { MenuItem } from "../../../../bridge/menu.ts";
import { ConversationType } from "../../../../common/codes/conversation.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { may } from "../../../../common/groupRights.ts";
import { agrees, toast } from "../../../lib/appHelper.ts";
import { copyText } from "../../../lib/clipboard.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import {
  ipcClearConversationUnreadCountByConversationId,
  ipcMarkUnReadByConversationId,
} from "../../../lib/conversation/requests.ts";
import { isMaster, standingOf } from "../../../lib/conversation/rights.ts";
import { conversationKind, hasFlag, isExternalConv, isGroupConversation } from "../../../lib/conversation/rules.ts";
import { explainRefusal } from "../../../lib/reasonOf.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useSetting } from "../../../store/modules/Setting.ts";
import { useUser } from "../../../store/modules/User.ts";
import { isFolder } from "../../../store/switching/folders.ts";
import { writeNotice } from "../groupNotice.ts";
import { type LeavingHelpers, leavingItem } from "./leavingItem.ts";

type Item = MenuItem<() => void>;

/**
 * Kinds that get no item for marking, neither as read nor as unread. The type admits undefined so
 * that a missing kind can be looked up; it is not in the list and so does not rule the item out.
 */
const NEVER_UNREAD: (ConversationType | undefined)[] = [
  ConversationType.OuterConv,
  ConversationType.AppFolder,
  ConversationType.ShieldConversationGroup,
  ConversationType.Cabora,
  ConversationType.Notaro,
  ConversationType.Meeting,
];

/** The menu of a conversation in the list. */
export async function rowMenu(conversation: ConversationRecord, helpers: LeavingHelpers): Promise<Item[]> {
  // Read once, so label and click agree: an item that says "取消置顶" sends isTop false even if the
  // record changes while the menu is open.
  const { conversationId, isStickied, isCollect, isBlocked } = conversation;
  const { unreadCount, mentionIds = [], receiptIds = [] } = conversation;
  // Who calls stays marked after newer messages were seen.
  const isMarked = unreadCount > 0 || mentionIds.length > 0 || receiptIds.length > 0;
  const store = useMessage();
  const userId = useUser().currUserInfo.userId!;
  const kind = conversationKind(conversation);
  const isGroup = isGroupConversation(conversation);
  const isGone = isOver(conversation);
  // Needed for muting a group and for the item that leaves it. The latter also appears without
  // membership if the group is over and the user is its owner.
  const isMember = store.isMyBelongConv(conversation);
  // In a group membership decides. Elsewhere the kind does, so folders and the other special
  // conversations get no such item.
  const canMute = isGroup ? isMember : kind === ConversationType.Single || kind === ConversationType.App;
  const canBeUnread =
    Boolean(await getSwitch(FeatureSwitchKey.showMarkUnread)) &&
    !NEVER_UNREAD.includes(kind) &&
    !(isGroup && conversation.externalType !== "none");

  // Each inner array becomes a section, and its place here is its place in the menu.
  const groups: (Item | false)[][] = [
    [
      canBeUnread && {
        label: isMarked ? t("标为已读") : t("标为未读"),
        click: () =>
          isMarked
            ? ipcClearConversationUnreadCountByConversationId(conversationId)
            : explainRefusal(ipcMarkUnReadByConversationId(conversationId)),
      },
      {
        label: isStickied ? t("取消置顶") : t("置顶"),
        click: () => explainRefusal(store.setTopConversation({ conversationId, isTop: !isStickied })),
      },
      isGroup &&
        !isGone && {
          label: isCollect ? t("从通讯录中移除") : t("保存到通讯录"),
          // Sends the opposite of the state that the label was chosen from, like the items for the
          // top and for muting.
          click: () => explainRefusal(store.setCollected({ conversationId, isCollect: !isCollect })),
        },
      canMute && {
        label: isBlocked ? t("新消息提醒") : t("消息免打扰"),
        enabled: !isGroup || !isGone,
        // The item of a group that is over is still listed for a member but disabled, so this
        // cannot be clicked there.
        click: () => explainRefusal(store.blockConversation({ conversationId, isBlocked: !isBlocked })),
      },
    ],
    isGroup ? await groupItems(conversation, userId) : [],
    [
      { label: t("移除"), click: () => explainRefusal(store.removeConversation(conversationId)) },
      !isFolder(conversation) && {
        label: t("清空聊天记录"),
        // The name is asked for at the click, since the confirmation has to name this conversation
        // and not the open one.
        click: () => clearHistory(conversation, helpers.nameIt()),
      },
      isGroup && (isMember || (isGone && isMaster(conversation, userId))) && leavingItem(conversation, helpers),
      useSetting().debugMode && { label: t("复制coversationId"), click: () => copyId(conversationId) },
    ],
  ];
  // The false entries go first, so that a section with nothing else counts as empty and brings no
  // separator. If the group section is empty, the other two remain with one separator between
  // them.
  return groups
    .map((items) => items.filter((item) => item !== false))
    .filter((items) => items.length > 0)
    .flatMap((items, at): Item[] => (at > 0 ? [{ type: "separator" }, ...items] : items));
}

/** Its owner can manage and dissolve a group also when all others have left. */
const isOver = (conversation: ConversationRecord): boolean =>
  hasFlag(conversation, "fMaskDismiss") || useMessage().isConvTotalDismissedByMemberList(conversation);

/** Entries that open a window about the group. */
async function groupItems(conversation: ConversationRecord, userId: UserId): Promise<(Item | false)[]> {
  // A group that is over gives no standing, so may is asked with undefined for the three items
  // below.
  const isGone = isOver(conversation);
  const isOutside = isExternalConv(conversation);
  const standing = isGone ? undefined : standingOf(conversation, userId);
  // The switch is asked for external groups alone; for others the left side is already true and
  // nothing is awaited.
  const isManageable = !isOutside || Boolean(await getSwitch(FeatureSwitchKey.externalGroupManagement));
  // The list may not contain the user, hence the empty object. An empty nickname is passed over as
  // well, and the user's own name is offered instead.
  const { nickName } = conversation.memberList.find((member) => member.userId === userId) ?? {};
  const nickname = nickName || useUser().currUserInfo.name || "";
  // Handed to the management window as a callback, so the record can be fetched anew after changes
  // there.
  const reload = () => useMessage().refreshConversationById(conversation.conversationId);
  return [
    may("writeNotice", standing) && { label: t("写群公告"), click: () => writeNotice(conversation) },
    may("manage", standing) &&
      isManageable && { label: t("群管理"), click: () => windowManager.showGroupManageWin(conversation, reload) },
    may("useNickName", standing) && {
      label: t("设置我在本群的昵称"),
      click: () => windowManager.showModifyNickName({ conversation, nickname }),
    },
  ];
}

async function copyId(id: ConversationId): Promise<void> {
  // No message appears when copyText reports that nothing was copied.
  if (await copyText(id)) toast(t("复制成功"));
}

async function clearHistory({ conversationId }: ConversationRecord, name: string): Promise<void> {
  const message = t("是否清空“{a}”的所有聊天记录？", { a: name });
  // Nothing is deleted before the user agrees, as the click alone must not empty a history.
  if (!(await agrees({ message, isDangerous: true }))) return;
  await explainRefusal(useMessage().deleteConversationMessages(conversationId));
  // The last line is cached apart from the messages, and a row would go on showing it. Dropped
  // after the wait, since a row that reads during the request could put the old line back.
  lastMessageCache.deleteWithConvId(conversationId);
}
