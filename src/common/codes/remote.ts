import type { ValueOf } from "../valueOf.ts";

/** What the dialog for remote help is open for. */
export const REMOTE_CALLING_TYPE = {
  /** This person has accepted a request. */
  ASK_ACCEPT: 1,
  /** This person asks to control the other computer. */
  ASK_CONTROL: 2,
  /** This person offers control of their own computer. */
  INVITE_CONTROL: 3,
} as const;
export type REMOTE_CALLING_TYPE = ValueOf<typeof REMOTE_CALLING_TYPE>;

export const OPERATION_TYPE = { mouse: 0, key: 1 } as const;

export const MOUSE_TYPE = {
  Move: 0,
  Wheel: 1,
  LeftButtonDown: 2,
  LeftButtonUp: 3,
  MiddleButtonDown: 4,
  MiddleButtonUp: 5,
  RightButtonDown: 6,
  RightButtonUp: 7,
} as const;
export type MOUSE_TYPE = ValueOf<typeof MOUSE_TYPE>;

export const KEY_TYPE = { DOWN: 0, UP: 1 } as const;
export type KEY_TYPE = ValueOf<typeof KEY_TYPE>;

export const HOT_KEY_CODE = { SHIFT: 16, CTRL: 17, ALT: 18, META: 91 } as const;
