import type { DataOf } from "../../../../bridge/native.ts";
import type { CorpRecord, UserRecord } from "../../../../bridge/people.ts";
import type { AdminServerConfig } from "../../../../bridge/signIn.ts";
import type { CorpInfoKey, WatermarkScene } from "../../../../common/codes/organisation.ts";
import { appLinkSchemes } from "../../../../common/linkSchemes.ts";
import { error } from "../../../lib/log.ts";
import type { UsersById } from "../../../lib/userPool.ts";

export type SignInForm = "qrcodeLogin" | "accountLogin" | "phoneLogin" | "thirdLogin";
export type WatermarkKey = keyof typeof WatermarkScene | CorpInfoKey;
/** Values under the name of a scene, or under the organisation's own key. */
export type WatermarkInfo = Partial<Record<keyof typeof WatermarkScene, boolean>> & DataOf<"profile/getCorpInfo">;

export interface UserState {
  /** What the organisation's server offers those who sign in. */
  adminLoginConfig: {
    adminConfig: AdminServerConfig | null;
    isOpenAdAuth: boolean;
    isOpenHttpAuth: boolean;
    thirdAuthModifyPwdUrl: string | null;
    /** 1 when the password belongs to another system. */
    curAuthType: number | null;
  };
  agencyInfo: Partial<DataOf<"profile/getAgency">>;
  /** Without an id when nobody is signed in. */
  currUserInfo: Partial<UserRecord>;
  userInfoMap: UsersById;
  corpName: string | null;
  helpUrl: string | null;
  agencyname: string;
  /** What somebody last typed in the sign-in form. */
  tempInputAccount: { loginType?: SignInForm; userName?: string; nation?: string };
  /** Bytes. */
  maxTransferFileSize: number | null;
  watermarkInfo: WatermarkInfo;
  searchUserResult: UserRecord[];
  isNetWorkUnavailable: boolean;
  isResting: boolean;
  /** Names of people from other units show their unit. */
  isOpenUnitSwitch: boolean;
  /** Schemes of programs that links may open. */
  protocolWhitelist: string[];
  currUserCorpany: Partial<CorpRecord>;
}

const OUTSIDE_APPS = [...appLinkSchemes, "mailto", "tel"];

export function startState(): UserState {
  return {
    adminLoginConfig: {
      adminConfig: null,
      isOpenAdAuth: false,
      isOpenHttpAuth: false,
      thirdAuthModifyPwdUrl: null,
      curAuthType: null,
    },
    agencyInfo: {},
    currUserInfo: {},
    userInfoMap: {},
    corpName: null,
    helpUrl: null,
    agencyname: "",
    tempInputAccount: {},
    maxTransferFileSize: null,
    watermarkInfo: {},
    searchUserResult: [],
    isNetWorkUnavailable: false,
    isResting: false,
    isOpenUnitSwitch: false,
    protocolWhitelist: OUTSIDE_APPS,
    currUserCorpany: {},
  };
}

export type UserMutations = ReturnType<typeof mutationsOf>;

export function mutationsOf(state: UserState) {
  const set =
    <Field extends keyof UserState>(field: Field) =>
    (value: UserState[Field]): void => {
      state[field] = value;
    };
  /** For values out of answers: when one is missing, the old value stays. */
  const setGiven =
    <Field extends keyof UserState>(name: string, field: Field) =>
    (value: UserState[Field] | undefined): void => {
      if (value === undefined || value === null) error(`${name} invalid param`);
      else state[field] = value;
    };
  const setLoginConfig =
    <Field extends keyof UserState["adminLoginConfig"]>(field: Field) =>
    (value: UserState["adminLoginConfig"][Field]): void => {
      state.adminLoginConfig[field] = value;
    };

  return {
    setAgencyInfo: setGiven("setAgencyInfo", "agencyInfo"),
    SET_CURRUSER: setGiven("SET_CURRUSER", "currUserInfo"),
    setCorpName: setGiven("setCorpName", "corpName"),
    SET_AGENCY_NAME: setGiven("SET_AGENCY_NAME", "agencyname"),
    SET_WATERMARK_INFO: setGiven("SET_WATERMARK_INFO", "watermarkInfo"),
    setHelpUrl: set("helpUrl"),
    SET_MAX_TRANSFER_FILE_SIZE: set("maxTransferFileSize"),
    setTempLoginAccount: set("tempInputAccount"),
    setResting: set("isResting"),
    setUnitSwitch: set("isOpenUnitSwitch"),
    SEARCH_USERS: set("searchUserResult"),
    UPDATE_NET_UNAVAILABLE: set("isNetWorkUnavailable"),

    SET_ADMIN_CONFIG: setLoginConfig("adminConfig"),
    SET_ADAUTH_STATUS: setLoginConfig("isOpenAdAuth"),
    SET_HTTPAUTH_STATUS: setLoginConfig("isOpenHttpAuth"),
    SET_THIRD_MODIFY_PWD_URL: setLoginConfig("thirdAuthModifyPwdUrl"),
    SET_CUR_AUTH_TYPE: setLoginConfig("curAuthType"),

    SET_USER(users: UsersById): void {
      Object.assign(state.userInfoMap, users);
    },

    clearWatermarkInfo(): void {
      state.watermarkInfo = {};
    },

    setUrlProtocolWhitelist(schemes: string[]): void {
      state.protocolWhitelist = [...OUTSIDE_APPS, ...schemes];
    },

    setCurrUserCorpany(corp: CorpRecord): void {
      state.currUserCorpany = corp;
      state.corpName = corp.corpShortName;
    },

    /** Removes all data of the person. The help page stays, because it belongs to the organisation. */
    RESET_USER_STATE(): void {
      Object.assign(state, startState(), { helpUrl: state.helpUrl });
    },
  };
}
