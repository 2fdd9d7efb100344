import type { AuthType } from "../common/codes/authorisation.ts";
import type { Code } from "../common/codes/permission.ts";
import type { Bounds } from "./geometry.ts";
import type { UserId, WindowId } from "./ids.ts";
import type { ArgsOf } from "./native.ts";

interface Placed {
  /** Hears how it ends, with the request beside it. */
  preWinId: WindowId;
  request?: string;
  bounds: Bounds;
}

/** Where a dialog is shown: 1 in a window that is there, 2 in one of its own. With another number its room decides. */
interface Placing {
  display?: number;
  /** In whose middle a window of its own stands. */
  parentId?: WindowId;
}

export interface AuthorisationOptions extends Placing {
  type?: AuthType;
  /** It was authorised once. */
  authExpired?: boolean;
  /** The person was invited to it. */
  isFromPassiveAuth?: boolean;
}

export interface AuthorisationParams extends AuthorisationOptions, Placed {}

/** For the permission to write to somebody who wants to be asked first. */
export interface ChatApplication {
  userId: UserId;
}

export type ApplicationEnd = { confirm: true } | { cancel: true } | { close: true };

/** Somebody tries to reach this person by a service that they have not authorised. */
export interface AuthorisationInvitation {
  bounds: Bounds;
  userId: UserId;
  title?: string;
  /** Path of that person's picture. */
  avator?: string;
  type: AuthType;
}

/** Asks somebody from another company to be a contact. */
export interface ContactRequest
  extends Placing,
    Omit<ArgsOf<"profile/operateExternalUserOrApply">, "addSource" | "operateType"> {
  /** Where they were found. */
  from?: number;
}

export interface ContactRequestParams extends ContactRequest, Placed {}

export interface AddResult {
  code: Code;
  /** For the person. */
  message?: string;
  /** Of a check: no contact yet. */
  isStranger?: boolean;
  /** It may work in another way. */
  retryAdd?: boolean;
}
