import type { OutgoingRecordItem } from "../../../../bridge/commands/message.ts";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { readablizeSimpleBytes } from "../../../../common/fileSize.ts";
import { LARGEST_OUTSIDE } from "../../../../common/limits.ts";
import type { Outgoing, Unsendable } from "../../../lib/content/outgoing.ts";
import {
  isDepartmentGroupConversation,
  isDepartmentGroupConversationClosed,
  isExternalConv,
  isSingleConversation,
} from "../../../lib/conversation/rules.ts";
import { tooLargeOutside } from "../../../lib/message/forwarding.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../User.ts";

/** Why something is not sent, as a line in the chat. */
export interface Objection {
  text: string;
  /** The line is stored with the chat. Others disappear when the chat is left. */
  isSaved?: boolean;
}

/** Reasons that the page can check itself. The engine may refuse for others. */
export async function objectionToWriting(conversation?: ConversationRecord): Promise<Objection | undefined> {
  if (isDepartmentGroupConversation(conversation) && isDepartmentGroupConversationClosed(conversation)) {
    return { text: t("部门群已关闭") };
  }
  if (!isSingleConversation(conversation)) return undefined;
  if (isExternalConv(conversation) && !(await $permission.isExternalPermissionOpened())) {
    return { text: t("无外部联系人权限，无法发送消息，如需权限请联系管理员") };
  }
  const peer = conversation?.memberList?.find(({ userId }) => userId !== useUser().currUserInfo.userId);
  return peer?.isUserDeleted ? { text: t("对方已离职，无法发送消息") } : undefined;
}

/** Checks the limits for files, which are lower for other companies. Files of the drive cannot be sent there. */
export async function objectionToSending(
  message: Outgoing | Unsendable,
  isOutside: boolean,
): Promise<Objection | undefined> {
  if (message === "gone") return { text: t("文件不存在，请重新选择") };
  if (message === "unreadable") return { text: t("图片无法读取，请重新选择，或作为文件发送") };
  const items = "forward" in message ? message.forward.forwardMessages : [message];
  if (isOutside && items.some(isOfDrive)) return { text: t("Cabora消息暂不支持发送到外部聊天") };
  if ("cabora" in message) return objectionToFile(message.cabora.size);
  if ("forward" in message || "file" in message) {
    const text = isOutside && items.map(objectionOutside).find(Boolean);
    if (text) return { text, isSaved: true };
  }
  if (!("file" in message)) return undefined;
  const { name, size, isFolder } = message.file;
  if (size > 0) return objectionToFile(size);
  const text = isFolder ? t("{a}是一个空文件夹，不能发送", { a: name }) : t("{a}是一个空文件，不能发送", { a: name });
  return { text };
}

/** The file's address opens it for everybody who has the address. */
const isOfDrive = (item: Outgoing | OutgoingRecordItem): boolean =>
  "forwardMessages" in item ? item.forwardMessages.some(isOfDrive) : "cabora" in item || "notaro" in item;

function objectionOutside(item: Outgoing | OutgoingRecordItem): string | undefined {
  if ("file" in item && item.file.size > LARGEST_OUTSIDE.file) return tooLargeOutside("file");
  if ("video" in item && Number(item.video.size) > LARGEST_OUTSIDE.video) return tooLargeOutside("video");
  return "forwardMessages" in item ? item.forwardMessages.map(objectionOutside).find(Boolean) : undefined;
}

async function objectionToFile(size: number): Promise<Objection | undefined> {
  const most = await useUser().getCorpMaxTransferFileSize(); // asked each time, for it can change
  return size > most ? { text: t("最大可发送文件大小{a}", { a: readablizeSimpleBytes(most) }) } : undefined;
}
