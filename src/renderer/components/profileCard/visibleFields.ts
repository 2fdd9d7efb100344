import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { UserProfileFromType, UserType } from "../../../common/codes/user.ts";

export interface VisibleFields {
  isOwn: boolean;
  /** The person is shown as people of other companies see them. */
  isOutside: boolean;
  isAccepted: boolean;
  position: boolean;
  email: boolean;
  englishName: boolean;
  phone: boolean;
  /** "heldBack": there is a number, which is handed out when it is asked for. */
  mobile: "hidden" | "heldBack" | "shown";
  realName: boolean;
  isRealNameVerified: boolean;
}

/**
 * What may be seen of somebody: the organisation hides fields of its people from everybody, and people choose what they
 * show outside, which only those see whom they have accepted. `isFrom` tells where the person was met.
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
