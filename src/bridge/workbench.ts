import type { BrowserFromType } from "../common/browserWindows.ts";
import type { WorkbenchType } from "../common/workbench.ts";
import type { ConversationId, UserId } from "./ids.ts";
import type { MovedPage, PostedForm, VisitStorage } from "./webView.ts";

export type AppId = number;

/** An application of the organisation. */
export interface WorkbenchApp {
  appId: AppId;
  /** What web apps call their agent id. */
  appOpenId: number;
  appName: string;
  name: string;
  description: string;
  /** 1: it is shown with a picture of our own. */
  appType: number;
  iconUrl: string;
  /** Absolute path once it is on this machine, else empty. */
  iconRealUrl: string;
  /** Empty for one that is used through its conversation. */
  homeUrl: string;
  conversationId: ConversationId;
  /** 0 plain, 1 key figures, 2 a picture, 3 a list, 4 a web page */
  customStyleType: 0 | 1 | 2 | 3 | 4;
  customStyleInfo: { keyWord: KeyFigure[] };
  menu: AppMenuItem[];

  // What pages add.

  groupId?: string;
  tagId?: string | AppId;
}

export interface KeyFigure {
  /** What it counts. */
  key: string;
  value: string;
  /** The page that it leads to, or empty. */
  jumpUrl: string;
}

export interface AppMenuItem {
  name: string;
  /** 1 asks the application for a message, 2 opens `url`, others are for phones. */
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

/** A copy of an application's record, or made from an address. */
export interface WorkbenchTag extends Partial<Omit<WorkbenchApp, "appId" | "tagId">> {
  tagId: string | AppId;
  appId?: string | AppId;
  /** Stands first and cannot be closed. */
  isAppHome?: boolean;
  subApp?: { jumpUrl: string };
  title?: string;
  /** Of the link that was clicked. */
  previewImageUrl?: string;
  senderUserId?: UserId;
  extraParam?: PageHints;
  /** What the page is asked for with: another one has filled in a form for it. */
  post?: PostedForm;
  storage?: VisitStorage;
  /** On the way into another window: what somebody has written in it goes along. */
  page?: MovedPage;
  /** How far somebody has got in it, where that has to be loaded anew. */
  reachedUrl?: string;
  webTitle?: string;
  webFinishLoad?: boolean;
  favicon?: string;
}

/** What is known of a page before it is there. */
export interface PageHints {
  from: BrowserFromType;
  title: string;
  previewImageUrl: string;
  /** The link stands in a chat with people outside. */
  isFromOutConv: boolean;
  /** Whatever the page calls itself. */
  showFixedTitle: boolean;
}

/** On its way between the main window and one of its own. */
export interface MovedWorkbench {
  workbench?: WorkbenchType;
  tags?: WorkbenchTag[];
  currentTag?: WorkbenchTag;
}

/** A workbench that has had a window of its own comes back into the main window. */
export interface Docking {
  workbenchData?: MovedWorkbench;
  needRouter?: boolean;
}
