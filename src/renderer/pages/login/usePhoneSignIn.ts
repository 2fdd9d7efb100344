import { onBeforeUnmount, type Ref, reactive, watch } from "vue";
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
   * "known": offers the last person. "asking": waits for that person's phone. "loading", "code", "offline": a code is
   * being loaded, is shown, or could not be loaded. "scanned": waits for the confirmation. "done": the engine has
   * signed this person in, and the frame is being opened.
   */
  step: "known" | "asking" | "loading" | "code" | "offline" | "scanned" | "done";
  picture: string;
  userId: UserId | "";
  name: string;
  avatar: string;
}

/**
 * Signs in by phone. `mayKnow`: the person who did so last does not have to scan a code. `errMsg` also tells why
 * `enter` has failed.
 */
export function usePhoneSignIn(mayKnow: boolean, errMsg: Ref<string>, enter: (userId: UserId) => void) {
  const user = useUser();
  const page = reactive<PhoneSignIn>({ step: "loading", picture: "", userId: "", name: "", avatar: "" });
  /** The engine's task that waits for the phone. */
  let taskId: number | undefined;
  let isLeft = false;

  async function start(): Promise<void> {
    const known = mayKnow ? await requestInTime("profile/canAutoQrcodeLogin", {}) : undefined;
    if (known?.code !== 0 || !known.data.canAutoQrcodeLogin) return showCode();
    page.userId = known.data.userId;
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
      errMsg.value = code === UNREACHABLE ? "" : (message ?? "");
      page.step = "offline";
    }
  }

  /** Cancels a task whose id arrives after the person has chosen another way to sign in. */
  function awaitTask(id: number | undefined): void {
    taskId = id;
    if (isLeft) abortTask();
  }

  function abortTask(): void {
    if (taskId !== undefined) request("utils/abortTask", { taskId });
  }

  /** Asks for a confirmation on the phone that was used last. */
  async function askPhone(): Promise<void> {
    if (page.step !== "known") return;
    page.step = "asking";
    errMsg.value = "";
    const { code, data } = await requestInTime("profile/autoQrcodeLogin", {});
    awaitTask(data?.taskId);
    if (page.step !== "asking") return; // the phone has already answered
    if (code === 0) page.step = "scanned";
    else await showCode();
  }

  /** Cancels the sign-in, so that nobody is signed in without having confirmed it, now or at the next start. */
  async function backToCode(): Promise<void> {
    request("profile/logout");
    page.avatar = "";
    await showCode();
  }

  async function finish({ code, loginUserId, data = {} }: Pushes["profile/finishLogining"]): Promise<void> {
    // A sign-in by password may end late, after the person has changed to this one.
    if (page.step !== "scanned" && page.step !== "asking") return backToCode();
    if (!code && loginUserId) {
      page.step = "done";
      errMsg.value = "";
      taskId = undefined;
      return enter(loginUserId);
    }
    const { message = "", title, content, url } = data;
    if (code === Obstacle.tooOld) {
      dialogBox.show({ title, message: content || message, buttons: [t("取消"), t("立即更新")] }, (result) => {
        if ("index" in result && result.index === 1) openWebPage(url);
      });
    } else errMsg.value = message;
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
        errMsg.value = "";
        page.userId = eventData.userId;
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

  watch(errMsg, (reason) => {
    if (reason && page.step === "done") showCode();
  });
  watch(
    () => user.isNetWorkUnavailable,
    (isAway) => {
      if (isAway && (page.step === "loading" || page.step === "code")) page.step = "offline";
      else if (!isAway && page.step === "offline") {
        // The engine renews codes by itself, but the first one has to be requested.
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
