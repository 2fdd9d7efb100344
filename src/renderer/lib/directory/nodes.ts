import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import type { DepartmentRecord, UserInRow } from "../../../bridge/people.ts";
import type { ValueOf } from "../../../common/valueOf.ts";

/** The kind of a row in the directory. Top folders use this number as their id, also in messages of other windows. */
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

/** The place where a tree is shown. */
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
  /** Only departments. */
  onlyDep?: boolean;
  /** A department is picked as a whole, not as its people. */
  canSelectDep?: boolean;
  /** Also lists groups with other companies. */
  showOutConv?: boolean;
  /** The group whose members the folder `currentConversation` lists. */
  conversationId?: ConversationId;
  /** Kinds of folders that cannot be opened here, with the text that says why. */
  forbidden?: Partial<Record<NodeKind, { tips: string }>>;
  /** Folders that are open at the beginning. */
  flat?: readonly NodeKind[];
}

/** A record that has a row in the directory. It must not be changed. */
export type ContactRecord = Readonly<UserInRow> | Readonly<DepartmentRecord> | Readonly<ConversationInRow>;

/** A row of the directory. */
export interface NodeConfig {
  /** Only unique among rows of the same folder. */
  nodeId: string;
  type: NodeKind;
  name: string;
  /** In pixels. */
  size: number;
  record?: ContactRecord;
  isLeaf?: boolean;
  showCheckbox?: boolean;
  /** A button that ticks all rows below, instead of a check box. */
  checkAllBtn?: boolean;
  disable?: boolean;
  forbidden?: boolean;
  forbiddenClose?: boolean;
  /** Open at the beginning. */
  flat?: boolean;
  /** A top department, which is drawn larger and without an arrow. */
  root?: boolean;
  unreadCount?: number;
  /** The company of a person or group from outside. */
  from?: string;
  /** Reads the rows below. Rejects when they cannot be read. */
  loadData?: () => Promise<Children>;
  /** The number of all people below, each counted once. */
  loadCount?: () => Promise<number>;
  /** Whether the folder may be opened. If not, the person has been told why. */
  checkExpandAuth?: () => Promise<boolean>;
}

/** "notReady": the rows are still being loaded; a push tells when to read them again. */
export type Children = NodeConfig[] | "notReady";
