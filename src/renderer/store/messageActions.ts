import { request } from "../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { FavoriteMessage, PageMessage } from "../../bridge/pageMessage.ts";
import { MessageSource } from "../../common/codes/message.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { inTime } from "../../common/inTime.ts";
import { LARGEST_STICKER, MB, minutesToRecall } from "../../common/limits.ts";
import { agrees, ask, toast } from "../lib/appHelper.ts";
import { copyText } from "../lib/clipboard.ts";
import { isCurrConvOuter, isExternalConv, isSelfConversation } from "../lib/conversation/rules.ts";
import { relativeToAbsolute } from "../lib/filePathUtil.ts";
import { collectedAs } from "../lib/message/keeping.ts";
import { getCurrConv } from "../lib/message/rights.ts";
import { isSendFail } from "../lib/message/state.ts";
import { fullPicture } from "../lib/messageAccess/pictures.ts";
import { explainRefusal, reasonOf } from "../lib/reasonOf.ts";
import { getSwitch } from "../lib/switches.ts";
import { t, tc } from "../lib/translator.ts";
import { getItem, setItem } from "../lib/userSetting.ts";
import { tellExpired } from "./fileActions.ts";
import { useMessage } from "./modules/Message.ts";
import { useUser } from "./modules/User.ts";

/* Actions for a message itself. Those for its file are in `fileActions.ts`. */

/** The menu opens only after the answer, and the person waits for the menu. */
const MENU_WAITS_MS = 1000;

/** Whether its sender can recall it. While that is not known, it can only be deleted. */
export async function canRecallMsg(message: PageMessage): Promise<boolean> {
  const { userId } = useUser().currUserInfo;
  if (userId && isSelfConversation(getCurrConv(message), userId)) return false;
  const asked = request("message/isMessageCanRevoke", { messageId: message.messageId });
  const answer = await inTime(asked, MENU_WAITS_MS);
  return answer?.code === 0 && answer.data.isMessageCanRevoke;
}

const FRESH_FOR_S = 300;
const FRESH_OUTSIDE_FOR_S = 120;

/** Whether this person has written it so recently that they may still correct it. */
export function isJustWritten(message: PageMessage, now = Date.now()): boolean {
  if (!message.isSelf || isSendFail(message)) return false;
  return now / 1000 - message.sendTime <= (isCurrConvOuter(getCurrConv(message)) ? FRESH_OUTSIDE_FOR_S : FRESH_FOR_S);
}

/** The first time, people are told for how long a message can be recalled. */
export async function recallMsg(message: PageMessage): Promise<void> {
  if (!(await getItem("isRevokeFuncUsed"))) {
    await ask({ message: await recallAdvice(message), buttons: [t("我知道了")] });
    setItem("isRevokeFuncUsed", true);
  }
  await useMessage().revokeMessage(message);
}

async function recallAdvice(message: PageMessage): Promise<string> {
  const isOutside = isExternalConv(getCurrConv(message));
  const minutes = minutesToRecall(await getSwitch(FeatureSwitchKey.revokeTimeSetting), isOutside);
  const a = minutes < 60 ? tc("{a}分钟", minutes) : tc("{a}小时", minutes / 60);
  return isOutside
    ? t("和外部联系人聊天，你可以撤回{a}内发送的消息", { a })
    : t("你可以撤回{a}内发送的消息(部分旧版本不支持此功能)", { a });
}

export async function deleteMsg(message: PageMessage): Promise<void> {
  const isWanted = await agrees({ message: tc("是否删除该消息?", 1), buttons: [t("取消"), t("删除")] });
  if (isWanted) await explainRefusal(useMessage().deleteMessages([message]), t("操作失败，请重试！"));
}

export async function favoriteMsg(message: PageMessage, source: MessageSource = MessageSource.main): Promise<void> {
  if (isExternalConv(getCurrConv(message))) {
    await ask({ title: t("提示"), message: t("暂不支持外部聊天消息收藏"), buttons: [t("确定")] });
    return;
  }
  const answer = await useMessage().collectMessages(collectedAs([message]));
  if (answer.code !== 0) toast(reasonOf(answer, t("收藏失败")));
  // The chat shows the result beside the message, other lists need a toast.
  else if (source === MessageSource.main)
    useMessage().setFavoriteMsg({ msg: message, type: "favorite", msgStr: t("已收藏") });
  else toast(t("已收藏"));
}

/** Removes a favourite from the list of favourites. */
export async function unFavoriteMsg({ collectionId }: Partial<FavoriteMessage>): Promise<void> {
  if (!collectionId) return;
  const answer = await useMessage().removeFavoriteMessage(collectionId);
  if (answer.code !== 0) toast(reasonOf(answer, t("操作失败，请重试！")));
}

/** Copies ids of the message, for finding it in logs and stores. */
export async function copyNames(message: PageMessage, ...names: (keyof PageMessage)[]): Promise<void> {
  const text = names.map((name) => `${name}:${message[name] ?? ""}`).join(";");
  if (await copyText(text)) toast(t("复制成功"));
}

/** Starts selecting several messages with this one. */
export function selectMsg(message: PageMessage): void {
  const store = useMessage();
  store.setShowMultiSelectCheckbox(true);
  store.setMessageItemChecked(message, true);
  getSelection()?.removeAllRanges();
  if (message.isFileExpired) tellExpired();
}

/** Adds its picture to the person's own stickers. */
export async function collectPicture(message: PageMessage) {
  const path = relativeToAbsolute(await fullPicture(message));
  const { width = 0, height = 0 } = message;
  const size = width && height ? { width, height } : await ipcInvoke("parseImageWH", path);
  return useMessage().addCollectionEmotion({ path, ...size, isStatic: !/\.gif$/i.test(path) });
}

export async function addMsgToStickers(message: PageMessage): Promise<void> {
  const added = await collectPicture(message);
  if (!added.errorSize) return toast(added.status);
  const tooLarge = t("图片大小超过{a}M限制", { a: LARGEST_STICKER / MB });
  await ask({ title: t("提示"), message: tooLarge, buttons: [t("确定")] });
}
