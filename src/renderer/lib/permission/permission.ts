import type { WindowId } from "../../../bridge/ids.ts";
import { ipcGetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type {
  AddResult,
  ApplicationEnd,
  AuthorisationOptions,
  ChatApplication,
  ContactRequest,
} from "../../../bridge/permissionWindows.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { inTime } from "../../../common/inTime.ts";
import { corpConfig } from "../corpConfig.ts";
import { authorise } from "./authorisation.ts";
import { applyForChat } from "./chat.ts";
import { type CheckParams, type CheckResult, type CloudState, check } from "./checker.ts";
import {
  checkAuthorized,
  checkExternalPermission,
  checkMeetingSwitch,
  checkVoipSwitch,
  isCloudServiceSwitchOpen,
} from "./cloud.ts";
import { ACTION, CODE, type Code } from "./constant.ts";
import { addContact } from "./contacts.ts";
import { compareVersion } from "./util.ts";

/** Read once for each session, because the organisation's server does not change. */
let cloud: Promise<CloudState> | undefined;

/**
 * To be asked before a chat, a call, a meeting, or anything with people outside. A refusal is explained to the person.
 */
export const $permission = {
  CODE,
  ACTION,

  async checkPermission(params: CheckParams, callback: (result: CheckResult) => void): Promise<void> {
    callback(await check(params, await readCloud()));
  },

  /** For windows that outlast the session. */
  resetData(): void {
    cloud = undefined;
  },

  async isSupportCloudService(): Promise<boolean> {
    const { isUpdatedCloudServer, isOpenedCloudService } = await readCloud();
    return isUpdatedCloudServer && isOpenedCloudService;
  },
  isUpdatedCloudServer: async () => (await readCloud()).isUpdatedCloudServer,
  isOpenedCloudService: async () => (await readCloud()).isOpenedCloudService,

  /** True while no authorisation is running, so that callers can go on. */
  isAuthing: async () => (await ipcGetGlobalAttr("permission.authing")) === 0,
  isAuthorized: async () => (await checkAuthorized()) === CODE.success,
  showAuthDialog: (options: AuthorisationOptions, callback: (code: Code) => void) =>
    void authorise(options).then(callback),
  showContactAddDialog: (request: ContactRequest, callback: (result: AddResult) => void) =>
    void addContact(request).then(callback),
  /** Shown in the given window, otherwise in this one. */
  showChatApply: (application: ChatApplication, callback?: (end: ApplicationEnd) => void, windowId?: WindowId) =>
    void applyForChat(application, windowId).then(callback),

  isVoipPermissionOpened: async () =>
    (await $permission.isSupportCloudService()) && (await checkVoipSwitch()) === CODE.success,
  isMeetingPermissionOpened: async () =>
    (await $permission.isSupportCloudService()) && (await checkMeetingSwitch()) === CODE.success,
  isExternalPermissionOpened: async () => (await checkExternalPermission()) === CODE.success,
  /** Whether the organisation allows external contacts. The person may have switched them off. */
  async isExternalContactOpened(): Promise<boolean> {
    const code = await checkExternalPermission();
    return code === CODE.success || code === CODE.outContactOpenedButSelfClose;
  },
};

async function readCloud(): Promise<CloudState> {
  cloud ??= askForCloud();
  return cloud;
}

async function askForCloud(): Promise<CloudState> {
  const [version, isOpenedCloudService] = await Promise.all([
    inTime(corpConfig.get(FeatureSwitchKey.serviceVersion)),
    isCloudServiceSwitchOpen(),
  ]);
  const isSilent = version === undefined || isOpenedCloudService === undefined;
  if (!version || isSilent) cloud = undefined; // so that the next call asks again
  return {
    isUpdatedCloudServer: compareVersion(String(version || "")),
    isOpenedCloudService: isOpenedCloudService === true,
    isSilent,
  };
}
