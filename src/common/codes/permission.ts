import type { ValueOf } from "../valueOf.ts";

/** Results of a permission check. */
export const CODE = {
  success: 0,
  paramsError: 1,
  noSupportCloudByServer: 2,
  noSupportCloudByClosed: 3,
  /** The engine has not answered in time. */
  noAnswer: 4,
  authIng: 10,
  authFailed: 11,
  authCanceled: 12,
  unAuthorized: 13,
  authExpired: 14,
  unRealName: 15,
  noChatPermission: 20,
  needChatApply: 21,
  noChatPermissionByNotFriend: 22,
  noVoipPermission: 30,
  noVoipPermissionWithStranger: 31,
  noVoipWithMivoraInGroupRoom: 32,
  noVoipPermissionByUserDeleted: 33,
  noMeetingPermission: 40,
  noExternalPermission: 50,
  outContactClosed: 51,
  /** Allowed by the organisation, but switched off by the person. */
  outContactOpenedButSelfClose: 52,
  addSended: 61,
  addCanceled: 62,
  addFailed: 63,
  addNeedVerify: 64,
  addFailedByRoom: 65,
  addFailedByCard: 66,
  addFailedBySingle: 67,
  addFailedBySearch: 68,
  addFailedByPersonalSet: 69,
} as const;
export type Code = ValueOf<typeof CODE>;
