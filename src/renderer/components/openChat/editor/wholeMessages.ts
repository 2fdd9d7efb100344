import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { Piece } from "../../../lib/content/content.ts";
import { picturePiece } from "../../../lib/content/embeds.ts";
import { piecesOfMessage } from "../../../lib/content/ofMessage.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { relativeToAbsolute } from "../../../lib/filePathUtil.ts";
import { isCaboraFileMsg, isImageMsg, isNotaroMsg } from "../../../lib/message/kinds.ts";
import { presentFile } from "../../../lib/messageAccess/files.ts";
import { fullPicture } from "../../../lib/messageAccess/pictures.ts";
import { withoutRecalled } from "../../../lib/messageAccess/recalled.ts";
import { withWholeRecords } from "../../../lib/messageAccess/wholeRecords.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { $dialog } from "../../dialog/dialog.ts";

/** Makes content for the text box of a message that was dropped or chosen. A dialog says so if it cannot be sent. */
export async function piecesOfWhole(given: Partial<PageMessage>): Promise<Piece[]> {
  const present = await unlessRecalled(given);
  if (!present) return [];
  const message = await withWholeRecords(present);
  if (!message) return refuse(t("消息不存在"), t("我知道了"));
  if (isExternalConv(useMessage().currentConversation) && (isNotaroMsg(message) || isCaboraFileMsg(message))) {
    return refuse(t("Cabora消息暂不支持发送到外部聊天"), t("确认"));
  }
  if (message.isFileExpired && !(await presentFile(message))) {
    return refuse(t("文件已过期或已被清理"), t("我知道了"));
  }
  // The file of an own message can be in a folder that pages cannot read.
  const picture = isImageMsg(message) && relativeToAbsolute(await fullPicture(message));
  if (picture) return [picturePiece(await ipcInvoke("keep_picture", picture))];
  return piecesOfMessage(message, currentViewer());
}

/** Nothing, and a dialog says so, if the message was recalled after somebody had taken it up. */
export async function unlessRecalled<Message extends Partial<PageMessage>>(
  given: Message,
): Promise<Message | undefined> {
  const present = await withoutRecalled(given);
  if (!present) refuse(t("此消息已被撤回"), t("我知道了"));
  return present;
}

function refuse(message: string, button: string): [] {
  $dialog.show({ title: t("提示"), message, buttons: [button] });
  return [];
}
