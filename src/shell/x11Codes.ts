/** Numbers of the X protocol. */

export const EVENT = {
  keyPress: 2,
  keyRelease: 3,
  buttonPress: 4,
  focusIn: 9,
  focusOut: 10,
  create: 16,
  destroy: 17,
  mapRequest: 20,
  reparent: 21,
  configure: 22,
  property: 28,
  selectionClear: 29,
  selectionRequest: 30,
  selectionNotify: 31,
  message: 33,
  mappingChanged: 34,
} as const;

/** Names that have the same number on every display. */
export const ATOM = {
  PRIMARY: 1,
  ATOM: 4,
  CARDINAL: 6,
  STRING: 31,
  WINDOW: 33,
  WM_HINTS: 35,
  WM_NAME: 39,
  WM_SIZE_HINTS: 41,
  WM_CLASS: 67,
  WM_TRANSIENT_FOR: 68,
} as const;

/** Replaces the old value of a property. */
export const REPLACE = 0;

/** Whether the display goes on after a grabbed key or button, or waits for one of the replays. */
export const FREEZE = 0;
export const GO_ON = 1;
export const REPLAY_POINTER = 2;
export const REPLAY_KEYBOARD = 5;
export const ANY_KEY = 0;
export const ANY_BUTTON = 0;
export const ANY_MODIFIER = 0x8000;

export const NOTHING = 0;
export const LARGEST_SIDE = 32767;

/** The window has no background, so that there is no empty area before its page has painted. */
export const WITHOUT_GROUND = { backgroundPixmap: NOTHING };

/** The format of a picture that `GetImage` returns, and the mask for all of its bits. */
export const Z_PIXMAP = 2;
export const ALL_PLANES = 0xffffffff;
