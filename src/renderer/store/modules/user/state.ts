import type { DataOf } from "../../../../bridge/native.ts";
import type { CorpRecord, UserRecord } from "../../../../bridge/people.ts";
import type { AdminServerConfig } from "../../../../bridge/signIn.ts";
import type { CorpInfoKey, WatermarkScene } from "../../../../common/codes/organisation.ts";
import { appLinkSchemes } from "../../../../common/linkSchemes.ts";
import { error } from "../../../lib/log.ts";
import type { UsersById } from "../../../lib/userPool.ts";

export type SignInForm = "qrcodeLogin" | "accountLogin" | "phoneLogin" | "thirdLogin";
export type WatermarkKey = keyof typeof WatermarkScene | CorpInfoKey;
/** Under the scene's name, or as the organisation has it. */
export type WatermarkInfo = Partial<Record<keyof typeof WatermarkScene, boolean>> & DataOf<"profile/getCorpInfo">;

export interface UserState {
  /** What the organisation's server offers those who sign in. */
  adminLoginConfig: {
    adminConfig: AdminServerConfig | null;
    isOpenAdAuth: boolean;
    isOpenHttpAuth: boolean;
    thirdAuthModifyPwdUrl: string | null;
    /** 1: the password is another system's. */
    curAuthType: number | null;
  };
  agencyInfo: Partial<DataOf<"profile/getAgency">>;
  /** Without an id when nobody is signed in. */
  currUserInfo: Partial<UserRecord>;
  userInfoMap: UsersById;
  corpName: string | null;
  helpUrl: string | null;
  agencyname: string;
  /** What somebody typed last to sign in. */
  tempInputAccount: { loginType?: SignInForm; userName?: string };
  /** Bytes. */
  maxTransferFileSize: number | null;
  userListInfoMap: Record<string, { obj: UsersById; arr: UserRecord[] }>;
  watermarkInfo: WatermarkInfo;
  refreshTabWatermark: { needRefreshChat?: true; needRefreshContact?: true };
  searchUserResult: UserRecord[];
  isNetWorkUnavailable: boolean;
  isResting: boolean;
  /** Names show the unit of people from other units. */
  isOpenUnitSwitch: boolean;
  /** Programs that links may open. */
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
    userListInfoMap: {},
    watermarkInfo: {},
    refreshTabWatermark: {},
    searchUserResult: [],
    isNetWorkUnavailable: false,
    isResting: false,
    isOpenUnitSwitch: false,
    protocolWhitelist: OUTSIDE_APPS,
    currUserCorpany: {},
  };
}

export type UserMutations = ReturnType<typeof mutationsOf>;

/** Everything has two names: callers that wait use the second. */
export function mutationsOf(state: UserState) {
  const set =
    <Field extends keyof UserState>(field: Field) =>
    (value: UserState[Field]): void => {
      state[field] = value;
    };
  /** For what comes from answers: when it is missing, the old stays. */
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

  const SET_AGENCY = setGiven("SET_AGENCY", "agencyInfo");
  const SET_CORPNAME = setGiven("SET_CORPNAME", "corpName");
  const SET_WATERMARK_INFO = setGiven("SET_WATERMARK_INFO", "watermarkInfo");
  const SET_HELP_URL = set("helpUrl");
  const SET_MAX_TRANSFER_FILE_SIZE = set("maxTransferFileSize");
  const SET_TEMP_LOGIN_INPUT_ACCOUNT = set("tempInputAccount");
  const SET_RESTING = set("isResting");
  const SET_UNIT_SWITCH = set("isOpenUnitSwitch");

  function CLEAR_WATERMARK_INFO(): void {
    state.watermarkInfo = {};
  }

  function SHOULD_REFRESH_TAB_WATERMARK(): void {
    state.refreshTabWatermark = { needRefreshChat: true, needRefreshContact: true };
  }

  function SET_PROTOCALWHITELIST(schemes: string[]): void {
    state.protocolWhitelist = [...OUTSIDE_APPS, ...schemes];
  }

  function SET_CURRUSER_CORPANY(corp: CorpRecord): void {
    state.currUserCorpany = corp;
    state.corpName = corp.corpShortName;
  }

  return {
    SET_AGENCY,
    setAgencyInfo: SET_AGENCY,
    SET_CURRUSER: setGiven("SET_CURRUSER", "currUserInfo"),
    SET_CORPNAME,
    setCorpName: SET_CORPNAME,
    SET_AGENCY_NAME: setGiven("SET_AGENCY_NAME", "agencyname"),
    SET_WATERMARK_INFO,
    setWatermarkInfo: SET_WATERMARK_INFO,
    CLEAR_WATERMARK_INFO,
    clearWatermarkInfo: CLEAR_WATERMARK_INFO,
    SHOULD_REFRESH_TAB_WATERMARK,
    shouldRefreshTabWatermark: SHOULD_REFRESH_TAB_WATERMARK,
    SET_HELP_URL,
    setHelpUrl: SET_HELP_URL,
    SET_MAX_TRANSFER_FILE_SIZE,
    setMaxTransferFileSize: SET_MAX_TRANSFER_FILE_SIZE,
    SET_TEMP_LOGIN_INPUT_ACCOUNT,
    setTempLoginAccount: SET_TEMP_LOGIN_INPUT_ACCOUNT,
    SET_RESTING,
    setResting: SET_RESTING,
    SET_UNIT_SWITCH,
    setUnitSwitch: SET_UNIT_SWITCH,
    SET_PROTOCALWHITELIST,
    setUrlProtocolWhitelist: SET_PROTOCALWHITELIST,
    SET_CURRUSER_CORPANY,
    setCurrUserCorpany: SET_CURRUSER_CORPANY,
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

    SET_USERLIST({ list, obj, users }: { list: string; obj: UsersById; users: UserRecord[] }): void {
      state.userListInfoMap[list] = { obj, arr: users };
    },

    /** That tab has drawn its watermark anew. */
    REFRESH_TAB_WATERMARK(tab: keyof UserState["refreshTabWatermark"]): void {
      delete state.refreshTabWatermark[tab];
    },

    /** The next person finds nothing of this one. The help page belongs to the organisation. */
    RESET_USER_STATE(): void {
      Object.assign(state, startState(), { helpUrl: state.helpUrl });
    },
  };
}
