/*
 * Fetches a hidden number on demand and keeps it for as long as the card shows the same person.
 * `reveal` lets one request run at a time and stores its answer only if the person has not changed
 * meanwhile.
 */
import { ref, watch } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { toast } from "../../lib/appHelper.ts";
import { showPermissionDialog } from "../../lib/permission/util.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";
import { holdCard } from "./useClosing.ts";

/** Shows a hidden phone number. The organisation limits how many a person can see each day. */
export function useHeldBackNumber(userId: () => UserId | undefined) {
  const user = useUser();
  const revealed = ref("");
  const isRevealing = ref(false);
  // Otherwise the number of the previous person would stay on the next card.
  watch(userId, () => {
    revealed.value = "";
    isRevealing.value = false;
  });

  async function reveal(): Promise<void> {
    const asked = userId();
    if (!asked || isRevealing.value) return;
    isRevealing.value = true;
    const answer = await holdCard(user.queryUserMobile({ userIds: [asked] }));
    // The flag is left alone here, because it may already belong to a request for the new person.
    if (asked !== userId()) return;
    isRevealing.value = false;
    if (answer.code !== 0) return toast(reasonOf(answer, t("查看手机号失败")));
    const { mobileMap, overLimit, overLimitMessage } = answer.data;
    revealed.value = mobileMap[0]?.mobile ?? "";
    // A successful answer can also report the limit, so this comes in addition to storing the
    // number.
    if (overLimit) showPermissionDialog({ message: overLimitMessage, buttons: [t("确定")] });
  }

  return { revealed, isRevealing, reveal };
}
