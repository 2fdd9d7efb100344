/*
 * Confirms with the person, checks through mayLeave that leaving is possible, then clears the
 * account and announces it. Control runs from signOut through leave to the optional removeFiles,
 * so no file is touched unless the account request has succeeded.
 */
import { ref } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { ask, toast } from "../../lib/appHelper.ts";
import { mayLeave } from "../../lib/closing.ts";
import { keptTexts } from "../../lib/keptTexts.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";

/** Signs out. The main window ends the session, which also closes this window. */
export function useSignOut() {
  const isLeaving = ref(false);

  async function signOut(): Promise<void> {
    if (isLeaving.value) return;
    const answer = await ask({
      type: "info",
      title: t("提示"),
      message: t("确认退出登录"),
      checkText: t("退出时清空存储到这台电脑的图片与文件"),
      buttons: [t("取消"), t("退出登录")],
    });
    // Index 1 is the second button. No answer, an answer without an index and index 0 stop here,
    // before mayLeave is asked.
    if (!answer || !("index" in answer) || answer.index !== 1 || !(await mayLeave({ clientEnds: false }))) return;
    isLeaving.value = true;
    await leave(answer.checked === true);
    isLeaving.value = false;
  }

  return { isLeaving, signOut };
}

async function leave(removesFiles: boolean): Promise<void> {
  const answer = await requestInTime("profile/clearAccountInfo");
  if (answer.code !== 0) return toast(reasonOf(answer, t("退出登录失败，请重试")));
  if (removesFiles) await removeFiles();
  // Goes last: removeFiles may still show a warning, and this message leads to the closing of the
  // window that shows it.
  ipcSend("logoutSuccess");
}

/** Pasted pictures that are in drafts, also in those of other people who use this client. */
const heldPictures = () =>
  keptTexts.all().flatMap((text) => [...text.matchAll(/\/screen_shot\/([^"/\\]+)/g)].map(([, name = ""]) => name));

async function removeFiles(): Promise<void> {
  const { code, data } = await request("message/removeReceivedFiles", { heldPictures: heldPictures() });
  // Code 0 alone isn't enough for silence: files listed in `left` were kept, and the person is
  // told which ones.
  if (code === 0 && data.left.length === 0) return;
  const message =
    code === 0
      ? t("以下文件在接收后有改动或无法删除，已保留：\n{a}", { a: data.left.join("\n") })
      : t("未能清空存储到这台电脑的图片与文件");
  await ask({ type: "warning", title: t("提示"), message, buttons: [t("确定")] });
}
