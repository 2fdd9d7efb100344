import type { AuthType } from "../common/codes/authorisation.ts";
import type { Code } from "../common/codes/permission.ts";
import type { Bounds } from "./geometry.ts";
import type { UserId, WindowId } from "./ids.ts";
import type { ArgsOf } from "./native.ts";

interface Placed {
  /** The window that gets the result, with the request beside it. */
  preWinId: WindowId;
  request?: string;
  bounds: Bounds;
}

/** Where a dialog is shown. 1: in an open window, 2: in a window of its own, else where there is room. */
interface Placing {
  display?: number;
  /** The window above which a new one is centred. */
  parentId?: WindowId;
}

export interface AuthorisationOptions extends Placing {
  type?: AuthType;
  /** An earlier authorisation has expired. */
  authExpired?: boolean;
  /** The authorisation was started by an invitation. */
  isFromPassiveAuth?: boolean;
}

export interface AuthorisationParams extends AuthorisationOptions, Placed {}

/** An application to write to somebody who wants to be asked first. */
export interface ChatApplication {
  userId: UserId;
}

export type ApplicationEnd = { confirm: true } | { cancel: true } | { close: true };

/** Somebody tries to reach this person by a service that this person has not authorised. */
export interface AuthorisationInvitation {
  bounds: Bounds;
  userId: UserId;
  title?: string;
  /** Path of the other person's picture. */
  avator?: string;
  type: AuthType;
}

/** An application to somebody of another company to become a contact. */
export interface ContactRequest
  extends Placing,
    Omit<ArgsOf<"profile/operateExternalUserOrApply">, "addSource" | "operateType"> {
  /** Where the person was found. */
  from?: number;
}

export interface ContactRequestParams extends ContactRequest, Placed {}

export interface AddResult {
  code: Code;
  /** A text for the person. */
  message?: string;
  /** Result of a check: the two are not contacts yet. */
  isStranger?: boolean;
  /** Another way of applying may work. */
  retryAdd?: boolean;
}
