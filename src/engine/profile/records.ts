/*
 * Turns rows about people into the records that one viewer may see. A single query fetches the
 * people together with their relation to the viewer, while units and policies are read once for
 * the whole list. The relation then decides what is shown: viewers see their own texts, colleagues
 * are limited by hides, and people of other companies by hidesOutside and by whether both are
 * contacts of each other. Withheld texts become empty, and flags beside them tell which fields are
 * hidden.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { CorpRecord, CustomField, UserRecord } from "../../bridge/people.ts";
import { ContactSource } from "../../common/codes/user.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import { unitsOf } from "./departments.ts";
import { Hidden } from "./hidden.ts";
import { type Policies, policy } from "./policies.ts";

/**
 * One row of the query in recordsOf, whose aliases have to match these names. Yes-or-no columns
 * arrive as 0 or 1.
 */
interface Person {
  userId: UserId;
  account: string;
  type: UserRecord["userType"];
  status: "invited" | "member" | "left";
  joined: number;
  name: string;
  englishName: string;
  pinyin: string;
  gender: UserRecord["gender"];
  avatar: string;
  callingCode: string;
  mobile: string;
  isMobileVerified: number;
  phone: string;
  email: string;
  position: string;
  realName: string;
  isRealNameVerified: number;
  customValues: string;
  hides: number;
  hidesOutside: number;
  cloudId: string;
  openId: string;
  company: string;
  companyShortName: string;
  companyName: string;
  companyUrl: string;
  companyAuthType: CorpRecord["corpAuthType"];

  // Relation between the viewer and this person:

  isColleague: number;
  remark: string;
  description: string;
  /**
   * A contact is stored separately for each direction, so this and the next field can differ.
   */
  isContact: number;
  hasViewerAsContact: number;
  /**
   * Null when this person has not applied to the viewer. An empty reason still counts as an
   * application.
   */
  applyReason: string | null;
  isAccepted: number | null;
  source: number | null;
}

/** Values of the profile fields that the organisation has added, by the id of the field. */
export type CustomValues = Record<string, { value: string; urlName: string; url: string }>;

/** These people as the viewer may see them, in the order asked. Ids that nobody has are left out. */
export function recordsOf(organisation: Reader, viewer: UserId, userIds: readonly UserId[]): UserRecord[] {
  // The key from json_each is the place in the list, so sorting by it keeps the order asked: for
  // [B, A], B has key 0 and comes first. An id asked twice gives two records. The joins for notes,
  // contacts and applications are outer, because a person without any of these must still appear.
  const people = organisation.rows<Person>`
    SELECT people.id AS userId, account, people.type, status, joined,
      people.name, english_name AS englishName, pinyin, gender, avatar,
      calling_code AS callingCode, mobile, is_mobile_verified AS isMobileVerified, phone, email, position,
      real_name AS realName, is_real_name_verified AS isRealNameVerified, custom_values AS customValues,
      hides, hides_outside AS hidesOutside, cloud_id AS cloudId, open_id AS openId, company,
      companies.short_name AS companyShortName, companies.name AS companyName, info_url AS companyUrl,
      auth_type AS companyAuthType, company = (SELECT company FROM people WHERE id = ${viewer}) AS isColleague,
      coalesce(remarks.name, '') AS remark, coalesce(remarks.description, '') AS description,
      outside_contacts.person IS NOT NULL AS isContact, theirs.person IS NOT NULL AS hasViewerAsContact,
      applications.reason AS applyReason, applications.is_accepted AS isAccepted, applications.source
    FROM json_each(${JSON.stringify(userIds)}) AS asked
    CROSS JOIN people ON people.id = asked.value
    JOIN companies ON companies.id = company
    LEFT JOIN remarks ON remarks.owner = ${viewer} AND remarks.person = people.id
    LEFT JOIN outside_contacts ON outside_contacts.owner = ${viewer} AND outside_contacts.person = people.id
    LEFT JOIN outside_contacts AS theirs ON theirs.owner = people.id AND theirs.person = ${viewer}
    LEFT JOIN contact_applications AS applications
      ON applications.applicant = people.id AND applications.person = ${viewer}
    ORDER BY asked.key`;
  const surroundings: Surroundings = {
    viewer,
    units: unitsOf(organisation, userIds),
    customFields: policy(organisation, "customFields"),
    holdsMobilesBack: policy(organisation, "holdsMobilesBack"),
  };
  return people.map((person) => recordOf(person, surroundings));
}

interface Surroundings extends Pick<Policies, "customFields" | "holdsMobilesBack"> {
  viewer: UserId;
  units: ReturnType<typeof unitsOf>;
}

