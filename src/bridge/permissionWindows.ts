import type { AuthType } from "../common/codes/authorisation.ts";
import type { Bounds } from "./geometry.ts";
import type { UserId, WindowId } from "./ids.ts";
import type { ArgsOf } from "./native.ts";

interface Placed {
  /** Hears how it ends. */
  preWinId: WindowId;
  bounds: Bounds;
}

export interface AuthorisationParams extends Placed {
  type?: AuthType;
  /** It was authorised once. */
  authExpired?: boolean;
  isFromPassiveAuth?: boolean;
  display?: number;
  /** In whose middle the window stands. */
  parentId?: WindowId;
}

/** Somebody tries to reach this person by a service that they have not authorised. */
export interface AuthorisationInvitation extends Placed {
  userId: UserId;
  title?: string;
  /** Path of that person's picture. */
  avator?: string;
  type: AuthType;
}

/** Asks somebody from another company to be a contact. */
export interface ContactRequest
  extends Placed,
    Omit<ArgsOf<"profile/operateExternalUserOrApply">, "corpanyId" | "addSource" | "operateType"> {
  /** Where they were found. */
  from?: number;
}
