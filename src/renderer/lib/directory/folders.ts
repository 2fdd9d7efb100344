/*
 * Builds the top rows of the directory, with one factory for each kind of top folder. A factory
 * first asks the contact API whether there is anything to show, and then returns either a
 * department row or a plain folder. Nothing read for that question is kept: opening the row calls
 * its `loadData`, which reads afresh and turns the records into rows. Folders that may hold people
 * from outside also carry `checkExpandAuth`, which leads through `mayOpen` to the authorisation.
 */
import { currentContactApi } from "../contactApi.ts";
import { ACTION } from "../permission/constant.ts";
import { $permission } from "../permission/permission.ts";
import { t, tc } from "../translator.ts";
import { type ContactRecord, type NodeConfig, NodeKind, type TreeContext } from "./nodes.ts";
import { departmentRow, heightOfTop, isPicker, toNodeConfigs } from "./rows.ts";

/**
 * Kinds that occur below the top, or merely fill space, are excluded. Since the factory table is a
 * `Record` over this type, a new kind in `NodeKind` does not compile until it gets a factory or is
 * excluded here.
 */
export type TopKind = Exclude<
  NodeKind,
  typeof NodeKind.user | typeof NodeKind.conversation | typeof NodeKind.department | Separator
>;
type Separator = typeof NodeKind.loading | typeof NodeKind.line;

/** Nothing when the folder is empty. Rejects when it cannot be read. */
type Factory = (context: TreeContext) => Promise<NodeConfig | undefined>;

/** What stands at the top of a directory. */
export const nodeConfigFactory: Record<TopKind, Factory> = {
  async [NodeKind.root](context) {
    const api = currentContactApi;
    const [isVisible, root, unit] = await Promise.all([
      api.isContactVisible(),
      api.getRootDepartment(),
      api.getMainUnit(),
    ]);
    // This comes before the check of `root`, so a person who may not see the directory still gets
    // a row with the company's name.
    if (!isVisible) return hiddenDirectory(await api.companyName(), context);
    // When the main unit is the top department itself, the unit's factory shows it. With root 1
    // and unit 1 this one returns nothing, so department 1 does not stand there twice.
    if (!root || root.departmentId === unit?.departmentId) return undefined;
    const pickable = await api.canSelectAllBatch([root.departmentId]);
    // Open at the beginning only if there is no unit, because the unit's row is opened instead.
    return departmentRow(root, context, { root: true, flat: !unit, canSelectAll: pickable.has(root.departmentId) });
  },

  async [NodeKind.unit](context) {
    const api = currentContactApi;
    const [root, unit] = await Promise.all([api.getRootDepartment(), api.getMainUnit()]);
    // Without a root there is no unit row either, even if a unit was found.
    if (!root || !unit) return undefined;
    const pickable = await api.canSelectAllBatch([unit.departmentId]);
    return departmentRow(unit, context, { root: true, flat: true, canSelectAll: pickable.has(unit.departmentId) });
  },

  async [NodeKind.collect](context) {
    const load = () => currentContactApi.getFrequentContacts();
    if (await isEmpty(load)) return undefined;
    return {
      ...folder(NodeKind.collect, t("收藏通讯录"), load, context),
      checkExpandAuth: () => mayOpen(currentContactApi.hasCollectOutContact),
    };
  },

  async [NodeKind.collectConversation](context) {
    const load = () => currentContactApi.getCollectedConv();
    if (await isEmpty(load)) return undefined;
    return {
      ...folder(NodeKind.collectConversation, tc("群聊", 2), load, context),
      checkExpandAuth: () => mayOpen(currentContactApi.hasCollectOutConversation),
    };
  },

  async [NodeKind.allConversation](context) {
    // A function rather than a value, so that the groups are read again when the folder is opened
    // and when the authorisation is checked.
    const outside = () => (context.showOutConv ? currentContactApi.getAllOutConv() : []);
    const load = async () => [...currentContactApi.getAllConv(), ...outside()];
    if (await isEmpty(load)) return undefined;
    return {
      ...folder(NodeKind.allConversation, t("从群聊中选择"), load, context),
      // Authorisation matters here only if groups from outside would be listed. Without
      // `showOutConv` the list is empty and the folder opens at once.
      checkExpandAuth: () => mayOpen(async () => outside().length > 0),
    };
  },

  async [NodeKind.currentConversation](context) {
    const { conversationId } = context;
    if (!conversationId) return undefined;
    const load = () => currentContactApi.getConvUsers(conversationId);
    const members = folder(NodeKind.currentConversation, t("群聊成员"), load, context);
    // Set after the spread, because `folder` gives no check boxes.
    return { ...members, showCheckbox: true, checkAllBtn: true };
  },

  /** Applications to become a contact are shown beside the tree, so there are no rows below. */
  async [NodeKind.apply](context) {
    if (!(await currentContactApi.isUnitExternalContactOpened())) return undefined;
    return {
      ...folder(NodeKind.apply, t("新的联系人"), async () => [], context),
      unreadCount: await currentContactApi.getApplyUnreadCount(),
      checkExpandAuth: () => mayOpen(),
    };
  },

  async [NodeKind.external](context) {
    const load = () => currentContactApi.getExternalContacts();
    if (!(await currentContactApi.isUnitExternalContactOpened())) return undefined;
    // The order matters: the contacts are read only in a picker and after authorisation. An
    // unauthorised person keeps the folder, since opening it is what starts the authorisation.
    if (isPicker(context) && (await currentContactApi.isAuthorized()) && (await isEmpty(load))) return undefined;
    return {
      ...folder(NodeKind.external, t("外部联系人"), load, context),
      checkExpandAuth: () => mayOpen(),
    };
  },
};

function folder(
  type: TopKind,
  name: string,
  load: () => Promise<readonly ContactRecord[]>,
  context: TreeContext,
): NodeConfig {
  return {
    nodeId: String(type),
    type,
    name,
    size: heightOfTop(context),
    forbidden: context.forbidden?.[type] !== undefined,
    flat: context.flat?.includes(type),
    loadData: async () => toNodeConfigs(await load(), context),
  };
}

/** Only the company's name. */
function hiddenDirectory(name: string, context: TreeContext): NodeConfig {
  // A made-up record with id 0, since no department was read for this row. The check box is
  // switched off afterwards because `canSelectDep` would otherwise turn it on.
  const record = { departmentId: 0, name, superiorName: "", parentDepartmentName: "" };
  return { ...departmentRow(record, context, { root: true }), showCheckbox: false };
}

/** A folder that cannot be read is shown, so that the error appears when it is opened. */
async function isEmpty(load: () => Promise<readonly unknown[]>): Promise<boolean> {
  // A failed read becomes `undefined`, whose length is not 0, so the folder counts as not empty.
  const found = await load().catch(() => undefined);
  return found?.length === 0;
}

/**
 * Whether people outside can be listed, which needs the authorised cloud service. Otherwise the authorisation is
 * started; a push tells its end.
 */
async function mayOpen(hasOutside = async () => true): Promise<boolean> {
  const [isAuthorised, isNeeded] = await Promise.all([currentContactApi.isAuthorized(), hasOutside()]);
  // Unauthorised with nobody outside still opens; unauthorised with somebody outside goes on to
  // the request below.
  if (isAuthorised || !isNeeded) return true;
  // Not waited for: this attempt to open is refused in any case, and the empty callback ignores
  // the result.
  $permission.checkPermission({ action: ACTION.externalContact }, () => {});
  return false;
}
