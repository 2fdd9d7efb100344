import type { Leaving } from "../bridge/hostRequests.ts";
import { i18n } from "../common/translator.ts";
import type { ShellWebViews, ShellWindow } from "../shell/types.ts";
import type { AskInWindow } from "./dialogWindow.ts";
import type { RequestTable } from "./requestTable.ts";
import { tellingWindows } from "./tellingWindows.ts";

/** A page that hangs for this long is not asked for, because its content can no longer be saved anyway. */
const HANGS_AFTER_MS = 2000;
const LEAVES = 0;
const LONGEST_TITLE = 40;

export type MayLeave = () => Promise<boolean>;

interface Work {
  /** The window of the running call or remote session, or the main window if that has none. Nothing without a call. */
  callWindow(): ShellWindow | undefined;
  /** The window in which to ask about files that are still being sent. Nothing without any. */
  sendingWindow(): Promise<ShellWindow | undefined>;
}

/**
 * Asks the person before the client or the session ends if a call would end or something written would be lost. Our own
 * pages report unsaved content themselves; foreign pages are checked. Answers whether the client may end.
 */
export function serveUnsavedWork(
  table: RequestTable,
  ask: AskInWindow,
  webViews: Pick<ShellWebViews, "unsaved">,
  { callWindow, sendingWindow }: Work,
): MayLeave {
  const holders = tellingWindows();
  let asking: Promise<boolean> | undefined;

  async function askAll({ clientEnds, reason }: Leaving): Promise<boolean> {
    async function agrees(
      window: ShellWindow,
      question: string,
      buttons = [i18n.t("放弃内容"), i18n.t("继续编辑")],
      // Without an answer the window has closed meanwhile, and its content is lost already.
      ifUnanswered = true,
    ): Promise<boolean> {
      // The client gives a reason only for what nobody has asked for.
      if (reason) window.showInactive();
      else window.present();
      const message = reason ? `${reason}\n${question}` : question;
      const isExpected = reason === undefined;
      const answer = await ask(window, { type: "warning", title: i18n.t("提示"), message, buttons, isExpected });
      return answer ? "index" in answer && answer.index === LEAVES : ifUnanswered;
    }

    const inCall = callWindow();
    const answers = [i18n.t("结束"), i18n.t("取消")];
    const question = i18n.t("你还在通话中，离开后通话将结束。");
    // When the other one hangs up meanwhile, nobody has agreed to anything.
    if (inCall && !(await agrees(inCall, question, answers, reason !== undefined))) return false;
    const sending = clientEnds && (await sendingWindow()); // after signing out they are sent all the same
    const choices = [i18n.t("放弃发送"), i18n.t("等待发送完成")];
    if (sending && !(await agrees(sending, i18n.t("文件还在发送中，离开后对方将收不到。"), choices))) return false;
    for (const window of holders.windows) {
      if (!(await window.isResponding(HANGS_AFTER_MS))) continue;
      if (!(await agrees(window, i18n.t("这里有尚未保存的内容，离开后将丢失。")))) return false;
    }
    for (const { window, title } of await webViews.unsaved()) {
      // The title names the page, because it may be hidden behind another one.
      const a = title.length > LONGEST_TITLE ? `${title.slice(0, LONGEST_TITLE)}…` : title;
      if (!(await agrees(window, i18n.t("网页“{a}”中填写的内容可能尚未保存，离开后将丢失。", { a })))) return false;
    }
    return true;
  }

  const mayLeave = (leaving: Leaving) => {
    asking ??= askAll(leaving).finally(() => {
      asking = undefined;
    });
    return asking;
  };

  table.listen({ hasUnsaved: holders.hear });
  table.answer({ may_leave: (_, leaving) => mayLeave(leaving) });
  return () => mayLeave({ clientEnds: true });
}
