import type { PageListener } from "../../bridge/channel.ts";
import type { Bounds } from "../../bridge/geometry.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MsgKvsUpdate, PageMessage } from "../../bridge/pageMessage.ts";
import type { CardHints, ProfileCard } from "../../bridge/profileCard.ts";
import type { Found } from "../../bridge/relayedMessages.ts";
import type { MemberPickerOptions } from "../../bridge/selectors.ts";
import type { WorkbenchTag } from "../../bridge/workbench.ts";
import type { PickedDocument } from "../../common/driveCard.ts";
import type { WorkbenchType } from "../../common/workbench.ts";

/**
 * Events between components of one window, with their data. `unknown` stands for records that only the feature itself
 * uses.
 */
export interface BusEvents {
  // Frame and title bar
  routerWillchange: [];
  /** The close button was pressed in a window that decides itself what closing does. */
  onWinClose: [];
  onShowMiniClick: [];
  onWindowResize: [bounds: Bounds];
  closeAllDialog: [];
  logincode: [login: { code?: string; cookies?: unknown[] }];

  // Conversation list and chat page
  jumpToConv: [conversation: { conversationId: ConversationId }];
  openFound: [found: Found];
  /** The same from another tab. */
  showFound: [found: Found];
  /** Scrolls to the conversation's row. */
  scrollToConv: [id: ConversationId];
  scrollToUnReadConv: [];
  focusSearch: [];
  focusNewMessageOrHideWindow: [];
  backToConversationList: [];
  currConversationClick: [focus?: FocusOptions];
  /** Moves the open conversation to its newest message. */
  showNewest: [];
  onLineStatusChange: [];
  /** The upgrade view or the chat picker was closed, in which a drag may have ended. */
  emptyDragFlag: [closed: boolean];
  updateConvAbstract: [conversation: { conversationId: ConversationId }];
  updateConvCorpShortName: [conversation: { conversationId: ConversationId; corpName: string }];
  updateExternalConvMember: [users: Record<UserId, unknown>];
  updateUserAvatar: [change: { type: "onlyapp" }];

  // Editor
  clearDraft: [];
  updatechatItemDraft: [
    draft: { conversationId: ConversationId; draftContent: string; draftContents: unknown; draftText: string },
  ];
  setAtUsers: [users: { userId: UserId; name: string }[]];
  didSelectedCaboraList: [file: { fileId: string; name: string; size: number }];
  didSelectedFavoriteMsg: [favourite: Partial<PageMessage>];
  didSelectedNotaroList: [document: PickedDocument];

  // Messages
  messageNeedUpdate: [uniqid: string];
  didRecievedMsg: [];
  /** Messages that the page has made itself. They are handled like pushed ones. */
  "message:message/receiveEnd": [messages: unknown[]];
  "custom:onMessageItemIntersectioned": [message: unknown];
  "Event:needShowDownMsg": [shown: boolean];
  sendMessageCheckFileResult: [messageId: MessageId];
  /** Files inside a forwarded record have no message of their own, so the whole result is passed. */
  downloadMessageCheckFileResult: [result: MessageId | FileCheck];
  updateForwardMessageFile: [update: MsgKvsUpdate | MsgKvsUpdate[]];
  /** This request for access was answered. */
  "Event:docPermissionApply": [answer: { messageId: MessageId; taskId: string; isReject: boolean; finishInfo: string }];

  // History
  "Event:jumpShowMessageItem": [messageId: MessageId, kind: "search"];
  "Event:onHistoryMessageItemClick": [hit: { messageId: MessageId; domId?: string; direction?: string }];
  "Event:showDialog": [options: { title: string; message: string; buttons: string[] }];

  // People
  /** The main window's frame shows a person's card. */
  showProfileWin: [card: { params: ProfileCard & CardHints; event: MouseEvent }];
  closeProfileWin: [delay: { timeout?: number }];
  profileResize: [];
  hiddenUserDepartments: [users: { userId: UserId; allDepartmentInfo: unknown }[]];
  "Event:ExternalFieldSettingChanged": [];
  "Event:importantContactUserChanged": [userIds: UserId[]];
  onChangeContactVisible: [visible: boolean];
  openExternalSearch: [keyword: string];
  /** Starts a new chat: the person chooses its members. Some may be given. */
  showMemberPicker: [named?: MemberPickerOptions];
  closeApplyDialog: [];

  // Calls
  VideoStatus: [isOn: boolean];

  // Workbench
  openTag: [place: { workbench: WorkbenchType; tag: WorkbenchTag }];
  removeTag: [place: { tag: WorkbenchTag }];
  /** Loads the page in this tab again. */
  appWebViewRefresh: [tag: WorkbenchTag, how?: { isAsked: boolean }];
  closeCurrentComponent: [];
  /** The main window turns to this workbench. Others have only one. */
  showWorkbench: [type: WorkbenchType];
  jsOpenEnterpriseApp: [params: Record<string, unknown>];
  /** Another program has answered a web page by a link of the client. */
  "3rdcallback": [params: Partial<Record<string, string>>];
}

interface FileCheck {
  messageId: MessageId;
  dlpState: number;
  dlpInfo: string;
  virusState: number;
  virusInfo: string;
}

type EventName = keyof BusEvents;
type Handler<Name extends EventName> = (...payload: BusEvents[Name]) => void;

const handlers = new Map<EventName, PageListener[]>();

/** The event bus of this page. Events do not reach other windows, and are not stored. */
export const Event = {
  /** Returns when all handlers have run. */
  $emit<Name extends EventName>(name: Name, ...payload: BusEvents[Name]): void {
    for (const handler of handlers.get(name) ?? []) {
      try {
        handler(...payload);
      } catch (error) {
        reportError(error);
      }
    }
  },

  $on<Name extends EventName>(name: Name, handler: Handler<Name>): void {
    handlers.set(name, [...(handlers.get(name) ?? []), handler]);
  },

  /** Without a handler, all handlers of this event are removed. */
  $off<Name extends EventName>(name: Name, handler?: Handler<Name>): void {
    const known = handlers.get(name) ?? [];
    const left = handler ? known.filter((_, at) => at !== known.indexOf(handler)) : [];
    handlers.set(name, left);
  },
};
