import { shallowRef } from "vue";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { DocumentRefusal } from "../../common/codes/serverError.ts";
import { isExternalConv } from "../lib/conversation/rules.ts";
import { caboraIpc } from "../lib/drive/caboraIpc.ts";
import { documentOf, judgePermissionAndJumpToPermission } from "../lib/drive/messages.ts";
import { isImageMsg, isNotaroMsg, isVideoMsg } from "../lib/message/kinds.ts";
import { getCurrConv } from "../lib/message/rights.ts";
import { t } from "../lib/translator.ts";
import { useCabora } from "./modules/Cabora.ts";

/** Somebody chooses a place for it, over this page. */
export const messageForDrive = shallowRef<PageMessage>();

/** What people outside have said stays out of the drive. */
export function canSaveToDrive(message: PageMessage): boolean {
  const conversation = getCurrConv(message);
  return useCabora().shouldShowCaboraApp && !(conversation && isExternalConv(conversation));
}

export async function saveToDrive(message: PageMessage): Promise<void> {
  if (await judgePermissionAndJumpToPermission(message)) messageForDrive.value = message;
}

const REFUSALS: Record<number, () => string> = {
  [DocumentRefusal.forbidden]: () => t("文档无权限"),
  [DocumentRefusal.deleted]: () => t("文档已被删除"),
  [DocumentRefusal.isThere]: () => t("已在Cabora中存在"),
};

/** What to tell the person, and whether it lies there now. */
export async function saveInto(
  { spaceId, folderId }: { spaceId: string; folderId: string },
  message: PageMessage,
): Promise<{ isSaved: boolean; text: string }> {
  if (isNotaroMsg(message)) {
    const { documentId = "", shareCode = "" } = documentOf(message) ?? {};
    const { code } = await caboraIpc.saveDocToCabora(spaceId, folderId, documentId, shareCode);
    const isSaved = code === 0;
    return { isSaved, text: isSaved ? t("添加成功") : (REFUSALS[code]?.() ?? t("保存失败")) };
  }
  const answer = await caboraIpc.saveFileToCabora(spaceId, folderId, message.messageId, fileIn(message));
  const isSaved = answer.code === 0;
  return { isSaved, text: isSaved ? t("保存成功") : answer.message || t("保存失败") };
}

function fileIn(message: PageMessage): string {
  const { videoId, url, fileId } = message;
  return (isVideoMsg(message) ? videoId : isImageMsg(message) ? url : fileId) ?? "";
}
