/*
 * Links each name that a page can call to its handler and to the conditions that are checked
 * before it runs. First isFree decides whether the site needs a grant for the name in this visit,
 * then strangersNeed is compared with sight and clicks, and last isNoticed makes the call count
 * towards the limit on attention. An entry's run serves "invoke" and its listen serves "on"; where
 * the wanted one is absent, a call that passes the checks gets no answer. Presets are spread
 * first, so fields written after them win, as in setClipboardData.
 */
import type { ScriptApi } from "./api.ts";
import { openUserVoip } from "./callApis.ts";
import { openChatWithMsg, openEnterpriseChat } from "./chatApis.ts";
import { getClipboardData, setClipboardData } from "./clipboardApis.ts";
import { openUserProfile, selectEnterpriseContact } from "./contactApis.ts";
import { openEnterpriseApp } from "./enterpriseApps.ts";
import { openDefaultBrowser, openUrl } from "./links.ts";
import { chooseImage, download, getLocalImgData, upload } from "./media.ts";
import { request3rdApp } from "./outsideApps.ts";
import { hearCopying, sendAppMessage, shareAppMessage, takeForwarding } from "./sharingApis.ts";
import { agentConfig, checkJsApi, exchangeST, preVerifyJSAPI } from "./verification.ts";
import {
  closeWindow,
  hideItems,
  hideMenuItems,
  hideWatermark,
  openRealNameVerifyPage,
  showItems,
  showMenuItems,
  showOptionMenu,
  showWatermark,
} from "./viewApis.ts";

/**
 * Without strangersNeed the call passes even from a frame that is out of sight and was never
 * clicked, and without isNoticed no limit counts it. A new entry should use this only if it can do
 * without both checks.
 */
const free = { isFree: true, statusIn: "errMsg" } as const;
/**
 * The frame must be in sight and clicked, or mayUse must allow "unbidden". The click is not spent,
 * so one click can serve several calls until the limit on attention stops them.
 */
const noticed = { ...free, isNoticed: true, strangersNeed: "click" } as const;
/** Opens a window, as pages can do in a browser. */
const opening = { ...noticed, strangersNeed: "newClick" } as const;
/** Asks the person itself before it does anything for a stranger. */
const asking = { ...free, strangersNeed: "sight" } as const;
/** Needs the signature of an application. */
const signed = { isFree: false, statusIn: "errMsg" } as const;
/** Answers in the form of the older functions. */
const older = { isFree: true, statusIn: "err_msg" } as const;

/** All functions that web pages can call, by name. Calls of others fail. */
export const scriptApis: Readonly<Record<string, ScriptApi>> = {
  preVerifyJSAPI: { ...older, run: preVerifyJSAPI },
  checkJsApi: { ...older, run: checkJsApi },
  agentConfig: { ...older, run: agentConfig },
  exchangeST: { ...older, run: exchangeST },
  "qzapp.exchangeST": { ...older, run: exchangeST },

  showWatermark: { ...free, run: showWatermark },
  hideWatermark: { ...free, run: hideWatermark },
  hideOptionMenu: { ...free, run: hideItems },
  showOptionMenu: { ...free, run: showOptionMenu },
  hideMenuItems: { ...free, run: hideMenuItems },
  showMenuItems: { ...free, run: showMenuItems },
  hideAllNonBaseMenuItem: { ...free, run: hideItems },
  showAllNonBaseMenuItem: { ...free, run: showItems },
  closeWindow: { ...free, run: closeWindow },
  "qzapp.openRealNameVerifyPage": { ...noticed, run: openRealNameVerifyPage },
  /** Accepted, but the event is never sent. */
  onHistoryBack: free,

  chooseImage: { ...signed, isNoticed: true, run: chooseImage },
  getLocalImgData: { ...free, run: getLocalImgData },
  uploadImage: { ...signed, run: upload },
  uploadVideo: { ...free, run: upload },
  downloadImage: { ...signed, run: download },
  downloadVideo: { ...free, run: download },

  openUrl: { ...opening, run: openUrl },
  openDefaultBrowser: { ...opening, run: openDefaultBrowser },
  openEnterpriseApp: { ...noticed, run: openEnterpriseApp },
  request3rdApp: { ...asking, isNoticed: true, run: request3rdApp },
  setClipboardData: { ...free, strangersNeed: "click", run: setClipboardData },
  getClipboardData: { ...asking, run: getClipboardData },

  openEnterpriseChat: { ...noticed, run: openEnterpriseChat },
  openChatWithMsg: { ...noticed, run: openChatWithMsg },
  selectEnterpriseContact: {
    ...older,
    isNoticed: true,
    strangersNeed: "click",
    failureIn: "errMsg",
    run: selectEnterpriseContact,
  },
  openUserProfile: { ...noticed, run: openUserProfile },
  openUserVoip: { ...asking, isNoticed: true, run: openUserVoip },
  shareAppMessage: { ...noticed, run: shareAppMessage },
  sendAppMessage: { ...noticed, run: sendAppMessage },
  "menu:share:appmessage": { ...free, listen: takeForwarding },
  "menu:copy:address": { ...free, listen: hearCopying },
};
