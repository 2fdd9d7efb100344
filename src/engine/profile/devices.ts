import { hostname, type as systemName } from "node:os";
import type { CheckCommands, DeviceApplication } from "../../bridge/commands/profileSignIn.ts";
import { BRIX_TEAM_TYPE, ContentType } from "../../common/codes/message.ts";
import { ApplicationState } from "../../common/codes/signIn.ts";
import { customizationConfig } from "../../common/customizationConfig.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { roomOf } from "../conversation/rooms.ts";
import { seatAtOwnRooms, tellRoom } from "../conversation/seats.ts";
import type { Push } from "../events.ts";
import { post } from "../message/posting.ts";
import { messagesById } from "../message/records.ts";
import {
  ADMINISTRATION,
  type Application,
  type ApplicationChange,
  administratorsFor,
  endApplications,
  tellState,
} from "./deviceApplications.ts";
import { deviceOf } from "./session.ts";
import { provenSignIn } from "./signIn.ts";

type DeviceCommand = "profile/AskForAdminCheckDevice" | "message/getDeviceCheckStat" | "message/adminDeviceCheck";

/** Commands for people who cannot prove who they are on a new device: they ask an administrator to allow it. */
export const deviceApplications: Handlers<Pick<CheckCommands, DeviceCommand>> = {
  "profile/AskForAdminCheckDevice": ({ requestReason }, context) => {
    const { organisation, installation, session } = context;
    const { userId } = provenSignIn(context);
    organisation.commit((change) => {
      endApplications(change);
      // The time is made unique, because the list is read in pages that begin after a time.
      const { id } = change.row<{ id: string }>`
        INSERT INTO device_applications (person, device, reason, time) VALUES (${userId}, ${deviceOf(installation)},
          ${requestReason}, max(unixepoch(), (SELECT coalesce(max(time), 0) + 1 FROM device_applications)))
        RETURNING CAST(id AS TEXT) AS id`!;
      const { name } = change.row<{ name: string }>`SELECT name FROM people WHERE id = ${userId}`!;
      const content = {
        contentType: ContentType.BRIX_TEAM,
        messageType: BRIX_TEAM_TYPE.nweDeviceCheck,
        content: i18n.t("{name}申请登录新设备", { name }),
        hasDeviceInfo: true,
        title: i18n.t("申请登录新设备"),
        applyName: name,
        deviceName: hostname(),
        osVersion: systemName(),
        reason: requestReason,
        state: ApplicationState.open,
        vid: userId,
        id,
      } as const;
      const wording = {
        content: { text: "{name}申请登录新设备", person: userId },
        title: { text: "申请登录新设备" },
      };
      const administrators = administratorsFor(change, userId);
      if (administrators.length === 0) throw new Refusal(FAILED, i18n.t("单位没有管理员，请联系信息部门"));
      for (const administrator of administrators) {
        seatAtOwnRooms(change, administrator);
        const room = roomOf(ADMINISTRATION, administrator);
        post(change, { room, sender: userId, content, wording, session: session.fingerprint });
        tellRoom(change, room);
      }
    });
    return {};
  },

  "message/getDeviceCheckStat": ({ startTime, limit }, { organisation, me }) => {
    refuseUnlessAdministrator({ organisation, me });
    organisation.commit(endApplications);
    const found = organisation.rows<DeviceApplication>`
      SELECT person AS requestVid, CAST(device_applications.id AS TEXT) AS id, time AS ctime, state
      FROM device_applications JOIN people ON people.id = person
      WHERE company = (SELECT company FROM people WHERE id = ${me}) AND time < ${startTime || Number.MAX_SAFE_INTEGER}
      ORDER BY time DESC LIMIT ${limit + 1}`;
    return { deviceList: found.slice(0, limit), isEnd: found.length <= limit };
  },

  "message/adminDeviceCheck": ({ id, isPass }, { organisation, me }) => {
    refuseUnlessAdministrator({ organisation, me });
    const state = isPass ? ApplicationState.approved : ApplicationState.refused;
    organisation.commit((change) => {
      endApplications(change);
      const decided = change.row<Application>`
        UPDATE device_applications SET state = ${state}
        WHERE id = ${id} AND state = ${ApplicationState.open}
          AND person IN (SELECT id FROM people WHERE company = (SELECT company FROM people WHERE id = ${me}))
        RETURNING CAST(id AS TEXT) AS id, person, device, state`;
      if (!decided) throw new Refusal(FAILED, i18n.t("此申请已处理"));
      if (isPass) {
        change.run`
          INSERT INTO devices (person, device, is_known) VALUES (${decided.person}, ${decided.device}, 1)
          ON CONFLICT DO UPDATE SET is_known = 1, wrong_checks = 0`;
      }
      tellState(change, decided);
    });
  },
};

/** Updates the request in the administrators' messages. */
export function hearApplication(application: ApplicationChange, context: Context): Push[] {
  tellApplicant(application, context);
  const { session } = context;
  const messages = session.userId ? messagesById(context, session.userId, application.messages) : [];
  return messages.map((eventData) => ({ eventName: "conversation/sysMessageUpdate", eventData }));
}

/** The applicant is not signed in, so the result is shown as a notice on the device from which they have asked. */
function tellApplicant({ person, device, state }: Application, { session, installation, emit }: Context): void {
  const text = new Map<number, string>([
    [ApplicationState.approved, i18n.t("管理员已通过你的新设备登录申请，请重新登录")],
    [ApplicationState.refused, i18n.t("管理员已拒绝你的新设备登录申请")],
    [ApplicationState.expired, i18n.t("你的新设备登录申请已失效，请重新申请")],
  ]).get(state);
  if (!text || session.signIn?.userId !== person || deviceOf(installation) !== device) return;
  session.notice = { title: customizationConfig[i18n.locale].appName, text };
  emit("kelvoNotice", session.notice);
}

type Asker = Pick<Context, "organisation" | "me">;

export function isAdministrator({ organisation, me }: Asker): boolean {
  return Boolean(organisation.row`SELECT 1 FROM people WHERE id = ${me} AND is_administrator`);
}

export function refuseUnlessAdministrator(context: Asker): void {
  if (!isAdministrator(context)) throw new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
}
