import type { CallbackName } from "./callSpec.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { Point } from "./geometry.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { PageMessage } from "./pageMessage.ts";
import type { DepartmentId, DepartmentRecord, UserInRow, UserRecord } from "./people.ts";

/** Asks for a window in which somebody chooses. Without a place it stands in the middle. */
export interface Selection extends Partial<Point> {
  title?: string;
  /** The asking page hears there what was chosen, as `data`: null when the window was only closed. */
  cbChannel?: CallbackName;
  /** Comes back beside that null. */
  callbackParams?: unknown;
}

/** The window's page answers whoever has asked. */
export type Asked<Request extends Selection> = Request & { winId: WindowId };

export interface ChatSelection extends Selection {
  /** Where the messages come from that are to be passed on. */
  currConversation?: ConversationRecord;
  convid?: ConversationId;
  option?: {
    pickerType?: "meetingInviteType" | "notaroType";
    /** Leaves out groups that nobody can write to any more. */
    filterDismissedGroup?: boolean;
    excludeExternalContact?: boolean;
  };
  /** What is to go to the chats: not all of it may go everywhere. */
  messages?: readonly PageMessage[];
}

/** Beside a document of the drive. */
export interface DocumentChatSelection extends ChatSelection {
  docId: string;
}

export type ContactSelection = DirectorySelection | StaticSelection;

/** From the whole directory. */
interface DirectorySelection extends Selection {
  pickerType?: undefined;
  memberPickerOption: MemberPickerOptions;
}

/** What people are picked for. */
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
  /** Picked from the start. */
  defaultCheckedUsers?: (Choice | DepartmentRecord)[];
  defaultCheckedDepartments?: DepartmentRecord[];
  /** Stands in the search field from the start. */
  defaultInputWords?: string;
  isAlwaysChooseMyself?: boolean;
  /** Whether those who are picked from the start may be taken out. */
  isDefaultEditable?: boolean;
  /** Those who cannot be taken out are listed all the same. */
  defaultNotEditableShowRight?: boolean;
  /** Can be seen, but not picked. */
  defaultDisabledUsers?: (Choice | DepartmentRecord)[];
  allowSubmitSelectNone?: boolean;
  /** The group that people are added to. Another one may be opened meanwhile. */
  addedTo?: ConversationId;
  /** Offers the members of the open conversation. */
  showGroupChatPicker?: boolean;
  /** Offers the person's groups, with the members of each. */
  showGroupListPicker?: boolean;
  groupListContainOuter?: boolean;
  /** A department is picked as such, not as its people. */
  canSelectDepartment?: boolean;
  /** Without it there are departments alone. */
  canSelectUser?: boolean;
  excludeExternalContact?: boolean;
  maxSelectCount?: number;
  /** Said when somebody wants more than that. */
  maxSelectCountTips?: string;
  /** No chat comes of it: the size of groups does not matter. */
  notforconversation?: boolean;
  /** Shows one's own department first: `selfDepartments` leads there from the top. */
  fromSelfDepartment?: boolean;
  selfDepartments?: DepartmentId[];
  /** By the kind of a row: why it cannot be picked from. */
  forbidden?: Record<number, { tips: string }>;
  /** Kinds of folders that stand open. */
  flat?: number[];
}

/** In the order picked, with those who were fixed. */
export type MemberPickerResult =
  | PickedRecord[]
  /** Where departments can be picked too. */
  | { selectedUsers: UserInRow[]; selectedDepartments: DepartmentRecord[] };
export type PickedRecord = UserInRow | DepartmentRecord;

/** From the people given. */
interface StaticSelection extends Selection {
  pickerType: "staticPicker";
  pickerChoices: Choice[];
  memberPickerOption: StaticPickerOptions;
}

export interface StaticPickerOptions {
  /** Each has words of its own. */
  pickScene?: "pickMeetingHost";
  pickSingle?: boolean;
  isShowCheckAllBtn?: boolean;
  isShowContainerTitle?: boolean;
  containerTitle?: string;
  /** Those who are picked get a part in the group they are in: nobody has to allow it. */
  isGroupManageType?: boolean;
  /** Which part. It says why there may be nobody to pick. */
  currChoice?: number;
  isVoipType?: boolean;
  isCanSaveEmpty?: boolean;
  /** Comes back beside those who were picked. */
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
