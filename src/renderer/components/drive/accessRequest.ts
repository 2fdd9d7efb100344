import { computed, ref, shallowRef } from "vue";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { showMenu } from "../../lib/contextMenu.ts";
import { type BusEvents, Event } from "../../lib/event.ts";
import { useBus } from "../../lib/listening.ts";
import { log } from "../../lib/log.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";

type AnswerButton = NonNullable<PageMessage["buttons"]>[number];

/** The text about the level that was given. Without a choice it is the right to download. */
export const grantedText = (level = t("可下载")): string => t("已开通{a}权限", { a: level });

/** Answers a request for access to a file or document. Used by the card in the chat and by its panel. */
export function useAccessRequest(message: () => PageMessage, gapBelowBox: number) {
  const given = shallowRef<BusEvents["Event:docPermissionApply"][0]>();
  const chosen = ref(0);
  const isBusy = ref(false);

  const levels = computed(() => message().menus ?? []);
  const buttons = computed(() => (message().buttons ?? []).filter(({ mobile_name }) => mobile_name));
  /** The text about the answer, once there is one. */
  const result = computed(() => {
    const { messageId, taskId, isFinish, finishInfo = "" } = message();
    if (isFinish) return finishInfo;
    return given.value?.messageId === messageId && given.value.taskId === taskId ? given.value.finishInfo : undefined;
  });

  useBus("Event:docPermissionApply", (answer) => {
    if (answer.messageId === message().messageId) given.value = answer;
  });

  async function answer(button: AnswerButton): Promise<void> {
    if (isBusy.value) return;
    const { messageId, taskId = "", clientId } = message();
    const level = button.is_reject ? undefined : levels.value[chosen.value];
    const buttonKey = level?.key ?? button.key;
    if (button.is_reject)
      log(`[drive] refuses msgId=${messageId},taskId=${taskId},key=${buttonKey},appInfo=${clientId}`);
    isBusy.value = true;
    const asked = { msgId: messageId, taskId, buttonKey, appInfo: clientId };
    const outcome = await requestInTime("cabora/notaroShare", asked);
    isBusy.value = false;
    // Only the reply is late: the message already shows that the engine has done it.
    if (outcome.code === UNREACHABLE && result.value !== undefined) return;
    if (outcome.code !== 0) {
      const notice = { title: t("提示"), message: reasonOf(outcome), buttons: [t("确定")] };
      return appHelper.getContext().dialog.show({ ...notice, type: "info" });
    }
    const isReject = button.is_reject;
    const finishInfo = isReject ? t("已拒绝") : grantedText(level?.text);
    Event.$emit("Event:docPermissionApply", { messageId, taskId, isReject, finishInfo });
  }

  function chooseLevel({ currentTarget }: MouseEvent): void {
    const { left, bottom } = (currentTarget as Element).getBoundingClientRect();
    const items = levels.value.map(({ text }, at) => ({
      label: text,
      click: () => {
        chosen.value = at;
      },
    }));
    showMenu(items, { x: Math.trunc(left) - 10, y: Math.trunc(bottom) + gapBelowBox });
  }

  return { levels, chosen, buttons, result, isBusy, answer, chooseLevel };
}
