/*
 * Supplies a tree with its top rows and decides which folders must be read again. readTop answers
 * from given records, or from the top kinds once the organisation's data are there; while a sync
 * runs it answers "notReady". A sync is started there or by the host, and its end comes as a push,
 * after which everything is refreshed. Other pushes, a change of what is shown and the return into
 * sight refresh the folders concerned, while the host hears of progress and arrivals through tell.
 */
import { watch } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { contactApiChosen, currentContactApi } from "../../lib/contactApi.ts";
import { nodeConfigFactory, type TopKind } from "../../lib/directory/folders.ts";
import {
  type Children,
  type ContactRecord,
  type NodeConfig,
  NodeKind,
  type TreeContext,
} from "../../lib/directory/nodes.ts";
import { toNodeConfigs } from "../../lib/directory/rows.ts";
import { Event } from "../../lib/event.ts";
import { usePushes } from "../../lib/listening.ts";
import { usePageVisibility } from "../../lib/topLayer.ts";
import { TOP } from "./node.ts";
import { useTree } from "./useTree.ts";

/**
 * Given records take precedence: the kinds are then not read and no sync is started.
 */
interface Shown {
  kinds?: readonly TopKind[];
  records?: readonly ContactRecord[];
  context: TreeContext;
}

interface Hearer {
  /** From 0 to 100, or -1 when it has failed. */
  progress(progress: number): void;
  /** The cloud service is authorised. */
  authorised(): void;
  /** People have joined or left departments. */
  departmentsChanged(): void;
  /** These departments have been loaded; without ids, all of them. */
  arrived(departmentIds?: readonly number[]): void;
}

/** Reads a tree of the organisation or of given records, and keeps it up to date. */
export function useDirectory(shown: () => Shown, tell: Hearer) {
  // Set once it has been asked whether data are missing, so later readings of the top rows do not
  // ask again. A refused sync resets it.
  let isChecked = false;
  // After an accepted sync() has returned, this stays true until a push reports 100.
  let isSyncing = false;
  let isRefused = false;

  const isInSight = usePageVisibility();
  const tree = useTree(readTop, isInSight);
  // Wrapped, because watch would otherwise pass the new and old values on as ids.
  watch(shown, () => refreshFolders());
  watch(isInSight, (isShown) => isShown && refreshUntold());

  async function readTop(): Promise<Children> {
    await contactApiChosen;
    const { kinds = [], records, context } = shown();
    if (records) return toNodeConfigs(records, context);
    // Not awaited: sync sets isSyncing before its first wait, so the check of isSyncing below
    // already sees it.
    if (!isChecked && (await currentContactApi.needSyncInitData())) sync();
    isChecked = true;
    if (isSyncing) return "notReady";
    const tops = await Promise.all(kinds.map((kind) => nodeConfigFactory[kind](context)));
    tell.progress(100);
    return withLines(tops.filter((top) => top !== undefined));
  }

  /** Reads everything from the server again. Until then the old rows stay. */
  async function sync(): Promise<void> {
    isSyncing = true;
    tell.progress(0);
    isRefused = !(await currentContactApi.syncAllOrganizationInfo());
    if (!isRefused) return;
    // Nothing is being loaded. The next reading checks again whether something is missing.
    [isSyncing, isChecked] = [false, false];
    tell.progress(-1);
  }

  /** Also reads the top rows again, because empty folders are left out there. */
  function refreshFolders(...ids: (NodeKind | number)[]): void {
    // Folders are compared by string ids, so kinds and department numbers are converted: 12
    // becomes "12".
    const names = new Set([TOP, ...ids.map(String)]);
    tree.refresh((id) => names.has(id));
  }

  /** The last known texts of the saved groups, because the push for a group comes with every message. */
  const savedGroups = new Map<ConversationId, string>();
  // The first push for a group is news; a further one is news again when one of the three values
  // differs.
  function isNews({ conversationId, name, titleIdList, isNotInConversation }: ConversationRecord): boolean {
    const shown = JSON.stringify([name, titleIdList, isNotInConversation]);
    const isKnown = savedGroups.get(conversationId) === shown;
    savedGroups.set(conversationId, shown);
    return !isKnown;
  }

  // Folders below a closed one have no row, so they are not asked about even if they are open
  // themselves.
  const openDepartments = () =>
    tree.rows.value.flatMap(({ isOpen, config: { record } }) =>
      isOpen && record && "departmentId" in record ? record.departmentId : [],
    );

  /** Some changes come without a push. */
  async function refreshUntold(): Promise<void> {
    const changed = await currentContactApi.getNeedRefreshIds(openDepartments());
    // After a refusal the top rows are read even without changes, which checks again and may start
    // a new sync.
    if (changed.length > 0 || isRefused) refreshFolders(...changed);
  }

  usePushes(async ({ eventName, eventData }) => {
    switch (eventName) {
      case "profile/organizationProcess": {
        if (!isSyncing) return;
        const progress = eventData.code === 0 ? eventData.syncBigOrganizationProcess : -1;
        tell.progress(progress);
        if (progress < 100) return;
        isSyncing = false;
        tree.refresh(() => true);
        return tell.arrived();
      }
      case "profile/authSaasServiceSuccessNoti":
        tell.authorised();
        return refreshFolders(NodeKind.external);
      case "profile/frequentContactsListChange":
      case "profile/frequentDepartmentListChange":
        return refreshFolders(NodeKind.collect);
      case "conversation/update":
        // isCollect is tested first, so groups that are not saved never get into the map.
        if (eventData.conversations.some((group) => group.isCollect && isNews(group))) {
          refreshFolders(NodeKind.collectConversation);
        }
        return;
      case "conversation/setCollected":
        return refreshFolders(NodeKind.collectConversation);
      case "profile/externalListChange":
        return refreshFolders(NodeKind.external);
      case "profile/applyUserChange":
        return refreshFolders();
      case "profile/organizationUpdateEnd":
        Event.$emit("onChangeContactVisible", !eventData.isLimitDisplayOrganization);
        if (eventData.needReloadTree) tree.refresh(() => true);
        else refreshFolders(NodeKind.collect, ...eventData.departmentIdList);
        tell.departmentsChanged();
        return tell.arrived(eventData.departmentIdList);
      case "profile/OtherUnitLoadStatusNotify": {
        const { unit_department: unit, status, percent } = eventData;
        if (!unit || status !== 1 || percent !== 100) return;
        refreshFolders(...(await currentContactApi.isPartyidsMatchUnitid(openDepartments(), unit.departmentId)));
        tell.departmentsChanged();
        return tell.arrived([unit.departmentId]);
      }
    }
  });

  return { ...tree, sync };
}

/**
 * Missing tops have been filtered out before, so no two lines meet. Three tops give top, line-1,
 * top, line-2, top; the index keeps the ids of the lines, and so their paths, distinct.
 */
function withLines(tops: readonly NodeConfig[]): NodeConfig[] {
  return tops.flatMap((top, at) => {
    const line = { nodeId: `line-${at}`, type: NodeKind.line, name: "", size: 15, isLeaf: true };
    return at === 0 ? top : [line, top];
  });
}
