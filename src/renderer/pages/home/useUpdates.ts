import { onScopeDispose, shallowRef } from "vue";
import type { DialogResult } from "../../../bridge/dialog.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvoke, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { VersionData } from "../../../bridge/update.ts";
import { WindowType } from "../../../common/windowConfig.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { t } from "../../lib/translator.ts";
import {
  abortCurrentTask,
  checkUpdate,
  downloadPackage,
  getDownloadState,
  isForced,
  notesOf,
  pushVersionIsBeyoundVersion,
  setDownloadState,
} from "../../lib/updateHelper.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { countPrompt, mayPrompt } from "./installPrompt.ts";

const FIRST_CHECK_AFTER_MS = 30_000;
const QUIET_AFTER_CHECK_MS = 5000;
const QUIET_AFTER_PUSH_MS = 2000;
const SHOWN_FIRST = 1;

/** Downloads newer versions in the background, and then asks the person. */
export function useUpdates() {
  /** A downloaded version that waits for the person's answer. */
  const ready = shallowRef<VersionData>();
  /** Takes away the dialog that offers a version before its download. */
  let takeOfferBack = () => {};
  /** True before the first check and shortly after each one, when a push of the organisation brings nothing new. */
  let isQuiet = true;
  let isGone = false;
  let timer = setTimeout(check, FIRST_CHECK_AFTER_MS);
  onScopeDispose(() => {
    isGone = true;
    clearTimeout(timer);
  });

  function beQuietFor(duration: number): void {
    isQuiet = true;
    clearTimeout(timer);
    if (isGone) return;
    timer = setTimeout(() => {
      isQuiet = false;
    }, duration);
  }

  async function check(): Promise<void> {
    if (!(await isWindowOpen()) && !(await getDownloadState())) {
      const { versionData, needUpdate } = await checkUpdate();
      if (versionData && needUpdate) fetchSilently(versionData);
      else if (versionData) forgetUpdates();
    }
    beQuietFor(QUIET_AFTER_CHECK_MS);
  }

  async function hear(offer: VersionData, isToldAnew: boolean): Promise<void> {
    if (isQuiet || !pushVersionIsBeyoundVersion(offer)) return;
    beQuietFor(QUIET_AFTER_PUSH_MS);
    if (await isWindowOpen()) return;
    if (isToldAnew && offer.pushType === SHOWN_FIRST) {
      takeOfferBack();
      takeOfferBack = showOffer(offer);
    } else if (isToldAnew || !(await getDownloadState())) fetchSilently(offer, isToldAnew);
  }

  async function fetchSilently(offer: VersionData, isToldAnew = false): Promise<void> {
    if (!(await mayPrompt(offer, isToldAnew))) return;
    await setDownloadState(true);
    const { isThere } = await downloadPackage(offer, "features/silentDownloadUpdatePackage");
    await setDownloadState(false);
    if (!isThere || (await isWindowOpen()) || isGone) return;

    const { isRedPoint = true, isUpgradeDialog = true } = offer;
    await countPrompt(offer, isToldAnew);
    if (isRedPoint && !isForced(offer)) showDots(true);
    if (isUpgradeDialog || isForced(offer)) ready.value = offer;
  }

  usePushes(({ eventName, eventData }) => {
    if (eventName === "setting/clientUpgrade") hear(eventData, true);
    if (eventName === "setting/hasNewVersion" && eventData.version !== ready.value?.version) hear(eventData, false);
    if (eventName === "download/upgradePackageTask") {
      ipcSetGlobalAttr("currentDownloadTaskId", String(eventData.taskId));
    }
    if (eventName === "download/upgradePackageFinish") setDownloadState(false);
  });
  useWindowMessage("updateWindow_will_close", abortCurrentTask);
  useWindowMessage("updateHasFailed", () => takeOfferBack());

  return {
    ready,
    dismiss: () => {
      ready.value = undefined;
    },
  };
}

const isWindowOpen = () => windowManager.isOpen(WindowType.updateApplication);

const showDots = (show: boolean) => ipcInvoke("invoke_window_with_type", WindowType.main, "showAllRedPoint", show);

function forgetUpdates(): void {
  request("setting/resetCheckUpdateState");
  showDots(false);
}

/**
 * Asks before the download. The dialog for a required update cannot be closed by the person, only by the function that is
 * returned.
 */
function showOffer(offer: VersionData): () => void {
  const box = new AbortController();
  const isNeeded = isForced(offer);
  const buttons = isNeeded ? [t("立即更新")] : [t("取消"), t("立即更新")];
  const options = { title: offer.title, message: notesOf(offer), buttons, forceVisible: isNeeded, isExpected: false };
  const answered = (answer: DialogResult) => {
    const wants = "index" in answer && answer.index === buttons.length - 1;
    if (wants) windowManager.showUpdateWin({ data: { ...offer, hasNewVersion: true }, from: "preview" });
  };
  appHelper.getContext().$dialog.show(options, answered, undefined, box.signal);
  return () => box.abort();
}
