import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import type { DepartmentRecord, UserInRow } from "../../../bridge/people.ts";
import type { ValueOf } from "../../../common/valueOf.ts";

/** What a row of the directory stands for. Folders have this number as their id too; other windows name them by it. */
export const NodeKind = {
  root: 0,
  user: 1,
  conversation: 2,
  loading: 3,
  line: 4,
  department: 5,
  collect: 6,
  collectConversation: 7,
  apply: 8,
  external: 9,
  unit: 10,
  allConversation: 11,
  currentConversation: 12,
} as const;
export type NodeKind = ValueOf<typeof NodeKind>;

/** Where a tree of the directory is shown. */
export const TreeScene = {
  contact: 0,
  contactSearch: 1,
  memberPicker: 2,
  searchPicker: 3,
  conversation: 4,
} as const;
export type TreeScene = ValueOf<typeof TreeScene>;

export interface TreeContext {
  scene: TreeScene;
  /** Departments alone. */
  onlyDep?: boolean;
  /** A department is picked as such, not as its people. */
  canSelectDep?: boolean;
  /** The groups with other companies too. */
  showOutConv?: boolean;
  /** Its members are offered by `currentConversation`. */
  conversationId?: ConversationId;
  /** What cannot be opened here, and the words that say so. */
  forbidden?: Partial<Record<NodeKind, { tips: string }>>;
  /** Folders that stand open from the start. */
  flat?: readonly NodeKind[];
}

/** Whatever the directory has a row for. Nobody changes one in place. */
export type ContactRecord = Readonly<UserInRow> | Readonly<DepartmentRecord> | Readonly<ConversationInRow>;

/** One row, before a tree has made a node of it. */
export interface NodeConfig {
  /** Only among its siblings the only one of that name. */
  nodeId: string;
  type: NodeKind;
  name: string;
  /** In pixels. */
  size: number;
  record?: ContactRecord;
  isLeaf?: boolean;
  showCheckbox?: boolean;
  /** In place of the box: a button that ticks all rows below. */
  checkAllBtn?: boolean;
  disable?: boolean;
  forbidden?: boolean;
  forbiddenClose?: boolean;
  /** Stands open from the start. */
  flat?: boolean;
  /** A top department: drawn larger, without an arrow. */
  root?: boolean;
  unreadCount?: number;
  /** Where a person or a group of other companies comes from. */
  from?: string;
  /** Rejects when the rows could not be read. */
  loadData?: () => Promise<Children>;
  /** Of all people below, each counted once. */
  loadCount?: () => Promise<number>;
  /** Whether it may be opened. Whoever says no has explained it. */
  checkExpandAuth?: () => Promise<boolean>;
}

/** "notReady": still on its way to this machine. A push tells when to ask again. */
export type Children = NodeConfig[] | "notReady";
