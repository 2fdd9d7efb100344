/*
 * Adds an external contact in two steps: a check with the server, then either a direct request or
 * a form in which the person writes an application. Server codes are turned into permission codes
 * on the way back, together with a text and a flag that tells whether going on still makes sense.
 * Failures of either step pass through one function that explains them and hands the result on
 * unchanged. The form opens in this page, the main window or a window of its own, depending on the
 * space.
 */
import type { DialogOptions, DialogResult } from "../../../bridge/dialog.ts";
import type { AddResult, ContactRequest } from "../../../bridge/permissionWindows.ts";
import { SERVER_ERROR, UNREACHABLE } from "../../../common/codes/serverError.ts";
import { ContactSource, ExternalOperateType } from "../../../common/codes/user.ts";
import { inTime } from "../../../common/inTime.ts";
import { askInOwnWindow } from "../askingWindows.ts";
import { requestInTime } from "../requestInTime.ts";
import { t } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { windowManager } from "../windowManager.ts";
import { queryIsOnlyOtherSideFriend } from "./cloud.ts";
import { CODE, type Code, getMessageByCode } from "./constant.ts";
import { askHere, askInMain, boundsInMiddle, placeFor } from "./dialogs.ts";
import { showPermissionDialog, showPermissionToast } from "./util.ts";

export const CONTACT_DIALOG_SIZE = { width: 426, height: 220 };

/** Codes for a person who does not want to be added this way. Servers of different versions use different ones. */
const FORBIDDEN: number[] = [
  SERVER_ERROR.KAddForbidden,
  SERVER_ERROR.KAddForbiddenFromCard,
  SERVER_ERROR.KAddForbiddenFromRoom,
];
const forbiddenFrom: Partial<Record<number, Code>> = {
  [ContactSource.card]: CODE.addFailedByCard,
  [ContactSource.group]: CODE.addFailedByRoom,
  [ContactSource.search]: CODE.addFailedBySearch,
  [ContactSource.singleChat]: CODE.addFailedBySingle,
};

/**
 * Adds somebody from another company as a contact, or sends an application if they want one. A refusal has been
 * explained, except for an expired authorisation.
 */
export async function addContact(request: ContactRequest): Promise<AddResult> {
  const known = await operate(request, "check");
  if (known.code === CODE.success && !known.isStranger) {
    showPermissionToast(t("已添加"));
    return { code: CODE.success };
  }
  // A failed check ends here unless retryAdd is set. A forbidden source, for example, is explained
  // after this single request, and nothing is sent.
  if (known.code !== CODE.success && !known.retryAdd) return explain(known);
  return explain((await needsWords(known, request)) ? await writeRequest(request) : await operate(request, "add"));
}

async function needsWords({ code }: AddResult, { userId }: ContactRequest): Promise<boolean> {
  if (code === CODE.success) return false;
  // Words are needed if the server wants them or there is no userId to ask about. Otherwise they
  // are spared only when the other side still has this person as a contact.
  return code === CODE.addNeedVerify || !userId || !(await queryIsOnlyOtherSideFriend(userId));
}

/** Lets the person write a few words for the application. */
export async function writeRequest(request: ContactRequest): Promise<AddResult> {
  // A form that was closed together with all other dialogs answers nothing. That counts as
  // cancelled, which explain passes over in silence.
  return (await writeInPlace(request)) ?? { code: CODE.addCanceled };
}

async function writeInPlace(request: ContactRequest): Promise<AddResult | undefined> {
  // With the margin of 100 that placeFor keeps, a page below 526 by 320 is too small for the form.
  // Without a display its default of 1 applies, which never leads to "own".
  switch (await placeFor(CONTACT_DIALOG_SIZE, request.display)) {
    case "here":
      return askHere("showContactAddDialog", request);
    case "main":
      // Display 1 keeps placeFor from choosing a separate window.
      return askInMain("showContactAddDialog", { ...request, display: 1 });
    case "own": {
      const bounds = await boundsInMiddle(CONTACT_DIALOG_SIZE, request.parentId);
      return askInOwnWindow("showContactAddDialog", (place) =>
        windowManager.showContactAddWin({ ...request, ...place, bounds }),
      );
    }
  }
}

