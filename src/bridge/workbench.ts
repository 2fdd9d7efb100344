import type { BrowserFromType } from "../common/browserWindows.ts";
import type { WorkbenchType } from "../common/workbench.ts";
import type { ConversationId, UserId } from "./ids.ts";
import type { MovedPage, PostedForm, VisitStorage } from "./webView.ts";

export type AppId = number;

/** An application of the organisation. */
export interface WorkbenchApp {
  appId: AppId;
  /** The id that web applications know as "agentid". */
  appOpenId: number;
  appName: string;
  name: string;
  /** Its name in the organisation, by which it is found too. Our own applications have one in each language beside it. */
  storedName?: string;
  description: string;
  /** 1: shown with a picture of the client. */
  appType: number;
  iconUrl: string;
  /** The absolute path of the downloaded icon, or empty. */
  iconRealUrl: string;
  /** Empty for an application that is used in its conversation. */
  homeUrl: string;
  conversationId: ConversationId;
  /** 0 plain, 1 key figures, 2 a picture, 3 a list, 4 a web page */
  customStyleType: 0 | 1 | 2 | 3 | 4;
  customStyleInfo: { keyWord: KeyFigure[] };
  menu: AppMenuItem[];

  // Fields that pages add.

  groupId?: string;
  tagId?: string | AppId;
}

export interface KeyFigure {
  /** The name of the figure. */
  key: string;
  value: string;
  /** The address of the page that opens on a click, or empty. */
  jumpUrl: string;
}

export interface AppMenuItem {
  name: string;
  /** 1 asks the application for a message, 2 opens `url`, others only work on phones. */
  type: number;
  url: string;
  key: string;
  subButtons: AppMenuItem[];
  value?: string;
}

export interface WorkbenchGroup {
  groupId: number;
  name: string;
}

/** A tab of the workbench: a copy of an application's record, or made from an address. */
export interface WorkbenchTag extends Partial<Omit<WorkbenchApp, "appId" | "tagId">> {
  tagId: string | AppId;
  appId?: string | AppId;
  /** The first tab, which cannot be closed. */
  isAppHome?: boolean;
  subApp?: { jumpUrl: string };
  title?: string;
  /** The preview of the link that was clicked. */
  previewImageUrl?: string;
  senderUserId?: UserId;
  extraParam?: PageHints;
  /** The form data for the first request, if another page has sent a form to this one. */
  post?: PostedForm;
  storage?: VisitStorage;
  /** The page itself while its tab moves to another window, so that typed text is kept. */
  page?: MovedPage;
  /** The site whose page has opened this one, and the name that it gave to the window. */
  windowName?: string;
  /** The tab that was in front when this one opened. */
  openedFrom?: WorkbenchTag["tagId"];
  /** The address that the page has reached, if it has to be loaded again. */
  reachedUrl?: string;
  webTitle?: string;
  webFinishLoad?: boolean;
  favicon?: string;
}

/** What is known of a page before it is loaded. */
export interface PageHints {
  from: BrowserFromType;
  title: string;
  previewImageUrl: string;
  /** The link is in a conversation with people outside. */
  isFromOutConv: boolean;
  /** Shows the title of the tab, whatever title the page has. */
  showFixedTitle: boolean;
}

/** A workbench that moves between the main window and a window of its own. */
export interface MovedWorkbench {
  workbench?: WorkbenchType;
  tags?: WorkbenchTag[];
  currentTag?: WorkbenchTag;
}

/** A workbench that returns from its own window to the main window. */
export interface Docking {
  workbenchData?: MovedWorkbench;
  needRouter?: boolean;
}
