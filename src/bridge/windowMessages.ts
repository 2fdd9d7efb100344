import type { CorpConfigKey } from "../common/codes/organisation.ts";
import type { WindowType } from "../common/windowConfig.ts";
import type { AnswerMessages, AskMessages } from "./askedDialogs.ts";
import type { TrayListMessages } from "./attention.ts";
import type { CommandReply } from "./broadcast.ts";
import type { CallbackName, CallbackObject } from "./callSpec.ts";
import type { DialogPageMessages } from "./dialog.ts";
import type { EmotionChoice } from "./emotions.ts";
import type { FileDialogPageMessages } from "./fileDialogs.ts";
import type { HotKeyPageMessages } from "./hotKeys.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { MainWindowMessages } from "./mainWindowMessages.ts";
import type { InputConsent } from "./media.ts";
import type { MenuPageMessages } from "./menu.ts";
import type { AnyPush, NativeResult } from "./native.ts";
import type { UserQuery, UserRecord } from "./people.ts";
import type { CardOrigin, PersonAction } from "./profileCard.ts";
import type { Pushes } from "./pushes.ts";
import type { RelayedMessages } from "./relayedMessages.ts";
import type { ScreenshotPageMessages } from "./screenshots.ts";
import type { WebViewPageMessages } from "./webView.ts";
import type { SignInMessages, TitleBarMessages } from "./windowEvent.ts";
import type { NewsMessages, WindowRoute } from "./windowParams.ts";

/** Messages that pages receive from the host or from each other, with their arguments. None has an answer. */
export interface WindowMessages
  extends TitleBarMessages,
    SignInMessages,
    RelayedMessages,
    MainWindowMessages,
    HotKeyPageMessages,
    MenuPageMessages,
    DialogPageMessages,
    AskMessages,
    AnswerMessages,
    FileDialogPageMessages,
    NewsMessages,
    TrayListMessages,
    ScreenshotPageMessages,
    WebViewPageMessages,
    QuestionMessages {
  "ipc-channel-main-2-renderers": [push: AnyPush];
  /** The engine's answer to one command. */
  [reply: CommandReply]: [result: NativeResult];
  /** Calls the function for which a `CallbackObject` was sent. */
  [callback: CallbackName]: unknown[];

  // About the page's own window.

  /** The page that a window from the pool has to show. */
  customComponent: [shows: PageComponent & { aa: 1 }];
  /** Whether the window is maximised or fills the screen. */
  windowScreenChange: [isLarge: boolean];
  set_cur_window_topbar_callback: [change: "max"];
  winfocusAction: [type: WindowType | "contactAdd"];
  winblurAction: [type: WindowType | "contactAdd"];
  /** The window has lost the focus. Only the emotion picker listens, and closes. */
  window_blur_event: [];
  /** Somebody wants to close the window, and the page decides. */
  onWinClose: [];
  /** Closes the window. With an id, only if it is this one. */
  forceClose: [id?: WindowId];
  reGetUserSetting: [];
  /** The person has pressed the key that ends remote help, in any program. */
  CloseRemote: [];
  /** For the main window, and the bar above the desktop that somebody else controls. */
  remoteInputConsent: [consent: InputConsent];
  /** An action of a person's card that was opened from this window. */
  actOnPerson: [action: PersonAction, person: UserRecord, origin: CardOrigin];
  /** Opens the address in a tab of the workbench. */
  openBlankNewUrlInWorkBench: [url: string];

  /**
   * Something opens that was asked for so long ago, in milliseconds: the page tells by "isWriting" whether somebody writes
   * in it by now.
   */
  askWriting: [question: number, sinceMs: number, pauseMs: number];
  /** What somebody has typed in another window for the field of this one. */
  typedAhead: [typed: TypedAhead];
  /** A text that another window has for the person. */
  showToast: [tips: string];
  showRemoteTip: [show: boolean, tip?: RemoteTip];
  emojiSelect: [choice: EmotionChoice];
  hiddenUserDepartments: [departments: Pushes["profile/queryedLocalUserInfo"]["departmentInfos"]];
  /**
   * Asks the main window for the records of people that it knows, and brings the answer to the window that has asked.
   */
  getAvatarCache: [cache?: Partial<Record<UserId, UserRecord>>];
  /** The organisation has changed this setting. */
  UPDATE_CORPCONFIG_WITH_KEY: [key: CorpConfigKey];
}

/** Any message with its arguments, for functions that send whatever they are given. */
export type AnyWindowMessage = {
  [Name in keyof WindowMessages]: [name: Name, ...args: WindowMessages[Name]];
}[keyof WindowMessages];

/** Questions from page to page, with arguments and answer. */
export interface WindowQuestions {
  MAIN_RENDER_USERPOOL: { args: [userIds: UserId[], query: UserQuery]; answer: UserRecord[] };
  MAIN_RENDER_CORPCONFIG: { args: [key: CorpConfigKey]; answer: unknown };
}

type QuestionMessages = {
  [Name in keyof WindowQuestions]: [asker: WindowId, answer: CallbackObject, ...args: WindowQuestions[Name]["args"]];
};

/** Texts, and the keys between them. */
export type TypedAhead = (string | Pick<KeyboardEventInit, "key" | "code" | "shiftKey">)[];

export interface PageComponent {
  component: WindowRoute;
  title?: string;
  /** One of the types in `WindowParams`. */
  params: object;
}

/** Whether somebody controls this computer, or this person another one. */
export interface RemoteTip {
  type?: "control_side";
  /** The name of the other person. */
  userName?: string;
  userInfo?: UserRecord;
  conversationId?: ConversationId;
  /** Missing where the desktop does not ask. */
  consent?: InputConsent;
}
