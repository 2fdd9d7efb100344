import { ref } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { agrees, ask, toast } from "../../../lib/appHelper.ts";
import { isExternalConv, isSingleConversation } from "../../../lib/conversation/rules.ts";
import { isFileExist } from "../../../lib/files.ts";
import { canForwardMsg, isP2pFileAndNotExist } from "../../../lib/message/forwarding.ts";
import { collectedAs } from "../../../lib/message/keeping.ts";
import {
  isCommunicationMsg,
  isMeetingInviteMsg,
  isMeetingMsg,
  isRedPacket,
  isStickerMsg,
  isVoiceMsg,
} from "../../../lib/message/kinds.ts";
import { namesForTitle } from "../../../lib/messageAccess/briefs.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { t, tc } from "../../../lib/translator.ts";
import { forwardMessages } from "../../../store/forwarding.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

type Messages = readonly PageMessage[];

/** The actions for all ticked messages. Only one runs at a time; further clicks are ignored. */
export function useSelected() {
  const store = useMessage();
  const isBusy = ref(false);

  /**
   * Works on the messages that are ticked now, even if others are ticked meanwhile. `isHere`: whether their chat is still
   * open, because other messages may be ticked in the next one.
   */
  const once = (act: (messages: Messages, isHere: () => boolean) => Promise<void>) => async () => {
    const messages = store.multiSelectedMessages;
    if (isBusy.value || messages.length === 0) return;
    isBusy.value = true;
    const id = store.currentConversationId;
    try {
      await act(messages, () => store.currentConversationId === id);
    } finally {
      isBusy.value = false;
    }
  };

  const leave = () => store.setShowMultiSelectCheckbox(false);

  /** Messages that could not be sent stay ticked, so that they can be tried again. */
  const forward = (how: "oneByOne" | "asOne") =>
    once(async (messages, isHere) => {
      if (!(await forwardMessages(messages, how)) || !isHere()) return;
      leave();
      store.setScrollToBottomAuto(true);
    });

  /** Asks whether to go on without some messages. False too when there is nothing left. */
  async function goesOnWithout(message: string, fitting: Messages): Promise<boolean> {
    const isWanted = await agrees({ message });
    if (fitting.length === 0) leave();
    return isWanted && fitting.length > 0;
  }

  const collect = once(async (messages, isHere) => {
    const conversation = store.currentConversation;
    if (!conversation) return;
    if (isExternalConv(conversation)) {
      await ask({ title: t("提示"), message: t("暂不支持外部聊天消息收藏"), buttons: [t("确定")] });
      return;
    }
    const isThere = await filesOf(messages);
    if (messages.some((message) => isP2pFileAndNotExist(message, isThere))) return toast(t("未下载的文件无法收藏"));
    const isUsual = (message: PageMessage) =>
      !isStickerMsg(message) && (isVoiceMsg(message) || canForwardMsg(message, isThere));
    const staysHere = [isRedPacket, isCommunicationMsg, isMeetingMsg, isMeetingInviteMsg];
    const fitting = messages.filter((message) => !staysHere.some((isIt) => isIt(message)));
    const refusal = t("选择的消息中，表情或其他特殊消息不能收藏");
    if (!messages.every(isUsual) && !(await goesOnWithout(refusal, messages.some(isUsual) ? fitting : []))) return;
    const peer = isSingleConversation(conversation) ? useUser().currUserInfo : undefined;
    const answer = await store.collectMessages(collectedAs(fitting, namesForTitle(conversation, peer)));
    if (answer.code !== 0) return toast(reasonOf(answer, t("收藏失败")));
    toast(t("已收藏"));
    if (isHere()) leave();
  });

  /** Deletes one message after the other, so that the client stays responsive. Those that remain are ticked again. */
  const remove = once(async (messages, isHere) => {
    if (!(await agrees({ message: tc("是否删除该消息?", messages.length), buttons: [t("取消"), t("删除")] }))) return;
    const failed: PageMessage[] = [];
    for (const message of messages) {
      if ((await store.deleteMessages([message])).code !== 0) failed.push(message);
      if (message === messages[0] && isHere()) leave();
    }
    if (failed.length === 0) return;
    toast(t("{a}条消息未能删除，请重试", { a: failed.length }));
    if (!isHere() || store.showMultiSelectCheckbox) return; // others are ticked by now
    store.setShowMultiSelectCheckbox(true);
    for (const message of failed) store.setMessageItemChecked(message, true);
  });

  return { isBusy, forwardOneByOne: forward("oneByOne"), forwardAsOne: forward("asOne"), collect, remove, leave };
}

/** Looks for files on this computer, but only for those that are not on the server. */
async function filesOf(messages: Messages): Promise<(path: string | undefined) => boolean> {
  const paths = messages.flatMap((message) =>
    isP2pFileAndNotExist(message, () => false) ? message.fileLocalPath : [],
  );
  const found = await Promise.all(paths.map(async (path) => (path && (await isFileExist(path)) ? path : undefined)));
  return (path) => path !== undefined && found.includes(path);
}
