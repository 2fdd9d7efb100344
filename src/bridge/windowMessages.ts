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

/** One-way messages that pages hear, from the host or from each other, with their arguments. */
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
  /** Calls a function that has crossed as a `CallbackObject`. */
  [callback: CallbackName]: unknown[];

  // Of the page's own window.

  /** What a window from the pool is to show. */
  customComponent: [shows: PageComponent & { aa: 1 }];
  /** Whether it is maximised or fills the screen. */
  windowScreenChange: [isLarge: boolean];
  set_cur_window_topbar_callback: [change: "max"];
  winfocusAction: [type: WindowType | "contactAdd"];
  winblurAction: [type: WindowType | "contactAdd"];
  /** For the emotion picker, which closes then. */
  window_blur_event: [];
  /** The person wants it closed, and the page decides. */
  onWinClose: [];
  /** With the id of another window that one is meant. */
  forceClose: [id?: WindowId];
  reGetUserSetting: [];
  /** The person has pressed the key that ends remote help, in whatever program. */
  CloseRemote: [];
  /** From the card of a person that was opened here. */
  actOnPerson: [action: PersonAction, person: UserRecord, origin: CardOrigin];
  /** In a tab of the workbench. */
  openBlankNewUrlInWorkBench: [url: string];

  /** What another window has done for this one. */
  showToast: [tips: string];
  showRemoteTip: [show: boolean, tip?: RemoteTip];
  emojiSelect: [choice: EmotionChoice];
  hiddenUserDepartments: [departments: Pushes["profile/queryedLocalUserInfo"]["departmentInfos"]];
  /** Asks the main window for the people that it has met, and brings whoever wants to know them the answer. */
  getAvatarCache: [cache?: Partial<Record<UserId, UserRecord>>];
  /** The organisation has changed this setting. */
  UPDATE_CORPCONFIG_WITH_KEY: [key: CorpConfigKey];
}

/** A message with all that it carries, for what passes on any. */
export type AnyWindowMessage = {
  [Name in keyof WindowMessages]: [name: Name, ...args: WindowMessages[Name]];
}[keyof WindowMessages];

/** What one page asks another and waits for: arguments and answer. */
export interface WindowQuestions {
  MAIN_RENDER_USERPOOL: { args: [userIds: UserId[], query: UserQuery]; answer: UserRecord[] };
  MAIN_RENDER_CORPCONFIG: { args: [key: CorpConfigKey]; answer: unknown };
}

type QuestionMessages = {
  [Name in keyof WindowQuestions]: [asker: WindowId, answer: CallbackObject, ...args: WindowQuestions[Name]["args"]];
};

export interface PageComponent {
  component: WindowRoute;
  title?: string;
  /** Those of `WindowParams`. */
  params: object;
}

/** Somebody controls this machine, or this person another's. */
export interface RemoteTip {
  type?: "control_side";
  /** The other one. */
  userName?: string;
  userInfo?: UserRecord;
  conversationId?: ConversationId;
}
