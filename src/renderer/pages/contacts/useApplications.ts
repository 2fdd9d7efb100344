import { watch } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { useContact } from "../../store/modules/Contact.ts";
import { useIsSeen } from "../../store/seen.ts";

/** Keeps the list of applications up to date while it is shown, and marks it as read when the person sees it. */
export function useApplications(isOnShow: () => boolean): void {
  const contact = useContact();
  const isSeen = useIsSeen();

  function renew(): void {
    if (!isOnShow()) return;
    contact.getApplyList();
    if (isSeen()) request("profile/reportExternalApplyReaded");
  }

  watch([isOnShow, isSeen], renew);
  usePushes(({ eventName }) => {
    if (eventName === "profile/applyUserChange" || eventName === "profile/externalListChange") renew();
  });
  // Sent by a card in another window.
  useWindowMessage("refreshContactAfterAccept", renew);
}
