/*
 * Holds the numbers for actions and reasons, and the tables that turn an action, a service name or
 * a code into an authorisation type or a text. The tables are partial, and each lookup has its own
 * way out when an entry is missing: null, the cloud type, the server's text or a general sentence.
 * The Chinese texts double as keys for t, so they are translated at the time of the lookup, not
 * when the tables are built.
 */
import { AUTH_TYPE, type AuthType } from "../../../common/codes/authorisation.ts";
import { CODE, type Code } from "../../../common/codes/permission.ts";
import type { ValueOf } from "../../../common/valueOf.ts";
import { t } from "../translator.ts";

/** Actions that need a permission. */
export const ACTION = {
  goChat: 0,
  voip: 1,
  meeting: 2,
  addGroupMember: 3,
  externalChat: 4,
  addContact: 5,
  acceptContact: 6,
  externalContact: 7,
  externalConv: 8,
  voipRoom: 9,
  voipWithPicker: 10,
  createExternalGroup: 11,
  remote: 12,
  meetingWithPicker: 13,
  cloud: 100,
} as const;
export type Action = ValueOf<typeof ACTION>;

export { CODE, type Code };

/** The reason for asking whether the cloud service has to be authorised. */
export const NEED_AUTH_TYPE = { chat: 0, voip: 1, meeting: 2, others: 3 } as const;
export type NeedAuthType = ValueOf<typeof NEED_AUTH_TYPE>;

/**
 * A code without an entry, such as authExpired or unRealName, leaves the wording to the fallback
 * of getMessageByCode.
 */
const messages: Partial<Record<Code, string>> = {
  [CODE.paramsError]: "参数错误",
  [CODE.noSupportCloudByServer]: "后台版本过低，请更新后使用云服务功能",
  [CODE.noSupportCloudByClosed]: "管理员已关闭云服务功能，如有疑问请联系管理员",
  [CODE.noAnswer]: "服务器没有响应，请稍后重试",
  [CODE.authIng]: "正在授权",
  [CODE.authFailed]: "授权失败",
  [CODE.authCanceled]: "已取消授权",
  [CODE.unAuthorized]: "未授权",
  [CODE.noChatPermission]: "无聊天权限",
  [CODE.needChatApply]: "需要聊天申请",
  [CODE.noChatPermissionByNotFriend]: "非好友关系，不能发起聊天",
  [CODE.noVoipPermission]: "管理员已关闭音视频通话功能，无法发起通话，如有疑问请联系管理员",
  [CODE.noVoipWithMivoraInGroupRoom]: "暂不支持和Mivora联系人发起多人语音/视频通话",
  [CODE.noVoipPermissionByUserDeleted]: "对方已离职，无法发起通话",
  [CODE.noMeetingPermission]: "管理员已关闭音视频通话功能，无法发起会议，如有疑问请联系管理员",
  [CODE.noExternalPermission]: "无外部沟通权限，可向管理员申请。",
  [CODE.addFailed]: "添加失败",
  [CODE.addFailedByRoom]: "由于对方的隐私设置，你无法通过群聊将其加到通讯录",
  [CODE.addFailedByCard]: "由于对方的隐私设置，你无法通过名片将其加到通讯录",
  [CODE.addFailedBySingle]: "添加失败，你无法将其添加至通讯录",
  [CODE.addFailedBySearch]: "由于对方的隐私设置，你无法通过搜索将其添加至通讯录",
  [CODE.addFailedByPersonalSet]: "由于对方的隐私设置，你无法将其添加至通讯录",
};

const externalMessages: Partial<Record<Action, string>> = {
  [ACTION.goChat]: "无外部联系人权限，无法发起聊天，如需权限请联系管理员。",
  [ACTION.voip]: "无外部联系人权限，无法发起通话，如需权限请联系管理员。",
  [ACTION.addContact]: "无外部沟通权限，无法添加到通讯录，可向管理员申请。",
  [ACTION.acceptContact]: "无外部沟通权限，无法添加到通讯录，可向管理员申请。",
  [ACTION.createExternalGroup]: "无外部联系人权限，无法发起外部联系人群聊，如需权限请联系管理员。",
};

/**
 * Several actions share one type, so an authorisation for voip serves a plain call, a call room
 * and a call with a picker alike.
 */
const authTypes: Partial<Record<Action, AuthType>> = {
  [ACTION.voip]: AUTH_TYPE.voip,
  [ACTION.voipRoom]: AUTH_TYPE.voip,
  [ACTION.voipWithPicker]: AUTH_TYPE.voip,
  [ACTION.meeting]: AUTH_TYPE.meeting,
  [ACTION.remote]: AUTH_TYPE.remote,
  [ACTION.cloud]: AUTH_TYPE.cloud,
  [ACTION.externalChat]: AUTH_TYPE.external,
  [ACTION.addContact]: AUTH_TYPE.external,
  [ACTION.acceptContact]: AUTH_TYPE.external,
  [ACTION.externalContact]: AUTH_TYPE.external,
  [ACTION.externalConv]: AUTH_TYPE.external,
  [ACTION.createExternalGroup]: AUTH_TYPE.external,
};

export function getAuthTypeByAction(action: Action): AuthType | null {
  // Null means that the action has no authorisation type of its own, as with goChat or
  // addGroupMember.
  return authTypes[action] ?? null;
}

const services: Record<string, AuthType> = {
  音视频通话: AUTH_TYPE.voip,
  会议: AUTH_TYPE.meeting,
  外部沟通: AUTH_TYPE.external,
  远程协助: AUTH_TYPE.remoteAssist,
  直播: AUTH_TYPE.live,
};

/** The engine names the service in the person's language, a message in that of the server. */
export function getAuthTypeByServiceName(name: string): AuthType {
  // The language loaded at the time of the call counts: in English, both 会议 and Meeting find
  // AUTH_TYPE.meeting. A name that matches nothing gets AUTH_TYPE.cloud.
  const known = Object.keys(services).find((service) => name === service || name === t(service));
  return known ? services[known]! : AUTH_TYPE.cloud;
}

/** `fallback` is the server's text, used when the client has none for this code. */
export function getMessageByCode(code: Code, fallback?: string): string | undefined {
  if (code === CODE.success) return undefined;
  const own = messages[code];
  // The client's text wins over the server's: addFailed with the fallback "x" gives 添加失败, while
  // authExpired gives "x".
  return own ? t(own) : fallback;
}

export function getNoExternalPermissionMessage(action: Action): string {
  return t(externalMessages[action] ?? "无外部沟通权限，可向管理员申请。");
}
