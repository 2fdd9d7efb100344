import type { ProfileShowMode } from "../common/windowConfig.ts";

/** Where a person's card is asked for. */
export interface CardPlace {
  showMode?: ProfileShowMode;
  /** The click, on the screen. */
  event?: { screenX: number; screenY: number };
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