export async function operate(request: ContactRequest, what: "check" | "add"): Promise<AddResult> {
  const { userId, openId, senderUserId, conversationId, reason, from } = request;
  // A lookup that finds nobody leaves this undefined, and the request is sent all the same.
  const corpanyId = request.corpanyId ?? (userId && (await inTime(userPool.getByUserId(userId)))?.corpanyId);
  const operateType = what === "add" ? ExternalOperateType.kAdd : ExternalOperateType.kCheckContact;
  const ask = (addSource?: number) =>
    requestInTime("profile/operateExternalUserOrApply", {
      userId,
      openId,
      corpanyId,
      senderUserId,
      conversationId,
      reason,
      operateType,
      addSource,
    });
  // Must be asked before the request is sent, because a successful add can change the answer. It
  // only decides between the two toasts below.
  const isBackAgain = what === "add" && userId && (await queryIsOnlyOtherSideFriend(userId));
  let answer = await ask(from);
  // One more try with another source, for adding only. A refusal of the second try is still worded
  // by the original source.
  if (what === "add" && answer.code === SERVER_ERROR.QZErrInvalidAddFriendSource) {
    answer = await ask(ContactSource.new);
  }
  const { code, data } = answer;
  if (code === 0 && what === "check") return { code: CODE.success, isStranger: data.isStranger };
  if (code === 0) {
    showPermissionToast(isBackAgain ? t("已添加") : t("已发送"));
    return { code: CODE.success };
  }
  // In a check this is no refusal: retryAdd lets addContact go on to the form.
  if (what === "check" && code === SERVER_ERROR.KAddNeedVerify) return { code: CODE.addNeedVerify, retryAdd: true };
  return refusalOf(code, textIn(data), from);
}

function refusalOf(serverCode: number, text: string | undefined, from = 0): AddResult {
  // Without a message, since explain stays silent here and the renewal is left to the caller.
  if (serverCode === SERVER_ERROR.QZErrQZMVNeedRefreshToken) return { code: CODE.authExpired };
  const isForbidden = FORBIDDEN.includes(serverCode);
  const code = codeOf(serverCode, isForbidden ? forbiddenFrom[from] : undefined);
  // Going on is allowed only after an unexplained failure: a text from the server, a forbidden
  // source or a missing answer ends the attempt.
  const retryAdd = !text && !isForbidden && code !== CODE.noAnswer;
  return { code, message: getMessageByCode(code, text), retryAdd };
}

function codeOf(serverCode: number, forbidden: Code | undefined): Code {
  if (serverCode === UNREACHABLE) return CODE.noAnswer;
  // The missing real name goes before a forbidden source, and a source without a code of its own
  // falls back to addFailed.
  return serverCode === SERVER_ERROR.KAddNeedVerifyRealName ? CODE.unRealName : (forbidden ?? CODE.addFailed);
}

/** Depending on the version, the text is the data itself or a field of it. */
function textIn(data: unknown): string | undefined {
  if (typeof data === "string") return data;
  const message = typeof data === "object" && data && "message" in data ? data.message : undefined;
  return typeof message === "string" ? message : undefined;
}

async function explain(result: AddResult): Promise<AddResult> {
  const { code, message } = result;
  const isSilent: Code[] = [CODE.success, CODE.authExpired, CODE.addCanceled];
  if (code === CODE.unRealName) {
    const answer = await ask({ title: t("添加前需实名认证"), message, buttons: [t("取消"), t("确认")] });
    // Index 1 is the second button, 确认. A result without an index counts as a no.
    if ("index" in answer && answer.index === 1) windowManager.showVerifyRealNameWin();
  } else if (!isSilent.includes(code)) {
    await ask({ message, buttons: [t("确定")] });
  }
  return result;
}

const ask = (options: DialogOptions) => new Promise<DialogResult>((resolve) => showPermissionDialog(options, resolve));
