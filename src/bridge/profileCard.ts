import type { ProfileShowMode } from "../common/windowConfig.ts";
import type { ConversationId } from "./ids.ts";
import type { UserRecord } from "./people.ts";

/** Where a person's card is asked for. */
export interface CardPlace {
  showMode?: ProfileShowMode;
  /** The click, on the screen. */
  event?: { screenX: number; screenY: number };
}

/** Where the person was met. */
export interface CardOrigin {
  /** Bits of `UserProfileFromType`. */
  isFrom?: number;
  fromConversationId?: ConversationId;
}

/** What a card hands over to the window behind it: a chat or call with the person, or an application to be their contact. */
export type PersonAction = "write" | "call" | "add";

export interface ProfileCard extends CardPlace, CardOrigin {
  userInfo: UserRecord;
  /** One's own card offers a chat with oneself in place of editing. */
  isSelfForceSend?: boolean;
  /** From when the pointer leaves the card until it closes. */
  closeDelayTime?: number;
  title?: string;
}

/** What a card in the main window shall not cover. */
export interface CardHints {
  memberListWidth?: number;
  isTopBar?: boolean;
  messageTopBarWidth?: number;
  ChatListSearchLeft?: number;
  ChatListSearchwidth?: number;
  /** Of the face in the list. */
  iconTop?: number;
  fromGroupManageInfoView?: boolean;
}

/** What the card's page asks for once it has measured itself. */
export interface CardSize extends CardPlace {
  width: number;
  height: number;
  /** Whether the card takes the focus. */
  isActive?: boolean;
}

export interface CardHiding {
  delayTime?: number;
  /** Also when the person is using it. */
  forceClose?: boolean;
}
