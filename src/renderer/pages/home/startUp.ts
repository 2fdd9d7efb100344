/*
 * Starts the loading that follows a sign-in and puts the results into the stores. startUp calls
 * everything in a row without awaiting, so one slow answer does not hold up the next call. The
 * helpers below add the conditions: when the list may be read, which hot keys are filled in and
 * which answers are accepted.
 */
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { nextPeopleAnswer } from "../../components/avatar/people.ts";
import { reinitContactApi } from "../../lib/contactApi.ts";
import { crosssNetworkManager } from "../../lib/crossNetwork.ts";
import * as kvtool from "../../lib/kvtool.ts";
import { lookForMaps } from "../../lib/maps.ts";
import { checkAuthorized } from "../../lib/permission/cloud.ts";
import { CODE } from "../../lib/permission/constant.ts";
import { getWith, setWith } from "../../lib/userSetting.ts";
import { defaultHotKeys, initChatLayoutConfig } from "../../lib/windowTool.ts";
import { useCabora } from "../../store/modules/Cabora.ts";
import { useContact } from "../../store/modules/Contact.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useSetting } from "../../store/modules/Setting.ts";
import { useUser } from "../../store/modules/User.ts";
import { unitMixin } from "../../store/unitMixin.ts";

const FIRST_ROWS_WITHIN_MS = 2000;

/** Loads what all pages need after a sign-in. All requests start together, that for the list first. */
export function startUp(): void {
  // An async function runs at once up to its first await. A short list is therefore requested
  // before anything below, and for a long one the wait for names begins before the other calls.
  readList();
  useMessage().getIsReadReceiptMode();
  lookForMaps();
  useContact().getNameRules();
  crosssNetworkManager.init();
  unitMixin.isOpenUnitSwitch();
  useSetting().operationMsgPushSetting({ opt: "get" });
  useSetting().operationImportantContacts({ opt: "get" });
  readExternalService();
  readLinkSchemes();
  useCabora().getCaboraStatus();
  useCabora().getCustomCaboraName();
  initChatLayoutConfig();
  useUser().setTempLoginAccount({});
  request("message/getMessageSensitiveWords");
  kvtool.remove("ELECTRON_forwardInfo");
  request("cabora/syncCaboraAutoStartState");
  reinitContactApi();
  initHotKeys();
}

/** Keys that the person has removed are not set again. */
async function initHotKeys(): Promise<void> {
  const stored = (await getWith("hotKeys")) ?? {};
  // A default is filled in only if the name has neither a key nor a mark. With stored = { k_set:
  // true }, k stays without a key; with stored = {} it gets its default.
  const unset = Object.entries(defaultHotKeys).filter(([name]) => !stored[name] && !stored[`${name}_set`]);
  // The defaults come last so that they replace an empty stored value of the same name.
  const hotKeys = { ...stored, ...Object.fromEntries(unset) };
  ipcSend("bindHotKeys", hotKeys);
  // Binding happens at every start, but writing only when a default was added.
  if (unset.length > 0) await setWith("hotKeys", hotKeys);
}

/** The first rows came with the sign-in. Their names are loaded before thousands of other conversations. */
async function readList(): Promise<void> {
  const store = useMessage();
  if (store.isLongList) {
    // The timer limits the wait, so the list is still read if no answer about people arrives.
    await Promise.race([nextPeopleAnswer(), new Promise((late) => setTimeout(late, FIRST_ROWS_WITHIN_MS))]);
  }
  // Checked after the wait, during which the session may have ended.
  if (useUser().currUserInfo.userId) await store.getConversations();
}

async function readExternalService(): Promise<void> {
  const code = await checkAuthorized();
  useMessage().SET_SAAS_SERVICE_SUCESS(code === CODE.success);
}

async function readLinkSchemes(): Promise<void> {
  const { code, data } = await request("profile/getCorpInfo", { corpInfo_key: "urlProtocolWhitelist" });
  // A failed request leaves the present list as it is, while a successful one without a list
  // empties it.
  if (code === 0) useUser().setUrlProtocolWhitelist(data.urlProtocolWhitelist ?? []);
}
