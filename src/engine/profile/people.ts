import type { PeopleCommands } from "../../bridge/commands/profilePeople.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { CorpRecord, SaasUserRecord, UserRecord } from "../../bridge/people.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { steadyClock } from "../timekeeping.ts";
import { chainOf, placesOf } from "./departments.ts";
import { seesDirectory } from "./directory.ts";
import { Hidden } from "./hidden.ts";
import { pictureFile } from "./pictures.ts";
import { policy } from "./policies.ts";
import { recordsOf } from "./records.ts";

type ReadingCommand =
  | "profile/getUser"
  | "profile/getUserList"
  | "profile/fetchSaasUser"
  | "profile/getUserAvatar"
  | "profile/getAvatarsByUserId"
  | "profile/queryUserMobile"
  | "profile/getCorpInfoByUserId"
  | "profile/replaceCorpCardUrl";

export const people: Handlers<Pick<PeopleCommands, ReadingCommand>> = {
  "profile/getUser": ({ userId, needAvatar, isQueryUserInfo }, context) => {
    const { organisation, me } = context;
    const [record] = recordsOf(organisation, me, [userId]);
    if (!record) throw new Refusal(FAILED, i18n.t("用户不存在"));
    if (isQueryUserInfo && userId !== me && !seesDirectory(context)) tellDepartments(context, record);
    return needAvatar ? withPicture(context, record) : record;
  },

  "profile/getUserList": ({ userIds, isSaasUsers, payload }, context) => {
    const { organisation, me } = context;
    const users = recordsOf(organisation, me, isSaasUsers ? ownIds(context, userIds) : userIds);
    return { users: payload ? users.map((user) => withPicture(context, user)) : users };
  },

  "profile/fetchSaasUser": ({ userIds }, context) => {
    const { organisation, me } = context;
    return {
      userInfos: recordsOf(organisation, me, ownIds(context, userIds)).map((user) => shownOutside(context, user)),
    };
  },

  "profile/getUserAvatar": ({ avatarUrl }, context) => {
    const avatarLocalPath = pictureFile(context, avatarUrl);
    if (!avatarLocalPath) throw new Refusal(FAILED);
    return { avatarLocalPath };
  },

  "profile/getAvatarsByUserId": ({ userIds }, context) => {
    const userAvatars = recordsOf(context.organisation, context.me, userIds)
      .map(({ userId, avatarUrl }) => ({ userId, avatarUrl, avatarLocalPath: pictureFile(context, avatarUrl) }))
      .filter(({ avatarLocalPath }) => avatarLocalPath);
    return { userAvatars };
  },

  "profile/queryUserMobile": ({ userIds }, context) => revealMobiles(context, userIds),

  "profile/getCorpInfoByUserId": ({ userId }, { organisation }) => {
    const company = organisation.row<CorpRecord>`
      SELECT companies.id AS corpanyId, short_name AS corpShortName, companies.name, info_url AS corpanyInfoUrl,
        auth_type AS corpAuthType
      FROM people JOIN companies ON companies.id = company WHERE people.id = ${userId}`;
    if (!company) throw new Refusal(FAILED, i18n.t("用户不存在"));
    return company;
  },

  "profile/replaceCorpCardUrl": ({ url }) => ({ url }),
};

function withPicture(context: Context, record: UserRecord): UserRecord {
  const localAvatar = pictureFile(context, record.avatarUrl);
  return localAvatar ? { ...record, localAvatar } : record;
}

/** Tells pages the departments of one colleague for their card, which shows them also while the directory is hidden. */
function tellDepartments({ organisation, push }: Context, { userId, isExternal }: UserRecord): void {
  const allDepartmentInfo = placesOf(organisation, [userId]).get(userId)?.map(chainOf);
  if (isExternal || !allDepartmentInfo) return;
  push({
    eventName: "profile/queryedLocalUserInfo",
    eventData: { departmentInfos: [{ userId, allDepartmentInfo }] },
  });
}

/** Ids may be our own or those of the cloud service: returns our own. */
function ownIds({ organisation }: Context, ids: readonly string[]): UserId[] {
  const people = organisation.rows<{ id: UserId }>`
    SELECT coalesce(own.id, cloud.id) AS id FROM json_each(${JSON.stringify(ids)}) AS asked
    LEFT JOIN people AS own ON own.id = asked.value
    LEFT JOIN people AS cloud ON cloud.cloud_id = asked.value AND cloud.cloud_id <> '0'
    WHERE coalesce(own.id, cloud.id) IS NOT NULL ORDER BY asked.key`;
  return people.map(({ id }) => id);
}

function shownOutside({ organisation }: Context, record: UserRecord): SaasUserRecord {
  const { hides } = organisation.row<{ hides: number }>`
    SELECT hides_outside AS hides FROM people WHERE id = ${record.userId}`!;
  return {
    ...record,
    isExternalHideMobile: (hides & Hidden.mobile) !== 0,
    isExternalHideEmail: (hides & Hidden.email) !== 0,
    isExternalHideEnglishName: (hides & Hidden.englishName) !== 0,
    isExternalHidePosition: (hides & Hidden.position) !== 0,
  };
}

const DAY_MS = 24 * 60 * 60_000;

/**
 * Returns mobile numbers. Each person can look up a limited number a day, so that nobody copies the whole directory.
 */
function revealMobiles({ organisation, me }: Context, userIds: readonly UserId[]) {
  const day = Math.floor(steadyClock.now() / DAY_MS);
  const allowed = policy(organisation, "mobilesADay");
  const shownOutside = recordsOf(organisation, me, userIds).flatMap((user) =>
    user.isExternal && user.mobile ? user.userId : [],
  );
  return organisation.commit((change) => {
    change.run`DELETE FROM revealed_mobiles WHERE day < ${day}`;
    const asked = change.rows<{ userId: UserId; mobile: string }>`
      SELECT people.id AS userId, mobile FROM json_each(${JSON.stringify(userIds)}) AS asked
      CROSS JOIN people ON people.id = asked.value
      WHERE mobile <> '' AND (people.id = ${me}
        OR company = (SELECT company FROM people WHERE id = ${me}) AND NOT hides & ${Hidden.mobile}
        OR people.id IN (SELECT value FROM json_each(${JSON.stringify(shownOutside)})))
      ORDER BY asked.key`;
    const mobileMap = asked.filter(({ userId }) => {
      change.run`
        INSERT OR IGNORE INTO revealed_mobiles (owner, person, day) SELECT ${me}, ${userId}, ${day}
        WHERE (SELECT count(*) FROM revealed_mobiles WHERE owner = ${me} AND day = ${day}) < ${allowed}`;
      return change.row`SELECT 1 FROM revealed_mobiles WHERE owner = ${me} AND day = ${day} AND person = ${userId}`;
    });
    const overLimit = mobileMap.length < asked.length;
    return { mobileMap, overLimit, overLimitMessage: overLimit ? i18n.t("今日查看手机号的次数已达上限") : "" };
  });
}
