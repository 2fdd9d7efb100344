import type { ProfileShowMode } from "../common/windowConfig.ts";
import type { ConversationId } from "./ids.ts";
import type { UserRecord } from "./people.ts";

/** Where to show a person's card. */
export interface CardPlace {
  showMode?: ProfileShowMode;
  /** The position of the click on the screen. */
  event?: { screenX: number; screenY: number };
}

/** Where the person who asks has met this person. */
export interface CardOrigin {
  /** Bits of `UserProfileFromType`. */
  isFrom?: number;
  fromConversationId?: ConversationId;
}

/** Actions of a card that run in the window behind it: a chat, a call, or an application to become a contact. */
export type PersonAction = "write" | "call" | "add";

export interface ProfileCard extends CardPlace, CardOrigin {
  userInfo: UserRecord;
  /** The person's own card offers a chat with oneself instead of editing. */
  isSelfForceSend?: boolean;
  /** Time between the pointer leaving the card and its closing. */
  closeDelayTime?: number;
  title?: string;
}

/** Parts of the main window that a card must not cover. */
export interface CardHints {
  memberListWidth?: number;
  isTopBar?: boolean;
  messageTopBarWidth?: number;
  ChatListSearchLeft?: number;
  ChatListSearchwidth?: number;
  /** The top of the picture in the list. */
  iconTop?: number;
  fromGroupManageInfoView?: boolean;
}

/** Size and place of a card, once its page has been drawn. */
export interface CardSize extends CardPlace {
  width: number;
  height: number;
  /** The card gets the focus. */
  isActive?: boolean;
}

export interface CardHiding {
  delayTime?: number;
  /** Closes the card even if the person is using it. */
  forceClose?: boolean;
}