function recordOf(person: Person, { viewer, units, customFields, holdsMobilesBack }: Surroundings): UserRecord {
  const isMe = person.userId === viewer;
  const hidden = person.isColleague ? person.hides : person.hidesOutside;
  // Tests the bits of a field: for a field with the value 4, hidden = 6 gives 6 & 4 = 4 and hides
  // it, while hidden = 3 gives 0.
  const isHidden = (field: keyof typeof Hidden) => (hidden & Hidden[field]) !== 0;
  const show = (text: string, field: keyof typeof Hidden) =>
    isMe || (isKnown(person) && !isHidden(field)) ? text : "";
  // People of other companies have shown their number to this viewer only.
  const isInDirectory = person.isColleague === 1 && !isMe;
  // Held back is not the same as hidden. Under this policy a colleague's number that exists and is
  // not hidden is left empty with isMobileFilterModeOn true; for a hidden or missing number that
  // flag stays false. In both cases hasMobile tells whether there is a number.
  const isMobileHeldBack = holdsMobilesBack && isInDirectory && !isHidden("mobile") && person.mobile !== "";
  // Undefined for a hidden unit as well as for somebody without one; unitName is then empty and
  // unitId is left out.
  const unit = isHidden("unit") && !isMe ? undefined : units.get(person.userId);
  return {
    userId: person.userId,
    account: person.account,
    userType: person.type,
    isUserDeleted: person.status === "left",
    joinTime: person.joined,
    name: person.name,
    englishName: show(person.englishName, "englishName"),
    py: person.pinyin,
    remarkName: person.remark,
    description: person.description,
    gender: person.gender,
    avatarUrl: person.avatar,
    mobile: isMobileHeldBack ? "" : show(person.mobile, "mobile"),
    internationCode: person.callingCode,
    phone: show(person.phone, "phone"),
    emailAddr: show(person.email, "email"),
    position: show(person.position, "position"),
    hasMobile: person.mobile !== "",
    isMobileVerified: person.isMobileVerified === 1,
    isMobileFilterModeOn: isMobileHeldBack,
    isHideMobile: isHidden("mobile"),
    isHidePhone: isHidden("phone"),
    isHideEmail: isHidden("email"),
    isHideEnglishName: isHidden("englishName"),
    isHidePosition: isHidden("position"),
    isHideUnit: isHidden("unit"),
    unitName: unit?.name ?? "",
    unitLink: "",
    ...(unit && { unitId: unit.id }),
    corpanyId: person.company,
    corpName: person.companyShortName,
    customFields: fieldsOf(person, customFields, isMe),
    saasUserId: person.cloudId,
    hasVerifiedRealName: person.isRealNameVerified === 1,
    ...(person.isRealNameVerified && { realName: person.realName }),
    isExternal: !person.isColleague,
    ...(!person.isColleague && outsideFieldsOf(person)),
  };
}

/** People of other companies show how they can be reached while each has the other one as a contact. */
function isKnown({ isColleague, isContact, hasViewerAsContact }: Person): boolean {
  // One direction is not enough: if only the viewer has the contact, 1 and 0 give false, and
  // mobile, phone, email and position stay empty.
  return isColleague === 1 || (isContact === 1 && hasViewerAsContact === 1);
}

/** Fields that have a value. The person themselves also gets the empty ones, to fill them in. */
function fieldsOf(
  { customValues, isColleague }: Person,
  fields: Policies["customFields"],
  isMe: boolean,
): CustomField[] {
  const values: CustomValues = customValues === "{}" ? {} : JSON.parse(customValues);
  // Colleagues need an entry for the field, and outsiders also need the field to be external. With
  // entries for fields 1 and 3, of which only 3 is external, a colleague gets both and an outsider
  // only 3.
  return fields
    .filter(({ fieldId, isExternalField }) => isMe || (values[fieldId] && (isColleague || isExternalField)))
    .map((field) => {
      const { value = "", urlName = "", url = "" } = values[field.fieldId] ?? {};
      return { ...field, value, urlInfo: { name: urlName, url } };
    });
}

/**
 * Here isAccepted follows the viewer's own contacts, not the answer stored with the application.
 * isWaitConfirm needs an application that is not accepted and a person who is not a contact yet: a
 * reason with 0 and 0 gives true, and it turns false as soon as the contact exists.
 */
function outsideFieldsOf(person: Person): Partial<UserRecord> {
  const hasApplied = person.applyReason !== null;
  return {
    corpany: {
      corpanyId: person.company,
      corpShortName: person.companyShortName,
      name: person.companyName,
      corpanyInfoUrl: person.companyUrl,
      corpAuthType: person.companyAuthType,
    },
    externalCompanyName: person.companyShortName,
    externJob: person.hidesOutside & Hidden.position || !isKnown(person) ? "" : person.position,
    MVOpenId: person.openId,
    mv_open_id: person.openId,
    isAccepted: person.isContact === 1,
    isStranger: !person.isContact,
    isWaitConfirm: hasApplied && !person.isAccepted && !person.isContact,
    applyReason: person.applyReason ?? "",
    friendSourceInfo: { sourceTips: hasApplied ? sourceTips(person.source ?? 0) : "" },
  };
}

/**
 * Tells in the current language how an applicant found the viewer. A source without a case of its
 * own gives an empty text.
 */
export function sourceTips(source: number): string {
  switch (source) {
    case ContactSource.search:
      return i18n.t("来自手机号搜索");
    case ContactSource.card:
      return i18n.t("来自名片分享");
    case ContactSource.group:
      return i18n.t("来自群聊");
    case ContactSource.singleChat:
      return i18n.t("来自单聊");
    default:
      return "";
  }
}
