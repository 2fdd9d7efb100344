import type { Code } from "../common/codes/permission.ts";
import type { DialogOptions, DialogResult } from "./dialog.ts";
import type { WindowId } from "./ids.ts";
import type {
  AddResult,
  ApplicationEnd,
  AuthorisationOptions,
  ChatApplication,
  ContactRequest,
} from "./permissionWindows.ts";

/** Dialogs that the host, or one window, has another window show: what they are shown with, and how they end. */
export interface AskedDialogs {
  showDialog: { options: DialogOptions; answer: DialogResult };
  showAuthDialog: { options: AuthorisationOptions; answer: Code };
  showChatApplyDialog: { options: ChatApplication; answer: ApplicationEnd };
  showContactAddDialog: { options: ContactRequest; answer: AddResult };
}

/** Under these names the asking window hears the answer, with its own request beside it. */
export const answerNames = {
  showDialog: "onDialogResult",
  showAuthDialog: "onAuthCallback",
  showChatApplyDialog: "onChatApplyDialogResult",
  showContactAddDialog: "onAddContactCallback",
} as const satisfies Record<keyof AskedDialogs, string>;

export type AskMessages = {
  [Name in keyof AskedDialogs]: [asker: WindowId, options: AskedDialogs[Name]["options"], request?: string];
};

export type AnswerMessages = {
  [Name in keyof AskedDialogs as (typeof answerNames)[Name]]: [answer: AskedDialogs[Name]["answer"], request?: string];
};
