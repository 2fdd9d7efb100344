/*
 * Builds the context menu for a row of the contacts directory, according to the kind of its node.
 * People and departments need their current marks first, so the menu is put together
 * asynchronously and its labels match the state at that moment. The clicks are closures over that
 * state; changes of marks go through `explainRefusal`. An empty list means that there is no menu
 * to show.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { MenuItem } from "../../../../bridge/menu.ts";
import type { DepartmentRecord, UserInRow, UserRecord } from "../../../../bridge/people.ts";
import { agrees, ask } from "../../../lib/appHelper.ts";
import { type NodeConfig, NodeKind } from "../../../lib/directory/nodes.ts";
import { explainRefusal } from "../../../lib/reasonOf.ts";
import { t } from "../../../lib/translator.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useContact } from "../../../store/modules/Contact.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useSetting } from "../../../store/modules/Setting.ts";
import { marksOf, removeContact } from "../../../store/outsideContacts.ts";
import { talkToDepartment } from "./departmentChat.ts";

type Item = MenuItem<() => void>;

/**
 * Only chooses the wording of the reminder item; other values, a missing one included, get the
 * other wording.
 */
const WOMAN = 2;
/** Smaller ids belong to rows that only stand for a hidden department. */
const LEAST_DEPARTMENT = 100;

/**
 * The menu of a row. Nothing for most folders. `endSearch` is called when the row's search has served: its person was
 * removed from the contacts, or the chat with its department is open.
 */
export async function rowMenu({ type, record }: NodeConfig, endSearch: () => void): Promise<Item[]> {
  // The node's type tells which record it carries, so the casts below hold only as long as the two
  // agree.
  switch (type) {
    case NodeKind.user:
      return personMenu(record as UserInRow, endSearch);
    case NodeKind.conversation:
      return [groupItem(record as ConversationRecord)];
    case NodeKind.department:
      return departmentMenu(record as DepartmentRecord, endSearch);
    default:
      return [];
  }
}

async function personMenu({ userId, name, isUserDeleted }: UserInRow, removed: () => void): Promise<Item[]> {
  const person = await userPool.getByUserId(userId); // the row's record lacks some fields
  if (!person) return [];
  // Read from the row's record, not from the pool's. The person is told instead of being offered a
  // menu.
  if (isUserDeleted) {
    ask({ message: t("管理员已将{a}从单位中删除", { a: name }), buttons: [t("确定")] });
    return [];
  }
  const { gender, isExternal, isAccepted } = person;
  // Label and action both come from these marks. A favourite is offered for removal and its click
  // sends `isAdd: false`, even if the mark has changed while the menu was open.
  const { isFavourite, isImportant } = await marksOf(person);
  const opt = isImportant ? "delete" : "add";
  const remind = gender === WOMAN ? t("她的消息特别提醒") : t("他的消息特别提醒");
  const items: Item[] = [
    {
      label: isFavourite ? t("移除收藏联系人") : t("设为收藏联系人"),
      click: () => explainRefusal(useContact().changeFrequentContacts({ userIds: [userId], isAdd: !isFavourite })),
    },
    {
      label: isImportant ? t("取消消息特别提醒") : remind,
      click: () => explainRefusal(useSetting().operationImportantContacts({ opt, userIds: [userId] })),
    },
  ];
  // Removal is offered only for external people who are accepted; for others the two marks are the
  // whole menu.
  return isExternal && isAccepted
    ? [...items, { label: t("删除外部联系人"), click: () => remove(person, removed) }]
    : items;
}

/**
 * `removed` runs only after consent and a successful removal, so the search stays open when either
 * is lacking.
 */
async function remove(person: UserRecord, removed: () => void): Promise<void> {
  const isWanted = await agrees({ message: t("确定删除该联系人？"), isDangerous: true });
  if (isWanted && (await removeContact(person))) removed();
}

function groupItem({ conversationId }: ConversationRecord): Item {
  const click = () => explainRefusal(useMessage().setCollected({ conversationId, isCollect: false }));
  return { label: t("从通讯录移除"), click };
}

async function departmentMenu(department: DepartmentRecord, endSearch: () => void): Promise<Item[]> {
  const { departmentId, superiorDepartmentId } = department;
  // Checked before the request, so no question is sent for a row that stands for a hidden
  // department.
  if (departmentId < LEAST_DEPARTMENT) return [];
  const { code, data } = await request("conversation/isFrequentDepartment", { departmentId });
  // A refused request counts as "not a favourite". The item then offers to add the department, and
  // for the organisation it is left out.
  const isFavourite = code === 0 && data.result;
  const favourite: Item = {
    label: isFavourite ? t("取消收藏") : t("收藏部门"),
    click: () =>
      explainRefusal(useContact().changeFrequentDepartments({ departmentIds: [departmentId], isAdd: !isFavourite })),
  };
  // The organisation itself is always visible, so it is not offered as a favourite.
  const isOffered = isFavourite || superiorDepartmentId !== undefined;
  // When no group was created, the search stays, so that the person can go on from it.
  const talk = async () => {
    if (await talkToDepartment(department)) endSearch();
  };
  return [{ label: t("发起群聊"), click: talk }, ...(isOffered ? [favourite] : [])];
}
