/*
 * Leads an offered version from a first check through download to installation, with `status` as
 * the state from which the tip and the button are computed. start runs during setup and finds a
 * ready package, downloads at once, or leaves the next step to the button. Percentages arrive
 * separately through pushes, while `offer` is shared by the steps and may be replaced before a
 * download.
 */
import { computed, ref, shallowRef } from "vue";
import type { VersionData } from "../../../bridge/update.ts";
import type { WindowParams } from "../../../bridge/windowParams.ts";
import { customizationConfig } from "../../../common/customizationConfig.ts";
import { usePushes } from "../../lib/listening.ts";
import { log } from "../../lib/log.ts";
import { i18n, t } from "../../lib/translator.ts";
import {
  abortCurrentTask,
  checkUpdate,
  downloadPackage,
  getDownloadState,
  isPackageReady,
  setDownloadState,
} from "../../lib/updateHelper.ts";
import { tellFailure, useInstalling } from "../../lib/updateInstall.ts";

type UpdateStatus = "idle" | "versionInfo" | "downloading" | "downloadFailed" | "downloadFinished" | "packageReady";

/** Downloads an offered version and installs it. */
export function useUpdate(offered: VersionData, from: WindowParams["updateApplication"]["from"]) {
  const offer = shallowRef(offered);
  const names = { a: customizationConfig[i18n.locale].appName };
  const status = ref<UpdateStatus>("idle");
  const progress = ref(0);
  const failure = ref("");
  const { isInstalling, install } = useInstalling();

  const tip = computed(() => {
    if (status.value === "downloading") return t("正在下载({a}%)...", { a: String(progress.value) });
    if (status.value === "downloadFinished") return t("{a}更新文件已下载，请安装", names);
    return failure.value;
  });

  /** The organisation may have offered a newer version since the window was asked for. */
  async function followOffer(): Promise<void> {
    const { versionData, needUpdate } = await checkUpdate();
    if (versionData && needUpdate) offer.value = versionData;
  }

  async function start(): Promise<void> {
    log(`[upgrade] from ${from}: ${JSON.stringify(offered)}`);
    // A download state that is still set belongs to an earlier task. It is aborted and reset
    // before this window goes on.
    if (await getDownloadState()) {
      await abortCurrentTask();
      await setDownloadState(false);
    }
    // Without a version there is nothing to look up as a package. The button still leads to
    // download, which asks for the offer again.
    if (!offered.version) {
      status.value = "versionInfo";
      return;
    }
    await followOffer();
    if (await isPackageReady(offer.value.version)) status.value = "packageReady";
    else if (from === "preview") await download();
    else status.value = "versionInfo";
  }

  async function download(): Promise<void> {
    progress.value = 0;
    failure.value = "";
    status.value = "downloading";
    // The window may have waited for a click since start, so the offer is read once more before
    // its package is fetched.
    await followOffer();
    await setDownloadState(true);
    const downloaded = await downloadPackage(offer.value, "features/downloadUpdatePackage");
    await setDownloadState(false);
    // Set by hand, so the end shows 100 even if the last push reported less.
    if (downloaded.isThere) progress.value = 100;
    else failure.value = downloaded.reason || t("{a}下载失败，请重新下载", names);
    status.value = downloaded.isThere ? "downloadFinished" : "downloadFailed";
    if (!downloaded.isThere) tellFailure();
  }

  async function installOrRepeat(): Promise<void> {
    const outcome = await install(offer.value.version);
    // A replaced version is downloaded afresh, and a spoilt package turns the button into a new
    // download. Other outcomes leave the status alone.
    if (outcome === "replaced") return download();
    if (outcome !== "spoilt") return;
    progress.value = 0;
    failure.value = t("{a}下载失败，请重新下载", names);
    status.value = "downloadFailed";
  }

  const button = computed(() => {
    if (status.value === "downloadFailed") return { label: t("重新下载"), press: download };
    if (status.value === "versionInfo") return { label: t("立即更新"), press: download };
    return { label: t("立即安装"), press: installOrRepeat };
  });

  usePushes(({ eventName, eventData }) => {
    // Outside a download a late push is ignored, so it cannot overwrite the final 100 or the 0
    // after a failure.
    if (eventName === "download/upgradePackage" && status.value === "downloading") {
      // The pushed number is ten times the percentage: 455 becomes 45.5.
      progress.value = eventData.process / 10;
    }
  });

  start();
  return { offer, status, progress, tip, button, isInstalling };
}
