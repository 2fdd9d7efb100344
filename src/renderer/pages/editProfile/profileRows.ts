/*
 * Turns a user record into the rows of the profile form, and the person's edits back into the
 * arguments of the saving command. Edits are kept apart from the record, under the keys of the
 * rows, so `rowsOf` can be called again with a newer record without losing them. `changesIn` takes
 * the rows and the same edits; nothing here holds state.
 */
import type { PeopleCommands } from "../../../bridge/commands/profilePeople.ts";
import type { CustomField, UserRecord } from "../../../bridge/people.ts";
import { ProfileField } from "../../../common/codes/user.ts";
import { t } from "../../lib/translator.ts";

/**
 * Built-in fields are listed by their `ProfileField` numbers, custom ones by their names, so
 * custom fields with the same name are fixed together.
 */
export interface FieldRules {
  noEditDefaultFields: number[];
  noEditCustomFields: string[];
}

export interface Row {
  /** The key of the row in `Edits`, because two custom fields may have the same label. */
  key: string;
  label: string;
  kind: "text" | "gender" | "mobile" | "link" | "unknown";
  value: string;
  /** The address of a link. */
  url?: string;
  isFixed: boolean;
  custom?: CustomField;
}

/** Changed values, by the keys of their rows. */
export type Edits = Record<string, { value: string; url?: string }>;

type Profile = Partial<UserRecord>;

const TEXT = 0;
const LINK = 1;

/** The rows of the profile. Edited values are kept when the record arrives late. */
export function rowsOf(user: Profile, rules: FieldRules, edits: Edits, hasUnits = false): Row[] {
  const isFixed = (field: keyof typeof ProfileField) => rules.noEditDefaultFields.includes(ProfileField[field]);
  // A hidden field is left out only if it is also fixed; otherwise the person can still change it.
  // The position does not follow this rule and goes whenever it is hidden.
  const isGone = (field: keyof typeof ProfileField, isHidden?: boolean) => isHidden && isFixed(field);
  // `fixed` is true by default, which is why email, unit and position cannot be edited. An edit
  // emptied to "" still wins over the record, because `??` passes over only null and undefined.
  const row = (key: string, label: string, value = "", fixed = true, kind: Row["kind"] = "text"): Row => ({
    key,
    label,
    kind,
    value: edits[key]?.value ?? value,
    isFixed: fixed,
  });
  return [
    row("name", t("姓名"), user.name, isFixed("name")),
    !isGone("englishName", user.isHideEnglishName) &&
      row("englishName", t("别名"), user.englishName, isFixed("englishName")),
    row("gender", t("性别"), String(user.gender || ""), isFixed("gender"), "gender"),
    !isGone("mobile", user.isHideMobile) && row("mobile", t("手机"), user.mobile, isFixed("mobile"), "mobile"),
    !isGone("phone", user.isHidePhone) && row("phone", t("座机"), user.phone, isFixed("phone")),
    !isGone("email", user.isHideEmail) && row("email", t("邮箱"), user.emailAddr),
    hasUnits && row("unit", t("单位"), user.unitName),
    !user.isHidePosition && row("position", t("职务"), user.position || jobOf(user)),
    ...(user.customFields ?? []).map((field) => customRow(field, rules, edits)),
  ].filter((found) => found !== false);
}

/**
 * The job in the last department of the first entry, used when the record has no position of its
 * own.
 */
function jobOf({ allDepartmentInfo }: Profile): string | undefined {
  return allDepartmentInfo?.[0]?.departmentIdInfoArray.at(-1)?.job;
}

function customRow(custom: CustomField, { noEditCustomFields }: FieldRules, edits: Edits): Row {
  const { fieldId, name, fieldType, value, urlInfo } = custom;
  const key = `custom ${fieldId}`;
  // A link's `value` is its shown name, and the address is kept in `url`.
  const isLink = fieldType === LINK;
  return {
    key,
    label: name,
    kind: isLink ? "link" : fieldType === TEXT ? "text" : "unknown",
    value: edits[key]?.value ?? (isLink ? urlInfo.name : value),
    url: edits[key]?.url ?? urlInfo.url,
    isFixed: noEditCustomFields.includes(name),
    custom,
  };
}

/**
 * Gives "" for a valid alias, the empty one included. The ends are checked first, so "林-" is told
 * about its ending and not about its letters.
 */
export function aliasProblem(alias: string): string {
  if (/^[ ._-]|[ ._-]$/.test(alias)) return t(".-_ 和空格不能放在开头或结尾");
  return /[^a-z\d ._-]/i.test(alias) ? t("别名只能由字母、数字、空格及 .-_ 组成") : "";
}

type Changes = PeopleCommands["profile/ModifyUserInfo"]["args"];

/** Only edited fields, because others may have been changed elsewhere. */
export function changesIn(rows: readonly Row[], edits: Edits): Changes {
  // `undefined` means not edited, while "" means that the person emptied the field.
  const textOf = (key: string) => edits[key]?.value;
  // An emptied gender is treated like an unedited one.
  const gender = textOf("gender");
  // The name is the exception: it is sent even when unedited, taken from its row and trimmed.
  return {
    name: rows.find(({ key }) => key === "name")?.value.trim() ?? "",
    englishName: textOf("englishName"),
    phone: textOf("phone"),
    gender: gender ? Number(gender) : undefined,
    customerFields: rows.flatMap(({ key, kind, value, url, custom }) => {
      if (!custom || !edits[key]) return [];
      const { fieldId, name: fieldName, fieldType, isExternalField } = custom;
      const field = { fieldId, fieldName, fieldType, isExternalField };
      // For a link the edited text travels as `urlName`, and `fieldValue` stays empty.
      return kind === "link" ? { ...field, fieldValue: "", urlName: value, url } : { ...field, fieldValue: value };
    }),
  };
}
