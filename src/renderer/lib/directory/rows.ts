/*
 * Turns records of people, groups and departments into directory rows. `toNodeConfigs` picks the
 * row builder by the id field that a record has. Department rows, and group rows in the
 * conversation scene, call it again from `loadData`, so the tree grows one level at a time as rows
 * are opened. The context is handed down unchanged, while `depth` rises by one with each
 * department; the scene decides heights and whether departments are asked about picking.
 */
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { DepartmentRecord, UserInRow } from "../../../bridge/people.ts";
import { currentContactApi } from "../contactApi.ts";
import { getCoprName } from "../conversation/memberOrder.ts";
import { isExternalConv } from "../conversation/rules.ts";
import { t } from "../translator.ts";
import { type ContactRecord, type NodeConfig, NodeKind, type TreeContext, TreeScene } from "./nodes.ts";

const TOP_HEIGHT = 40;
const HEIGHT = 32;
const FOUND_HEIGHT = 48;

/**
 * `searchPicker` is in both lists, so its found rows get the height of a search although it is a
 * picker.
 */
const SEARCHES: TreeScene[] = [TreeScene.contactSearch, TreeScene.searchPicker];
const PICKERS: TreeScene[] = [TreeScene.memberPicker, TreeScene.searchPicker, TreeScene.conversation];

/** Rows of a search have a second line. */
export const isSearch = ({ scene }: Pick<TreeContext, "scene">): boolean => SEARCHES.includes(scene);
export const isPicker = ({ scene }: Pick<TreeContext, "scene">): boolean => PICKERS.includes(scene);

/** Rows are lower in pickers, which are small. */
export const heightOfTop = (context: Pick<TreeContext, "scene">): number => (isPicker(context) ? HEIGHT : TOP_HEIGHT);

/** Rows for these records, in their order. `depth` counts the departments above them that stand in the same tree. */
export async function toNodeConfigs(
  records: readonly ContactRecord[],
  context: TreeContext,
  depth = 0,
): Promise<NodeConfig[]> {
  const departments = records.filter((record) => "departmentId" in record);
  // One request covers all departments of the level. Outside pickers nothing is asked, and
  // `canSelectAll` falls back to false.
  const pickable = isPicker(context)
    ? await currentContactApi.canSelectAllBatch(departments.map(({ departmentId }) => departmentId))
    : undefined;
  // With `onlyDep`, people and groups are left out here, after the read.
  return (context.onlyDep ? departments : records).map((record) => {
    if ("userId" in record) return personRow(record, context);
    if ("conversationId" in record) return groupRow(record, context);
    return departmentRow(record, context, { depth, canSelectAll: pickable?.has(record.departmentId) });
  });
}

function personRow(record: UserInRow, context: TreeContext): NodeConfig {
  return {
    nodeId: record.userId,
    type: NodeKind.user,
    name: record.name,
    size: isSearch(context) ? FOUND_HEIGHT : HEIGHT,
    record,
    isLeaf: true,
    showCheckbox: true,
    disable: record.isUserDeleted,
    from: getCoprName(record),
  };
}

interface DepartmentPlace {
  depth?: number;
  /** The department may be picked as a whole. */
  canSelectAll?: boolean;
  root?: boolean;
  flat?: boolean;
}

/**
 * Also used directly for top departments, which come without a depth. They count as depth 0, so
 * their children get depth 1.
 */
export function departmentRow(record: DepartmentRecord, context: TreeContext, place: DepartmentPlace): NodeConfig {
  const { departmentId, name, serverCode } = record;
  const { depth = 0, canSelectAll = false, root, flat } = place;
  return {
    nodeId: String(departmentId),
    type: NodeKind.department,
    name,
    size: heightOfDepartment(context, depth, root),
    record,
    showCheckbox: context.canSelectDep || canSelectAll,
    root,
    flat,
    // Asked only when called, so building many rows causes no requests for counts.
    loadCount: () => currentContactApi.getDepartmentUserCount(departmentId),
    async loadData() {
      // Waited for before the children are requested; if it fails, the children are not read and
      // `loadData` rejects.
      if (serverCode) await currentContactApi.saveSearchParty(serverCode);
      const children = await currentContactApi.getDepartmentChildren(departmentId);
      // "notReady" is passed on as it is, since there are no records to convert yet.
      return children === "notReady" ? children : toNodeConfigs(children, context, depth + 1);
    },
  };
}

/**
 * Examples: a root is 32 in a picker and 40 elsewhere. Below that, rows are 32 outside a search;
 * in a search, a department found directly is 48 and one opened beneath it is 40.
 */
function heightOfDepartment(context: TreeContext, depth: number, root?: boolean): number {
  if (root) return heightOfTop(context);
  if (!isSearch(context)) return HEIGHT;
  return depth === 0 ? FOUND_HEIGHT : TOP_HEIGHT;
}

/** Where members are picked, a group is a folder with its members. */
function groupRow(record: Readonly<ConversationInRow>, context: TreeContext): NodeConfig {
  const { conversationId, name } = record;
  const row = {
    nodeId: conversationId,
    type: NodeKind.conversation,
    name,
    size: isSearch(context) ? FOUND_HEIGHT : HEIGHT,
    record,
    from: isExternalConv(record) ? t("外部") : "",
  };
  // In other scenes the group is a leaf and has no `loadData`.
  if (context.scene !== TreeScene.conversation) return { ...row, isLeaf: true };
  return {
    ...row,
    showCheckbox: true,
    checkAllBtn: true,
    flat: true,
    forbiddenClose: true,
    // The members start again at depth 0, because a group is not a department.
    loadData: async () => toNodeConfigs(await currentContactApi.getConvUsers(conversationId), context),
  };
}
