import type { LogoutPushCode } from "../common/codes/user.ts";
import type { UserId } from "./ids.ts";
import type { DepartmentChain, DepartmentId, UserRecord } from "./people.ts";
import type { LoginResult, LoginTypeRecord } from "./signIn.ts";

type Nothing = Record<string, never>;

/** Every event that pages can get, with its payload. A page filters by name. */
export interface Pushes {
  "network/change": { isNetworkReachable: boolean };
  "voip/voipCaptureVideo": {
    code: 0;
    data: { width: number; height: number; userId: string; imageData: Uint8Array; zoom: number };
  };
  "voip/voipCaptureAudio": { code: 0; data: { voiceData: Uint8Array } };
  "voip/memberChange": { code: number; data?: unknown };
  "meeting/onMemberChange": { code: number; data?: unknown };

  /** With a code other than 0 the sign-in failed, and `data` says why. */
  "profile/finishLogining": { code: number; loginUserId?: UserId; data?: LoginResult };
  /** The session of this client has ended, for whatever cause. */
  "profile/logoutOkEnd": { reason: LogoutPushCode; reasonTip: string };
  "profile/adminServerConfigRefresh": { loginType: LoginTypeRecord; lastLoginType: LoginTypeRecord };
  /** At most 200 people. */
  "profile/usersUpdateEnd": { users: UserRecord[] };
  "profile/queryedLocalUserInfo": { departmentInfos: { userId: UserId; allDepartmentInfo: DepartmentChain[] }[] };
  "profile/organizationProcess": { code: number; syncBigOrganizationProcess: number };
  "profile/organizationUpdateEnd": {
    needReloadTree: boolean;
    isLimitDisplayOrganization: boolean;
    departmentIdList: DepartmentId[];
  };
  "profile/OtherUnitLoadStatusNotify": {
    unit_department: { departmentId: DepartmentId };
    status: number;
    percent: number;
  };
  "profile/frequentContactsListChange": Nothing;
  "profile/frequentDepartmentListChange": Nothing;
  "profile/externalListChange": Nothing;
  "profile/applyUserChange": { unreadCount: number };
  "profile/saasServiceGetKeySucceedNoti": Nothing;
  "profile/authSaasServiceSuccessNoti": Nothing;
  /** Somebody tries to reach this person by a service that they have not authorised. */
  "profile/loginToUseSaasServiceNoti": {
    messages: {
      /** 1 meeting, 2 call, 3 contact outside, 4 remote assistance */
      iconType: number;
      sender: UserId;
      tipsTitle: string;
      /** Absolute path, or empty. */
      avatorUrl: string;
      tipsType: string;
      meetingId: string;
    }[];
    meetingId: string;
  };
  "profile/restStateChange": { isResting: boolean };
  /** Seconds without input after which somebody counts as away. */
  "profile/autoResumeMobilePushConfigDidChange": { result: number };
  /** One person in each entry. 1 online, 2 offline, others away. */
  "users/onlineStatusChange": { usersStatus: Record<UserId, number>[] };
  "config/loginNewDevice": { loginNewDevice: boolean };
  "config/nameClassPriorityChanged": Nothing;
  "config/watermarkUpdate": Nothing;

  // Pages tell each other.

  "corpConfig/updateKey": { key: string; data: unknown };
  "corpConfig/allUpdate": Nothing;
}
