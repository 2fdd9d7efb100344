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
/** Parameters that are passed in an address, where all values are texts. */
export type AsTexts<Params> = {
  [Field in keyof Params]: Params[Field] extends string | undefined ? Params[Field] : string;
};

/** The parameters of each window, by the page that it shows. The page's component gets them as `params`. */
export interface WindowParams {
  about: Nothing;
  /** `refrshSaasInvite`: for the switch of invitations to the cloud service, which has just become visible. */
  setting: { refrshSaasInvite?: boolean };
  loginSetting: {
    /** 1: the server is set by hand. */
    type?: number;
    /** The page that waits for the new server. Without it, the person is signed out. */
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
    /** Used for the title if the favourite's conversation has no name. */
    conversationName_temp?: string;
  };
  /** A forwarded record, or several messages that were copied together. */
  sharehistorymsg: Partial<PageMessage>;
  imgPreview: Partial<Size> & {
    msg: PageMessage;
    /** The viewer can go on to the pictures of the whole conversation, instead of those in `files`. */
    isCoversation: boolean;
    files: PageMessage[];
  };
  readInfo: PageMessage;
  emotionPicker: { fromWinId: WindowId };
  trayMessage: Bounds & {
    /** The number of conversations with unread messages. */
    trayNum: number;
    trayWinX: number;
    trayWinY: number;
    trayWinWidth: number;
    trayWinHeight: number;
  };
  tipsWin: {
    tips: string;
    /** The place on the screen to which the tip belongs. */
    bounds?: Bounds;
    title?: string;
    winId: WindowId;
  };

  /**
   * Only the id, because the record of a group with thousands of members takes long to send. The window reads it
   * itself.
   */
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
  /** The page does not share its window with pages opened from elsewhere. */
  isAlone?: boolean;
}

/** Name of the page that a window shows. */
export type WindowRoute = keyof WindowParams;

/** New members of a group whom its owner or an administrator has to accept. */
interface AwaitedInvitation {
  conversationId: ConversationId;
  groupName: string;
  fromId: UserId;
  inviterInfo: UserRecord & { displayName: string };
  users: (UserRecord & { hasInConv: boolean })[];
  newMemberIds: UserId[];
  /** Somebody invited cannot join this group: all will meet in another one. */
  needsOutsideGroup: boolean;
  isConfirmed: boolean;
  serverId: string;
  reason: string;
  ticket: string;
}

/** The message that tells an open window that it was asked for again. Windows without one only come to the front. */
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

/** Sent to these windows instead of new parameters. */
export interface OtherNews {
  /** The text to search for. */
  history?: string;
  notice: { conv: ConversationRecord; type: "edit" | "view"; updateOptions: WindowOption };
  /** Empty, because the person concerned is in the store. */
  inviteReason: "";
  caboraSelect: "";
  /** A further tab. */
  browser: BrowserWinData;
}

export type NewsOf<Route extends WindowRoute> = Route extends keyof OtherNews
  ? NonNullable<OtherNews[Route]>
  : WindowParams[Route];

/** The same by the name of the message. Where several windows share a name, each gets its own parameters. */
export type NewsMessages = {
  [Route in keyof typeof windowNews as (typeof windowNews)[Route]]: Route extends unknown
    ? [news: NewsOf<Route>]
    : never;
};
