import type { PageForwardedMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import type { ChatSelection } from "../../../bridge/selectors.ts";
import { LARGEST_PICTURE_OUTSIDE } from "../../../common/limits.ts";
import { isForwardMsg, isImageMsg } from "../../lib/message/kinds.ts";
import { formatMsgItem } from "../../lib/message/records.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { t } from "../../lib/translator.ts";

/** The target of a message. */
export interface MessageTarget {
  /** People of other companies are in the chat. */
  isOutside: boolean;
  /** A single person of another company. */
  isOutsidePerson?: boolean;
  /** A group of the own organisation, which may not exist yet. */
  isInsideGroup: boolean;
}

/** Why nothing can be sent there; nothing when it can. */
export async function objectionTo(
  { isOutside, isOutsidePerson, isInsideGroup }: MessageTarget,
  pickerType?: NonNullable<ChatSelection["option"]>["pickerType"],
  messages: readonly PageMessage[] = [],
): Promise<string | undefined> {
  if (pickerType === "meetingInviteType" && isInsideGroup) return t("暂不支持分享到内部群聊");
  if (isOutsidePerson && !(await $permission.isExternalPermissionOpened())) {
    return t("无外部联系人权限，无法转发到外部单聊，如需权限请联系管理员");
  }
  if (!isOutside) return undefined;
  if (pickerType === "notaroType") return t("暂不支持选择外部联系人");
  const a = LARGEST_PICTURE_OUTSIDE.forwarded / 1_000_000;
  return messages.some(isTooLarge) ? t("外部沟通时，仅支持转发不大于{a}M的图片", { a }) : undefined;
}

/** Also checks pictures inside a record. */
function isTooLarge(given: PageForwardedMessage): boolean {
  const message = given.contentType === undefined ? formatMsgItem(given) : given;
  if (isForwardMsg(message)) return message.forwardMessage?.messages.some(isTooLarge) ?? false;
  return isImageMsg(message) && (message.size ?? 0) >= LARGEST_PICTURE_OUTSIDE.forwarded;
}
