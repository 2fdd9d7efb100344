import type { CallbackName } from "./callSpec.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { Point } from "./geometry.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { DepartmentRecord, UserRecord } from "./people.ts";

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
}

/** Beside a document of the drive. */
export interface DocumentChatSelection extends ChatSelection {
  docId: string;
}

export type ContactSelection = DirectorySelection | StaticSelection;

/** From the whole directory. */
interface DirectorySelection extends Selection {
  pickerType?: undefined;
  memberPickerOption: {
    pickerType: "voipInviteType" | "meetingInviteType" | "notaroRemindType" | "notaroType";
    mode?: "multi" | "single";
    canSelectDepartment?: boolean;
    excludeExternalContact?: boolean;
    /** Whether those who are chosen from the start may be taken out. */
    isDefaultEditable?: boolean;
    defaultCheckedUsers?: (Choice | DepartmentRecord)[];
    defaultCheckedDepartments?: DepartmentRecord[];
    defaultDisabledUsers?: (Choice | DepartmentRecord)[];
  };
}

/** From the people given. */
interface StaticSelection extends Selection {
  pickerType: "staticPicker";
  pickerChoices: Choice[];
  memberPickerOption: {
    pickScene?: "pickMeetingHost";
    pickSingle?: boolean;
    isShowCheckAllBtn?: boolean;
    isShowContainerTitle?: boolean;
    containerTitle?: string;
  };
}

interface Choice {
  userId: UserId;
  id?: UserId;
  userInfo?: UserRecord;
  isChecked?: boolean;
  disabled?: boolean;
}
