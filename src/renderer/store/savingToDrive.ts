import { shallowRef } from "vue";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { DocumentRefusal } from "../../common/codes/serverError.ts";
import { isExternalConv } from "../lib/conversation/rules.ts";
import { documentOf, judgePermissionAndJumpToPermission } from "../lib/drive/messages.ts";
import { isImageMsg, isNotaroMsg, isVideoMsg } from "../lib/message/kinds.ts";
import { getCurrConv } from "../lib/message/rights.ts";
import { reasonOf, requestInTime } from "../lib/requestInTime.ts";
import { t } from "../lib/translator.ts";
import { useCabora } from "./modules/Cabora.ts";

/** Somebody chooses a place for it, over this page. */
export const messageForDrive = shallowRef<PageMessage>();

/** What people outside have said stays out of the drive. */
export function canSaveToDrive(message: PageMessage): boolean {
  const conversation = getCurrConv(message);
  return useCabora().shouldShowCaboraApp && !(conversation && isExternalConv(conversation));
}

let latest: PageMessage | undefined;

export async function saveToDrive(message: PageMessage): Promise<void> {
  latest = message;
  const isAllowed = await judgePermissionAndJumpToPermission(message);
  // The right of another one that was chosen before may be known only now.
  if (isAllowed && latest === message) messageForDrive.value = message;
}

const REFUSALS: Record<number, () => string> = {
  [DocumentRefusal.forbidden]: () => t("文档无权限"),
  [DocumentRefusal.deleted]: () => t("文档已被删除"),
  [DocumentRefusal.isThere]: () => t("已在Cabora中存在"),
};

/** What to tell the person, and whether it lies there now. */
export async function saveInto(
  { spaceId, folderId: fatherId }: { spaceId: string; folderId: string },
  message: PageMessage,
): Promise<{ isSaved: boolean; text: string }> {
  if (isNotaroMsg(message)) {
    const { documentId: docId = "", shareCode = "" } = documentOf(message) ?? {};
    const answer = await requestInTime("cabora/saveDocToCabora", { spaceId, fatherId, docId, shareCode });
    if (answer.code === 0) return { isSaved: true, text: t("添加成功") };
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
  return (isVideoMsg(message) ? videoId : isImageMsg(message) ? url : fileId) ?? "";
}
