import { computed, onBeforeUnmount, ref } from "vue";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { countLimitCheck, updateVerifyCodeCount, verifyHint } from "../../lib/verifyHelper.ts";

const WAIT_MS = 60_000;

/** When the next code can be requested. Kept while the dialog is closed. */
const until = ref(0);

/** Requests codes for a phone number, at most one a minute and a limited number a day. */
export function useBindingCode() {
  const now = ref(performance.now());
  const isSending = ref(false);
  const step = setInterval(() => {
    now.value = performance.now();
  }, 500);
  onBeforeUnmount(() => clearInterval(step));
  const left = computed(() => Math.max(0, Math.ceil((until.value - now.value) / 1000)));

  /** Answers why no code was sent, or an empty text. */
  async function send(internationCode: string, mobile: string): Promise<string> {
    if (left.value > 0 || isSending.value || !mobile) return "";
    isSending.value = true;
    try {
      const limit = await countLimitCheck(mobile);
      if (limit.isOverLimit) return t(verifyHint.overLimit);
      const answer = await requestInTime("profile/SendModifyMobileCheckCode", { internationCode, mobile });
      await updateVerifyCodeCount(mobile, limit.count);
      if (answer.code !== 0) return reasonOf(answer, t("发送失败"));
      now.value = performance.now();
      until.value = now.value + WAIT_MS;
      return "";
    } finally {
      isSending.value = false;
    }
  }

  return { left, send };
}
