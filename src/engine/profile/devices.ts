import type { CheckCommands, DeviceApplication } from "../../bridge/commands/profileSignIn.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { deviceOf } from "./session.ts";
import { provenSignIn } from "./signIn.ts";

const OPEN = 0;
const APPROVED = 1;
const REFUSED = 2;

type DeviceCommand = "profile/AskForAdminCheckDevice" | "message/getDeviceCheckStat" | "message/adminDeviceCheck";

/** Who cannot pass the check of a new device asks the administrators to let it in. */
export const deviceApplications: Handlers<Pick<CheckCommands, DeviceCommand>> = {
  "profile/AskForAdminCheckDevice": ({ requestReason }, context) => {
    const { userId } = provenSignIn(context);
    const device = deviceOf(context.installation);
    // The list is read page by page by time: no two applications have the same.
    context.organisation.commit(
      (change) => change.run`
      INSERT INTO device_applications (person, device, reason, time) VALUES (${userId}, ${device}, ${requestReason},
        max(unixepoch(), (SELECT coalesce(max(time), 0) + 1 FROM device_applications)))`,
    );
    return {};
  },

  "message/getDeviceCheckStat": ({ startTime, limit }, context) => {
    refuseUnlessAdministrator(context);
    const found = context.organisation.rows<DeviceApplication>`
      SELECT CAST(person AS INTEGER) AS requestVid, CAST(device_applications.id AS TEXT) AS id, time AS ctime, state
      FROM device_applications JOIN people ON people.id = person
      WHERE company = (SELECT company FROM people WHERE id = ${context.me}) AND time < ${startTime || Number.MAX_SAFE_INTEGER}
      ORDER BY time DESC LIMIT ${limit + 1}`;
    return { deviceList: found.slice(0, limit), isEnd: found.length <= limit };
  },

  "message/adminDeviceCheck": ({ id, isPass }, context) => {
    refuseUnlessAdministrator(context);
    context.organisation.commit((change) => {
      const decided = change.row<{ person: string; device: string }>`
        UPDATE device_applications SET state = ${isPass ? APPROVED : REFUSED}
        WHERE id = ${id} AND state = ${OPEN}
          AND person IN (SELECT id FROM people WHERE company = (SELECT company FROM people WHERE id = ${context.me}))
        RETURNING person, device`;
      if (!decided) throw new Refusal(FAILED, i18n.t("此申请已处理"));
      if (isPass) {
        change.run`
          INSERT INTO devices (person, device, is_known) VALUES (${decided.person}, ${decided.device}, 1)
          ON CONFLICT DO UPDATE SET is_known = 1, wrong_checks = 0`;
      }
    });
  },
};

export function isAdministrator({ organisation, me }: Context): boolean {
  return Boolean(organisation.row`SELECT 1 FROM people WHERE id = ${me} AND is_administrator`);
}

export function refuseUnlessAdministrator(context: Context): void {
  if (!isAdministrator(context)) throw new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
}
