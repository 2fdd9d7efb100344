import { onBeforeUnmount, reactive, watch } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { Obstacle } from "../../../common/codes/signIn.ts";
import { dialogBox } from "../../components/dialogWindow/dialogBox.ts";
import { fileInLocal } from "../../lib/filePathUtil.ts";
import { openWebPage } from "../../lib/help.ts";
import { usePushes } from "../../lib/listening.ts";
import { localPicture } from "../../lib/localPicture.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";

interface PhoneSignIn {
  /**
   * A known person is offered, or being asked for on their phone. A code is on its way, shown, or cannot be had. It was
   * scanned and waits for a yes. The engine has let somebody in.
   */
  step: "known" | "asking" | "loading" | "code" | "offline" | "scanned" | "done";
  picture: string;
  name: string;
  avatar: string;
  errMsg: string;
}

/** Somebody signs in by their phone. `mayKnow`: whoever did so last need not scan anything. */
export function usePhoneSignIn(mayKnow: boolean, enter: (userId: UserId) => void) {
  const user = useUser();
  const page = reactive<PhoneSignIn>({ step: "loading", picture: "", name: "", avatar: "", errMsg: "" });
  /** What the engine waits for. */
  let taskId: number | undefined;
  let isLeft = false;

  async function start(): Promise<void> {
    const known = mayKnow ? await requestInTime("profile/canAutoQrcodeLogin", {}) : undefined;
    if (known?.code !== 0 || !known.data.canAutoQrcodeLogin) return showCode();
    page.name = known.data.userName;
    page.avatar = fileInLocal(known.data.userAvatarPath) ?? "";
    page.step = "known";
  }

  async function showCode(): Promise<void> {
    page.step = user.isNetWorkUnavailable ? "offline" : "loading";
    if (page.step === "offline") return;
    const { code, data, message } = await requestInTime("profile/login", { loginType: "qrcode" });
    awaitTask(data?.taskId);
    if (code !== 0) {
      page.errMsg = code === UNREACHABLE ? "" : (message ?? "");
      page.step = "offline";
    }
  }

  /** Whoever goes on to another way before the answer has come is not signed in by this one any more. */
  function awaitTask(id: number | undefined): void {
    taskId = id;
    if (isLeft) abortTask();
  }

  function abortTask(): void {
    if (taskId !== undefined) request("utils/abortTask", { taskId });
  }

  /** On the phone that was used last. */
  async function askPhone(): Promise<void> {
    if (page.step !== "known") return;
    page.step = "asking";
    page.errMsg = "";
    const { code, data } = await requestInTime("profile/autoQrcodeLogin", {});
    awaitTask(data?.taskId);
    if (page.step !== "asking") return; // the phone was quicker
    if (code === 0) page.step = "scanned";
    else await showCode();
  }

  /** Nobody is signed in who has not just agreed to it, nor will be at the next start. */
  async function backToCode(): Promise<void> {
    request("profile/logout");
    page.avatar = "";
    await showCode();
  }

  async function finish({ code, loginUserId, data = {} }: Pushes["profile/finishLogining"]): Promise<void> {
    // A sign-in by password may end late: it was given up for this one.
    if (page.step !== "scanned" && page.step !== "asking") return backToCode();
    if (!code && loginUserId) {
      page.step = "done";
      taskId = undefined;
      return enter(loginUserId);
    }
    const { message = "", title, content, url } = data;
    if (code === Obstacle.tooOld) {
      dialogBox.show({ title, message: content || message, buttons: [t("取消"), t("立即更新")] }, (result) => {
        if ("index" in result && result.index === 1) openWebPage(url);
      });
    } else page.errMsg = message;
    await backToCode();
  }

  function failDownload({ code, data }: Pushes["profile/qrcodeDownloadFail"]): void {
    if (code === UNREACHABLE) {
      page.step = "offline";
      return;
    }
    if (data?.message) dialogBox.show({ message: data.message, buttons: [t("确定")] });
    showCode();
  }

  usePushes(({ eventName, eventData }: AnyPush) => {
    if (page.step === "done") return;
    switch (eventName) {
      case "profile/qrcodeLogin":
        if (!eventData.code && eventData.imagePath) {
          page.picture = localPicture(fileInLocal(eventData.imagePath)) ?? "";
          page.step = "code";
        } else if (page.step !== "loading") backToCode();
        break;
      case "profile/qrcodeDownloadFail":
        failDownload(eventData);
        break;
      case "profile/qrcodeCheck":
        page.errMsg = "";
        page.name = eventData.userName;
        page.avatar = "";
        page.step = "scanned";
        break;
      case "profile/qrcodeCheckAvator":
        page.avatar = fileInLocal(eventData.imagePath) ?? "";
        break;
      case "profile/qrcodeRefuse":
        showCode();
        break;
      case "profile/refreshLoginQrcode":
        if (page.step !== "known" && page.step !== "asking") showCode();
        break;
      case "profile/finishLogining":
        finish(eventData);
        break;
    }
  });

  watch(
    () => user.isNetWorkUnavailable,
    (isAway) => {
      if (isAway && (page.step === "loading" || page.step === "code")) page.step = "offline";
      else if (!isAway && page.step === "offline") {
        // The engine brings a new code by itself, if it has ever been asked for one.
        if (taskId === undefined) showCode();
        else page.step = "loading";
      }
    },
  );

  onBeforeUnmount(() => {
    isLeft = true;
    abortTask();
  });
  start();

  return { page, showCode, askPhone, backToCode };
}
