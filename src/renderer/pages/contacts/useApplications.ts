import { watch } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { usePushes, useWindowMessage } from "../../lib/listening.ts";
import { useContact } from "../../store/modules/Contact.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** The list of those who want to be contacts is current while it is on show, and counts as read once somebody sees it. */
export function useApplications(isOnShow: () => boolean): void {
  const contact = useContact();
  const store = useMessage();

  function renew(): void {
    if (!isOnShow()) return;
    contact.getApplyList();
    if (store.winIsFocused) request("profile/reportExternalApplyReaded");
  }

  watch([isOnShow, () => store.winIsFocused], renew);
  usePushes(({ eventName }) => {
    if (eventName === "profile/applyUserChange" || eventName === "profile/externalListChange") renew();
  });
  // From a card in another window.
  useWindowMessage("refreshContactAfterAccept", renew);
}
