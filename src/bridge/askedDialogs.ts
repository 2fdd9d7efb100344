import type { Code } from "../common/codes/permission.ts";
import type { AskedDialog, DialogResult } from "./dialog.ts";
import type { WindowId } from "./ids.ts";
import type {
  AddResult,
  ApplicationEnd,
  AuthorisationOptions,
  ChatApplication,
  ContactRequest,
} from "./permissionWindows.ts";

/** Dialogs that one window, or the host, opens in another window: their options and their result. */
export interface AskedDialogs {
  showDialog: { options: AskedDialog; answer: DialogResult };
  showAuthDialog: { options: AuthorisationOptions; answer: Code };
  showChatApplyDialog: { options: ChatApplication; answer: ApplicationEnd };
  showContactAddDialog: { options: ContactRequest; answer: AddResult };
}

/** The message by which the asking window gets the result, together with its own request. */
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
