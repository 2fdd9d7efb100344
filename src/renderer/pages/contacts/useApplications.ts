import { watch } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { useContact } from "../../store/modules/Contact.ts";
import { useIsSeen } from "../../store/seen.ts";

/** The list of those who want to be contacts is current while it is on show, and counts as read once somebody sees it. */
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
  // From a card in another window.
  useWindowMessage("refreshContactAfterAccept", renew);
}
