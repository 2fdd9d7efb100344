import type { BrowserFromType } from "../common/browserWindows.ts";
import type {
  CallInvitation,
  CallParams,
  EnteredMeeting,
  MeetingInvitation,
  RemoteCalling,
  RemoteInvitation,
  RemoteSession,
} from "./callWindows.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { Bounds, Size } from "./geometry.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { FavoriteMessage, PageMessage } from "./pageMessage.ts";
import type { UserRecord } from "./people.ts";
import type { AuthorisationInvitation, AuthorisationParams, ContactRequestParams } from "./permissionWindows.ts";
import type { ProfileCard } from "./profileCard.ts";
import type { Asked, ChatSelection, ContactSelection, DocumentChatSelection, Selection } from "./selectors.ts";
import type { VersionData } from "./update.ts";
import type { WindowOption } from "./windowOption.ts";
import type { MovedWorkbench, WorkbenchTag } from "./workbench.ts";

export type Nothing = Record<string, never>;
/** These come by way of an address. */
export type AsTexts<Params> = {
  [Field in keyof Params]: Params[Field] extends string | undefined ? Params[Field] : string;
};

/** What each window is opened with, by the page that it shows: its component gets this as `params`. */
export interface WindowParams {
  about: Nothing;
  setting: Nothing;
  loginSetting: {
    /** 1: a new server is set by hand. */
    type?: number;
    /** Who waits for the server instead of being signed out. */
    from?: string;
  };
  /** The person's own profile. */
  editprofile: Nothing;
  newDeviceCheck: Nothing;
  verifyRealName: Nothing;
  updateApplication: { data: VersionData; from: "preview" | "about" };
  interfaceDebug: Nothing;
  docker: Nothing;

  history: Nothing;
  favorite: Nothing;
  favoriteInfo: FavoriteMessage & {
    /** For the title, where the favourite's conversation has no name. */
    conversationName_temp?: string;
  };
  /** A forwarded record, or several messages that were copied together. */
  sharehistorymsg: Partial<PageMessage>;
  imgPreview: Partial<Size> & {
    msg: PageMessage;
    /** Goes on to the pictures of the whole conversation, not to `files`. */
    isCoversation: boolean;
    files: PageMessage[];
  };
  readInfo: PageMessage;
  emotionPicker: { fromWinId: WindowId };
  trayMessage: Bounds & {
    /** How many conversations wait. */
    trayNum: number;
    trayWinX: number;
    trayWinY: number;
    trayWinWidth: number;
    trayWinHeight: number;
  };
  tipsWin: {
    tips: string;
    /** Of what the tip is about, on the screen. */
    bounds?: Bounds;
    title?: string;
    winId: WindowId;
  };

  /** Its window has the record: that of thousands of members takes its time on the way. */
  groupmanage: Pick<ConversationRecord, "conversationId">;
  modifynicknameingroup: { conversation: ConversationRecord; nickname: string };
  notice: {
    type: "edit" | "view";
    noticeConversation: ConversationRecord;
    x?: number;
    y?: number;
  };
  inviteConfirm: { message: PageMessage; data: AwaitedInvitation };
  inviteReason: Nothing;

  profile: ProfileCard;
  unitInfo: { unitName: string; unitLink: string };
  authWin: AsTexts<AuthorisationParams>;
  authPassiveWin: AsTexts<AuthorisationInvitation>;
  contactAddWin: AsTexts<ContactRequestParams>;

  contactSelector: Asked<ContactSelection>;
  chatSelector: Asked<ChatSelection>;
  screenSelect: Asked<Selection>;
  miniChatSelector: Asked<DocumentChatSelection>;
  miniChat: { x: number; y: number; currentId: ConversationId; docId: string };

  caboraSelect: Nothing;
  caboraApply: { storeId: string };
  caboraApplying: { storeId: string };

  voip: CallParams;
  voipNotification: CallInvitation;
  meetingNotification: MeetingInvitation;
  meetingProgram: EnteredMeeting;
  remote: RemoteSession<2>;
  remoteCallingWin: RemoteCalling;
  remoteInviteWin: RemoteInvitation;
  remoteInviteBarWin: RemoteSession<3>;
  browser: { browserWinData: BrowserWinData };
}

/** A page for a browser window, or a whole workbench. */
export interface BrowserWinData {
  from?: BrowserFromType;
  tag?: WorkbenchTag | null;
  workbenchData?: MovedWorkbench | null;
  /** It shares its window with no other page that is opened from elsewhere. */
  isAlone?: boolean;
}

/** Name of the page that a window shows. */
export type WindowRoute = keyof WindowParams;

/** New members of a group that its owner or an administrator has to let in. */
interface AwaitedInvitation {
  conversationId: ConversationId;
  groupName: string;
  fromId: UserId;
  inviterInfo: UserRecord & { displayName: string };
  users: (UserRecord & { hasInConv: boolean })[];
  newMemberIds: UserId[];
  isConfirmed: boolean;
  serverId: string;
  reason: string;
  ticket: string;
}

/** The message by which an open window hears that it was asked for again. Others only come to the front. */
export const windowNews = {
  setting: "settingData",
  history: "ipc:history:searchKeyword",
  favoriteInfo: "dataJsonPort",
  sharehistorymsg: "reloadForwardData",
  imgPreview: "updataImg",
  readInfo: "transferReadInfoMessenger",
  tipsWin: "data",
  groupmanage: "groupManageData",
  notice: "noticeConversation",
  modifynicknameingroup: "data",
  inviteConfirm: "data",
  inviteReason: "data",
  profile: "data",
  contactSelector: "data",
  chatSelector: "data",
  screenSelect: "data",
  remoteInviteWin: "data",
  voipNotification: "data",
  miniChatSelector: "data",
  caboraSelect: "onChooseNotaroDefaultPath",
  caboraApply: "data",
  caboraApplying: "data",
  browser: "browserWinData",
} as const satisfies Partial<Record<WindowRoute, string>>;

/** What these hear instead of new parameters. */
export interface OtherNews {
  setting?: { refrshSaasInvite?: boolean };
  /** What to search for. */
  history?: string;
  notice: { conv: ConversationRecord; type: "edit" | "view"; updateOptions: WindowOption };
  /** Whom it is about stands in the store. */
  inviteReason: "";
  caboraSelect: "";
  /** A tab more. */
  browser: BrowserWinData;
}

export type NewsOf<Route extends WindowRoute> = Route extends keyof OtherNews
  ? NonNullable<OtherNews[Route]>
  : WindowParams[Route];

/** The same by message: of a name that several windows share, each hears its own kind. */
export type NewsMessages = {
  [Route in keyof typeof windowNews as (typeof windowNews)[Route]]: Route extends unknown
    ? [news: NewsOf<Route>]
    : never;
};
