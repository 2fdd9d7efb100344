/*
 * Offers messages for saving to the drive, checks the permission before a folder is chosen, and
 * then stores the message in that folder. Once allowed, the message goes into `messageForDrive`.
 * `saveInto` does not read that ref but takes message and folder as arguments, and turns each
 * answer into a text.
 */
import { shallowRef } from "vue";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { DocumentRefusal } from "../../common/codes/serverError.ts";
import { isExternalConv } from "../lib/conversation/rules.ts";
import { documentOf, judgePermissionAndJumpToPermission } from "../lib/drive/messages.ts";
import { isImageMsg, isNotaroMsg, isVideoMsg } from "../lib/message/kinds.ts";
import { getCurrConv } from "../lib/message/rights.ts";
import { reasonOf } from "../lib/reasonOf.ts";
import { requestInTime } from "../lib/requestInTime.ts";
import { t } from "../lib/translator.ts";
import { useCabora } from "./modules/Cabora.ts";

/** The message for which a folder of the drive is being chosen. */
export const messageForDrive = shallowRef<PageMessage>();

/** Messages from other companies cannot be saved to the drive. */
export function canSaveToDrive(message: PageMessage): boolean {
  // A message whose conversation is not found counts as internal, so only the store's setting
  // decides.
  const conversation = getCurrConv(message);
  return useCabora().shouldShowCaboraApp && !(conversation && isExternalConv(conversation));
}

/**
 * Compared by identity after the wait: if A is chosen, then B, and A's permission arrives last, A
 * is dropped and B stays.
 */
let latest: PageMessage | undefined;

export async function saveToDrive(message: PageMessage): Promise<void> {
  latest = message;
  const isAllowed = await judgePermissionAndJumpToPermission(message);
  // Meanwhile another message may have been chosen.
  if (isAllowed && latest === message) messageForDrive.value = message;
}

/**
 * Functions, so that each text is translated when it is needed and not when the module loads.
 */
const REFUSALS: Record<number, () => string> = {
  [DocumentRefusal.forbidden]: () => t("文档无权限"),
  [DocumentRefusal.deleted]: () => t("文档已被删除"),
  [DocumentRefusal.isThere]: () => t("已在Cabora中存在"),
};

/** Answers whether the message was saved, with a text for the person. */
export async function saveInto(
  { spaceId, folderId: fatherId }: { spaceId: string; folderId: string },
  message: PageMessage,
): Promise<{ isSaved: boolean; text: string }> {
  if (isNotaroMsg(message)) {
    const { documentId: docId = "", shareCode = "" } = documentOf(message) ?? {};
    const answer = await requestInTime("cabora/saveDocToCabora", { spaceId, fatherId, docId, shareCode });
    if (answer.code === 0) return { isSaved: true, text: t("添加成功") };
    // Codes without an entry above go on to `reasonOf`, with the general failure text.
    return { isSaved: false, text: REFUSALS[answer.code]?.() ?? reasonOf(answer, t("保存失败")) };
  }
  const { messageId } = message;
  const answer = await requestInTime("cabora/saveFileToCabora", {
    spaceId,
    fatherId,
    messageId,
    fileId: fileIn(message),
  });
  if (answer.code === 0) return { isSaved: true, text: t("保存成功") };
  return { isSaved: false, text: reasonOf(answer, t("保存失败")) };
}

function fileIn(message: PageMessage): string {
  const { videoId, url, fileId } = message;
  // The empty string replaces whatever the chosen kind lacks: a video without `videoId` does not
  // fall back to `fileId`.
  return (isVideoMsg(message) ? videoId : isImageMsg(message) ? url : fileId) ?? "";
}
