import { ref, watch } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { useBus, usePushes } from "../../lib/listening.ts";

/** Whether the viewer has marked a person as favourite or important contact. */
export function useMarks(userId: () => UserId) {
  const isFavourite = ref(false);
  const isImportant = ref(false);

  async function readFavourite(): Promise<void> {
    const asked = userId();
    const { code, data } = await request("conversation/isFrequentContact", { userId: asked });
    if (asked === userId()) isFavourite.value = code === 0 && data.result;
  }

  async function readImportant(): Promise<void> {
    const asked = userId();
    const { code, data } = await request("profile/OperationImportantContacts", {
      operation: "query",
      userIds: [asked],
    });
    if (asked === userId()) isImportant.value = code === 0 && data.isImportantContact === true;
  }

  watch(
    userId,
    () => {
      isFavourite.value = false;
      isImportant.value = false;
      readFavourite();
      readImportant();
    },
    { immediate: true },
  );
  useBus("Event:importantContactUserChanged", readImportant);
  usePushes(({ eventName }) => {
    if (eventName === "profile/frequentContactsListChange") readFavourite();
  });

  return { isFavourite, isImportant };
}
