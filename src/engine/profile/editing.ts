import { readFile, stat } from "node:fs/promises";
import type { PeopleCommands } from "../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../bridge/ids.ts";
import { ProfileField } from "../../common/codes/user.ts";
import { LONGEST_NOTE, LONGEST_PROFILE_TEXT, LONGEST_REMARK } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { plainName } from "../names.ts";
import { addPicture, removePicture } from "./pictures.ts";
import { policy } from "./policies.ts";
import type { CustomValues } from "./records.ts";
import { spell } from "./spelling.ts";

const LARGEST_PICTURE = 10 * 1024 * 1024;
const PNG_BEGINS = Buffer.from("89504e470d0a1a0a", "hex");

type OwnProfile = PeopleCommands["profile/ModifyUserInfo"]["args"];

type EditingCommand =
  | "profile/ModifyUserInfo"
  | "profile/ModifyUserAvator"
  | "profile/changeColleagueRemark"
  | "profile/changeExternalDescription";

export const editing: Handlers<Pick<PeopleCommands, EditingCommand>> = {
  "profile/ModifyUserInfo": async (wanted, { organisation, me }) => {
    const name = plainName(wanted.name);
    if (!name) throw new Refusal(FAILED, i18n.t("姓名不能为空"));
    const { pinyin, initials } = await spell(name);
    const fixed = policy(organisation, "noEditDefaultFields");
    const may = (field: keyof typeof ProfileField) => !fixed.includes(ProfileField[field]);

    organisation.commit((change) => {
      const before = change.row<StoredProfile>`
        SELECT name, pinyin, initials, english_name AS englishName, gender, phone, custom_values AS customValues
        FROM people WHERE id = ${me}`!;
      const after: StoredProfile = {
        ...before,
        ...(may("name") && { name, pinyin, initials }),
        ...(may("englishName") && { englishName: plainName(wanted.englishName ?? before.englishName) }),
        ...(may("gender") && { gender: Number(wanted.gender ?? before.gender) }),
        ...(may("phone") && { phone: wanted.phone?.trim() ?? before.phone }),
        customValues: JSON.stringify(fillIn(JSON.parse(before.customValues), wanted, organisation)),
      };
      if (JSON.stringify(after) === JSON.stringify(before)) return;
      for (const key of ["name", "englishName", "phone"] as const) {
        refuseLonger(LONGEST_PROFILE_TEXT, after[key], before[key]);
      }
      change.run`
        UPDATE people SET name = ${after.name}, pinyin = ${after.pinyin}, initials = ${after.initials},
          english_name = ${after.englishName}, gender = ${after.gender}, phone = ${after.phone},
          custom_values = ${after.customValues}
        WHERE id = ${me}`;
      change.announce("peopleChanged", { userIds: [me] });
    });
  },

  "profile/ModifyUserAvator": async ({ avatarUrl: file }, { organisation, me }) => {
    if (policy(organisation, "noEditDefaultFields").includes(ProfileField.avatar)) {
      throw new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
    }
    if ((await stat(file)).size > LARGEST_PICTURE) throw new Refusal(FAILED, i18n.t("图片过大"));
    const bytes = await readFile(file);
    if (!bytes.subarray(0, PNG_BEGINS.length).equals(PNG_BEGINS)) throw new Refusal(FAILED, i18n.t("图片格式不正确"));
    organisation.commit((change) => {
      const { avatar } = change.row<{ avatar: string }>`SELECT avatar FROM people WHERE id = ${me}`!;
      change.run`UPDATE people SET avatar = ${addPicture(change, "png", bytes)} WHERE id = ${me}`;
      removePicture(change, avatar);
      change.announce("peopleChanged", { userIds: [me] });
    });
  },

  "profile/changeColleagueRemark": ({ userId, remark, description }, { organisation, me }) =>
    organisation.commit((change) => {
      const before = remarkOn(change, me, userId);
      refuseLonger(LONGEST_REMARK, remark, before?.name);
      refuseLonger(LONGEST_NOTE, description, before?.description);
      const changed = change.row`
        INSERT INTO remarks (owner, person, name, description) VALUES (${me}, ${userId}, ${remark}, ${description})
        ON CONFLICT DO UPDATE SET name = excluded.name, description = excluded.description
          WHERE name <> excluded.name OR description <> excluded.description
        RETURNING person`;
      if (changed) change.announce("peopleChanged", { userIds: [userId], viewer: me });
    }),

  "profile/changeExternalDescription": ({ userId, description }, { organisation, me }) =>
    organisation.commit((change) => {
      refuseLonger(LONGEST_NOTE, description, remarkOn(change, me, userId)?.description);
      const changed = change.row`
        INSERT INTO remarks (owner, person, description) VALUES (${me}, ${userId}, ${description})
        ON CONFLICT DO UPDATE SET description = excluded.description WHERE description <> excluded.description
        RETURNING person`;
      if (changed) change.announce("peopleChanged", { userIds: [userId], viewer: me });
    }),
};

const remarkOn = (organisation: Reader, owner: UserId, person: UserId) =>
  organisation.row<{ name: string; description: string }>`
    SELECT name, description FROM remarks WHERE owner = ${owner} AND person = ${person}`;

/** Pages send all fields together. One that was longer before the limit and has not changed does not bar the others. */
function refuseLonger(longest: number, text: string, before = ""): void {
  if (text.length > longest && text !== before) {
    throw new Refusal(FAILED, i18n.t("最长不超过{a}个字符", { a: longest }));
  }
}

interface StoredProfile {
  name: string;
  pinyin: string;
  initials: string;
  englishName: string;
  gender: number;
  phone: string;
  customValues: string;
}

/** Only fields that the organisation has and lets its members change. */
function fillIn(values: CustomValues, { customerFields = [] }: OwnProfile, organisation: Reader): CustomValues {
  const fixed = policy(organisation, "noEditCustomFields");
  const open = policy(organisation, "customFields").filter(({ name }) => !fixed.includes(name));
  for (const { fieldId, fieldValue, urlName = "", url = "" } of customerFields) {
    if (!open.some((field) => field.fieldId === fieldId)) continue;
    if (url && !/^https?:\/\//i.test(url)) throw new Refusal(FAILED, i18n.t("以http://或https://开头"));
    refuseLonger(LONGEST_PROFILE_TEXT, fieldValue, values[fieldId]?.value);
    refuseLonger(LONGEST_PROFILE_TEXT, urlName, values[fieldId]?.urlName);
    if (fieldValue || url) values[fieldId] = { value: fieldValue, urlName, url };
    else delete values[fieldId];
  }
  return values;
}
