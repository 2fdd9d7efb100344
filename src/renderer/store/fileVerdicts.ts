import type { DialogOptions } from "../../bridge/dialog.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { FileVerdict } from "../../common/codes/message.ts";
import { appHelper } from "../lib/appHelper.ts";
import { isUnsent } from "../lib/message/state.ts";
import { t } from "../lib/translator.ts";
import { useMessage } from "./modules/Message.ts";

/** What can be done after the safety check has found something in a file. */
interface Ways {
  resend: () => void;
  /** Downloads again, which also checks the file again. */
  download: () => void;
  /** Downloads the file in spite of a warning. */
  acceptDownload: () => void;
}

type Finding = "virus" | "dlp";

/** Prevents a second dialog while one is open. */
let isAsking = false;

/**
 * Answers whether the check has found something. If so, a dialog says what, and offers to go on if that is possible.
 */
export function handleCheckFile(message: PageMessage, ways: Ways): boolean {
  if (!message.checkFileResultType) return false;
  if (!isAsking) explain(message, ways);
  return true;
}

async function explain(message: PageMessage, { resend, download, acceptDownload }: Ways): Promise<void> {
  const isSending = isUnsent(message);
  const isWarning = message.checkFileResultType === FileVerdict.warning;
  for (const finding of findingsOf(message)) {
    const isVirus = finding === "virus";
    const question = isWarning ? warning(isVirus, isSending) : refusal(isVirus, isSending);
    if (!(await asks(question, () => showFinding(message, finding)))) return;
    if (!isWarning) break;
  }
  forget(message);
  if (isSending) resend();
  else if (isWarning) acceptDownload();
  else download();
}

/** A file can have both findings, and each has to be accepted. */
function findingsOf({ checkFileResultType, checkFileResultDetail }: PageMessage): Finding[] {
  const { virusState, dlpState } = checkFileResultDetail ?? {};
  const found: Finding[] = [];
  if (virusState === checkFileResultType) found.push("virus");
  if (dlpState === checkFileResultType || found.length === 0) found.push("dlp");
  return found;
}

type Question = Pick<DialogOptions, "message" | "buttons">;

function warning(isVirus: boolean, isSending: boolean): Question {
  if (isSending) {
    return {
      message: isVirus ? t("文件可能包含病毒，是否继续发送？") : t("文件可能包含敏感信息，是否继续发送？"),
      buttons: [t("取消"), t("继续发送")],
    };
  }
  return {
    message: isVirus ? t("文件可能包含病毒，是否继续下载？") : t("文件可能包含敏感信息，是否继续下载？"),
    buttons: [t("取消"), t("继续下载")],
  };
}

function refusal(isVirus: boolean, isSending: boolean): Question {
  if (isSending) {
    return {
      message: isVirus ? t("文件存在病毒，发送不成功") : t("文件存在敏感信息，发送不成功"),
      buttons: [t("取消"), t("重新发送")],
    };
  }
  return {
    message: isVirus ? t("文件存在病毒，下载不成功") : t("文件存在敏感信息，下载不成功"),
    buttons: [t("确定"), t("重新下载")],
  };
}

/** Answers whether the person wants to go on. */
function asks(question: Question, showMore: () => void): Promise<boolean> {
  isAsking = true;
  // The check mostly ends while its sender writes on.
  const more = { subMessage: t("查看详细信息"), showClose: true, partMount: true, isExpected: false };
  const options = { title: t("提示"), ...more, ...question };
  return new Promise((answer) =>
    appHelper.getContext().dialog.show(options, (result) => {
      if ("subMessageClick" in result) return showMore();
      isAsking = false;
      answer("index" in result && result.index === 1);
    }),
  );
}

function showFinding({ checkFileResultDetail, checkFileResultInfo = "" }: PageMessage, finding: Finding): void {
  const isVirus = finding === "virus";
  const text = isVirus ? checkFileResultDetail?.virusInfo : checkFileResultDetail?.dlpInfo;
  appHelper.getContext().dialog.show({
    title: isVirus ? t("文件存在的病毒信息") : t("文件存在的敏感信息"),
    message: text || checkFileResultInfo,
    showClose: true,
    isHideFooter: true,
    isFileCheckInfo: true,
    partMount: true,
  });
}

/** Deletes the result, because the file is checked again. */
function forget({ uniqid, messageId, conversationId }: PageMessage): void {
  const kvs = { checkFileResultType: 0, checkFileResultInfo: "", checkFileResultDetail: null, msgErrorStr: "" };
  useMessage().updateMsgKvsBroadcast({ uniqid, messageId, conversationId, kvs });
}
