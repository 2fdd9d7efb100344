import { expect, test } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { UserProfileFromType, UserType } from "../../../common/codes/user.ts";
import { visibleFields } from "./visibleFields.ts";

const [ME, OTHER] = ["1", "2"] as [UserId, UserId];
const { addNewExternal, contact, external, normal } = UserProfileFromType;

const filled = {
  emailAddr: "a@b.example",
  englishName: "Ann",
  phone: "8201",
  mobile: "15400001001",
  hasMobile: true,
  hasVerifiedRealName: true,
};
const open = { isShowMobile_ex: true, isShowEmail_ex: true, isShowEnglishName_ex: true, isShowPosition_ex: true };
const shut = { isShowMobile_ex: false, isShowEmail_ex: false, isShowEnglishName_ex: false, isShowPosition_ex: false };
const hidden = {
  isHidePosition: true,
  isHideEmail: true,
  isHideEnglishName: true,
  isHideMobile: true,
  isHidePhone: true,
};
const outside = { ...filled, userId: OTHER, isExternal: true, externalFieldSetting: open };

const all = ["position", "email", "englishName", "phone", "mobile"];
const allOutside = ["position", "email", "englishName", "mobile"];

test.each<[string, Partial<UserRecord>, number, string[]]>([
  ["oneself", { ...filled, userId: ME }, normal, all],
  ["oneself without a number", { ...filled, userId: ME, mobile: "" }, normal, all.slice(0, 4)],
  [
    "oneself among people of other companies",
    { ...filled, userId: ME, externalFieldSetting: open },
    external,
    allOutside,
  ],
  ["oneself there, before the settings are known", { ...filled, userId: ME }, external, []],
  ["a colleague", { ...filled, userId: OTHER }, normal, all],
  ["a colleague met among people of other companies", { ...filled, userId: OTHER }, external, all],
  ["a colleague who hides everything", { ...filled, ...hidden, userId: OTHER }, normal, []],
  ["a colleague who has filled in nothing", { userId: OTHER }, normal, ["position"]],
  ["a contact outside", { ...outside, isAccepted: true }, normal, allOutside],
  ["a contact outside who shows nothing", { ...outside, isAccepted: true, externalFieldSetting: shut }, normal, []],
  [
    "a contact outside, settings missing",
    { ...outside, isAccepted: true, externalFieldSetting: undefined },
    normal,
    [],
  ],
  ["somebody outside who has not accepted", outside, normal, []],
  ["somebody found by number", { ...outside, isExternal: false }, addNewExternal, []],
])("the fields on the card of %s", (_, person, isFrom, expected) => {
  const { position, email, englishName, phone, mobile } = visibleFields(person, ME, isFrom);
  const shown = { position, email, englishName, phone, mobile: mobile === "shown" };

  expect(all.filter((field) => Reflect.get(shown, field))).toEqual(expected);
});

test.each<[string, Partial<UserRecord>, string]>([
  ["a colleague's", {}, "heldBack"],
  ["a hidden one", { isHideMobile: true }, "hidden"],
  ["none", { hasMobile: false }, "hidden"],
  ["one's own", { userId: ME, mobile: "15400001001" }, "shown"],
])("where phone numbers are revealed on request, %s is %s", (_, fields, expected) => {
  const person = { ...filled, userId: OTHER, mobile: "", isMobileFilterModeOn: true, ...fields };

  expect(visibleFields(person, ME).mobile).toBe(expected);
});

test.each<[string, Partial<UserRecord>, number, boolean, boolean]>([
  ["told by the cloud service", { hasVerifiedRealName_saas: true }, normal, true, true],
  ["denied by it", { hasVerifiedRealName: true, hasVerifiedRealName_saas: false }, normal, false, false],
  ["told by the organisation alone", { hasVerifiedRealName: true }, normal, false, true],
  ["of a user of the consumer messenger", { userType: UserType.kOuterUser }, normal, false, true],
  ["one's own in the directory", { userId: ME, hasVerifiedRealName_saas: true }, contact, false, true],
])("a verified name %s", (_, fields, isFrom, isShown, isVerified) => {
  const { realName, isRealNameVerified } = visibleFields({ userId: OTHER, ...fields }, ME, isFrom);

  expect([realName, isRealNameVerified]).toEqual([isShown, isVerified]);
});
