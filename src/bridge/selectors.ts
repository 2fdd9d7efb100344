import type { CallbackName } from "./callSpec.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { Point } from "./geometry.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { PageMessage } from "./pageMessage.ts";
import type { DepartmentId, DepartmentRecord, UserInRow, UserRecord } from "./people.ts";

/** A request for a window in which somebody chooses. Without a position it is centred. */
export interface Selection extends Partial<Point> {
  title?: string;
  /** The message by which the asking page gets the choice as `data`; null when the window was closed without one. */
  cbChannel?: CallbackName;
  /** Sent back with the answer when the window was closed without a choice. */
  callbackParams?: unknown;
}

/** `winId` is the window that gets the answer. */
export type Asked<Request extends Selection> = Request & { winId: WindowId };

export interface ChatSelection extends Selection {
  /** The conversation of the messages to be forwarded. */
  currConversation?: ConversationRecord;
  convid?: ConversationId;
  option?: {
    pickerType?: "meetingInviteType" | "notaroType";
    /** Leaves out groups that can no longer be written to. */
    filterDismissedGroup?: boolean;
    excludeExternalContact?: boolean;
  };
  /** The messages to be forwarded: some of them may not go to every chat. */
  messages?: readonly PageMessage[];
}

/** For the chat beside an online document. */
export interface DocumentChatSelection extends ChatSelection {
  docId: string;
}

export type ContactSelection = DirectorySelection | StaticSelection;

/** People or departments from the whole directory. */
interface DirectorySelection extends Selection {
  pickerType?: undefined;
  memberPickerOption: MemberPickerOptions;
}

/** What the people are picked for. Rights and texts depend on it. */
export type PickerType =
  | "DefaultType"
  | "CreateConversationType"
  | "CreateGroupFromCurrentSingleConversationType"
  | "AddGroupMemberType"
  | "voipInviteType"
  | "meetingInviteType"
  | "notaroRemindType"
  | "notaroType";

export interface MemberPickerOptions {
  pickerType?: PickerType;
  mode?: "multi" | "single";
  /** Picked when the window opens. */
  defaultCheckedUsers?: (Choice | DepartmentRecord)[];
  defaultCheckedDepartments?: DepartmentRecord[];
  /** The text in the search field when the window opens. */
  defaultInputWords?: string;
  isAlwaysChooseMyself?: boolean;
  /** Whether the people picked at the beginning can be removed. */
  isDefaultEditable?: boolean;
  /** Also lists those who cannot be removed. */
  defaultNotEditableShowRight?: boolean;
  /** Shown, but cannot be picked. */
  defaultDisabledUsers?: (Choice | DepartmentRecord)[];
  allowSubmitSelectNone?: boolean;
  /** The group that people are added to. It may not be the open conversation any more. */
  addedTo?: ConversationId;
  /** Offers the members of the open conversation. */
  showGroupChatPicker?: boolean;
  /** Offers the person's groups, with the members of each. */
  showGroupListPicker?: boolean;
  groupListContainOuter?: boolean;
  /** A department is picked as a whole, not as its people. */
  canSelectDepartment?: boolean;
  /** Without it only departments can be picked. */
  canSelectUser?: boolean;
  excludeExternalContact?: boolean;
  maxSelectCount?: number;
  /** The text when somebody picks too many. */
  maxSelectCountTips?: string;
  /** The choice does not create a chat, so limits of groups do not apply. */
  notforconversation?: boolean;
  /** Opens one's own department at first. `selfDepartments` is the way to it from the top. */
  fromSelfDepartment?: boolean;
  selfDepartments?: DepartmentId[];
  /** Texts that say why nobody can be picked from rows of this kind. */
  forbidden?: Record<number, { tips: string }>;
  /** Kinds of folders that are open at the beginning. */
  flat?: number[];
}

/** In the order in which they were picked, including those who cannot be removed. */
export type MemberPickerResult =
  | PickedRecord[]
  /** The result when departments can be picked too. */
  | { selectedUsers: UserInRow[]; selectedDepartments: DepartmentRecord[] };
export type PickedRecord = UserInRow | DepartmentRecord;

/** Picks among given people. */
interface StaticSelection extends Selection {
  pickerType: "staticPicker";
  pickerChoices: Choice[];
  memberPickerOption: StaticPickerOptions;
}

export interface StaticPickerOptions {
  /** A scene with texts of its own. */
  pickScene?: "pickMeetingHost";
  pickSingle?: boolean;
  isShowCheckAllBtn?: boolean;
  isShowContainerTitle?: boolean;
  containerTitle?: string;
  /** Picks people for a role in their own group, so that no permission is needed. */
  isGroupManageType?: boolean;
  /** The role. It decides the text when there is nobody to pick. */
  currChoice?: number;
  isVoipType?: boolean;
  isCanSaveEmpty?: boolean;
  /** Sent back with the picked people. */
  appendData?: unknown;
}

export interface StaticPickerResult {
  selectedUsers: Choice[];
  conv?: unknown;
}

/** A person, perhaps with the record. */
export interface Choice {
  userId: UserId;
  id?: UserId;
  userInfo?: UserRecord;
  isChecked?: boolean;
  disabled?: boolean;
}
