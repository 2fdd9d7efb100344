/*
 * Gives a video card its preview, either straight from the message or from a local file. If the
 * message has none, it is searched for and written back through the store, after which `preview`
 * follows by itself. The search runs at once and again when the address or the network changes.
 */
import { computed, ref, watch } from "vue";
import { localPicture } from "../../../lib/localPicture.ts";
import { findCardPictures } from "../../../lib/messageAccess/cardPictures.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Shown } from "../../../store/modules/message/downloading.ts";
import { useUser } from "../../../store/modules/User.ts";

const MOST_TRIES = 3;

/** The preview of a video, loaded when its card appears. */
export function useVideoPreview(shown: () => Shown) {
  const store = useMessage();
  const user = useUser();
  /** The browser cannot show the preview. */
  const isBroken = ref(false);
  // Data URLs can be shown as they are, while anything else is taken as a local path.
  const preview = computed(() => {
    const { msgPreviewImg: found = "" } = shown().message;
    return found.startsWith("data:") ? found : localPicture(found);
  });

  // Counted before the wait and never set back, so searches that find nothing use up the 3 tries
  // too.
  let tries = 0;
  async function findPreview(): Promise<void> {
    const { message, source } = shown();
    if (message.msgPreviewImg || message.isNetworkLimited !== false || tries >= MOST_TRIES) return;
    tries += 1;
    const kvs = await findCardPictures(message);
    if (kvs.msgPreviewImg) store.updateShown({ message, source }, kvs);
  }
  watch(
    [() => shown().message.previewImgUrl, () => shown().message.isNetworkLimited, () => user.isNetWorkUnavailable],
    findPreview,
    { immediate: true },
  );

  return { preview, isBroken };
}
