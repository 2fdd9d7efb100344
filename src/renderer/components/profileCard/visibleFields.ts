import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { UserProfileFromType, UserType } from "../../../common/codes/user.ts";

export interface VisibleFields {
  isOwn: boolean;
  /** Shown as to people of other companies. */
  isOutside: boolean;
  isAccepted: boolean;
  position: boolean;
  email: boolean;
  englishName: boolean;
  phone: boolean;
  /** "heldBack": the number is hidden until the viewer asks for it. */
  mobile: "hidden" | "heldBack" | "shown";
  realName: boolean;
  isRealNameVerified: boolean;
}

/**
 * Which fields of a person the viewer may see. The organisation can hide fields of its people. People choose what they
 * show to other companies, where only accepted contacts see it. `isFrom` tells where the person was met.
 */
export function visibleFields(person: Partial<UserRecord>, viewerId: UserId | undefined, isFrom = 0): VisibleFields {
  const { addNewExternal, contact, external } = UserProfileFromType;
  const isOwn = person.userId !== undefined && person.userId === viewerId;
  const isOutside =
    (isOwn && (isFrom & external) !== 0) || (isFrom & addNewExternal) !== 0 || person.isExternal === true;
  const isAccepted = isOwn || person.isAccepted === true;
  const shown = isAccepted ? person.externalFieldSetting : undefined;
  const isInside = (text: string | undefined, isHidden: boolean | undefined) => Boolean(text) && !isHidden;
  return {
    isOwn,
    isOutside,
    isAccepted,
    position: isOutside ? shown?.isShowPosition_ex === true : !person.isHidePosition,
    email: isOutside ? shown?.isShowEmail_ex === true : isInside(person.emailAddr, person.isHideEmail),
    englishName: isOutside
      ? shown?.isShowEnglishName_ex === true
      : isInside(person.englishName, person.isHideEnglishName),
    phone: !isOutside && isInside(person.phone, person.isHidePhone),
    mobile: (isOutside ? shown?.isShowMobile_ex : person.hasMobile && !person.isHideMobile)
      ? mobileOf(person, isOwn || isOutside)
      : "hidden",
    realName: !(isOwn && isFrom & contact) && person.hasVerifiedRealName_saas === true,
    isRealNameVerified:
      person.userType === UserType.kOuterUser ||
      (person.hasVerifiedRealName_saas ?? person.hasVerifiedRealName) === true,
  };
}

function mobileOf({ mobile, isMobileFilterModeOn }: Partial<UserRecord>, isOpen: boolean): VisibleFields["mobile"] {
  if (isMobileFilterModeOn && !isOpen) return "heldBack";
  return mobile ? "shown" : "hidden";
}
