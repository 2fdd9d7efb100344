import type { ExternalOperateType } from "../../common/codes/user.ts";
import type { UserId } from "../ids.ts";
import type { ExternalApplyRecord, ExternalContactEntry, ExternalSearchRecord } from "../people.ts";

export interface ExternalCommands {
  "profile/getAllExternalUsers": { args: void; data: { lists: ExternalContactEntry[] } };
  "profile/getAllExternalApplys": { args: void; data: { lists: ExternalApplyRecord[] } };
  "profile/getUnReadExternalApplyCount": { args: void; data: { result: number }; beside: { result: number } };
  "profile/reportExternalApplyReaded": { args: void; data: void };
  "profile/searchUserFromNet": { args: { keyword: string }; data: ExternalSearchRecord[] };
  "profile/operateExternalUserOrApply": {
    args: {
      userId?: UserId;
      openId?: string;
      corpanyId?: string;
      operateType: ExternalOperateType;
      reason?: string;
      addSource?: number;
      senderUserId?: string;
      conversationId?: string;
    };
    /** Only given for a check. */
    data: { isStranger?: boolean };
  };
  "profile/isStranger": { args: { userId: UserId }; data: { isStranger: boolean } };
  "profile/isOnlyOtherSideFriend": { args: { userId: UserId }; data: { isOnlyOtherSideFriend: boolean } };
  "profile/canChartWithOutContract": {
    args: void | object;
    data: { isOpenOutContact: boolean; isSelfOpenOutContact: boolean };
  };
}

export interface PermissionCommands {
  "profile/filterApplyChatUserIds": {
    args: { userIds: UserId[] };
    data: void;
    beside: { applyUserIds: UserId[]; noPermissionUserIds: UserId[] };
  };
  "profile/isNeedApplyChatPermission": {
    args: { userId: UserId; forSendMsg?: boolean; serverOnly?: boolean; needCheckTempPermission?: boolean };
    data: { result: boolean };
  };
  "profile/canUseVoip": { args: void | object; data: { isSupportVoip: boolean } };
  "profile/canUseVoipMeeting": { args: void | object; data: { canUseMeeting: boolean } };
  "profile/needActiveAuthorization": {
    args: { type: number; meetingId?: string };
    data: void;
    beside: { needAuth: boolean };
  };
  "profile/isSaasServiceLogin": { args: void | object; data: { isLogin: boolean } };
  "profile/authSaasService": { args: void | object; data: { result: number } };
  "profile/closeActiveAuthorization": { args: void; data: void };
  "profile/sendCancelAuthMessage": { args: void; data: void };
  "profile/operationIsShowSaasServiceInviteTips": {
    args: { action: "getCheckBoxShow" | "getChecked" | "updateChecked" | "openCheckBox"; boolValue?: boolean };
    data: { isShow?: boolean; isChecked?: boolean };
  };
}
