import type { ProfileShowMode } from "../common/windowConfig.ts";
import type { ConversationId } from "./ids.ts";
import type { UserRecord } from "./people.ts";

/** Where a person's card is asked for. */
export interface CardPlace {
  showMode?: ProfileShowMode;
  /** The click, on the screen. */
  event?: { screenX: number; screenY: number };
}

export interface ProfileCard extends CardPlace {
  userInfo: UserRecord;
  /** Bits of `UserProfileFromType`. */
  isFrom?: number;
  fromConversationId?: ConversationId;
  /** One's own card offers a chat with oneself in place of editing. */
  isSelfForceSend?: boolean;
  /** From when the pointer leaves the card until it closes. */
  closeDelayTime?: number;
  title?: string;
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
