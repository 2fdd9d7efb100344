import { computed, ref, watch } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { crosssNetworkManager } from "../../../lib/crossNetwork.ts";
import { isKeptDecoded, keepDecoded } from "../../../lib/decodedPictures.ts";
import { localPicture } from "../../../lib/localPicture.ts";
import {
  addressOfPicture,
  findPicture,
  getImageNaturalSize,
  setImageNaturalSize,
} from "../../../lib/messageAccess/pictures.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

/**
 * How often a picture is loaded again when the browser cannot show its file. The first time the file may be missing,
 * the second time its format may be unknown.
 */
const MOST_TRIES = 2;

/** The picture of a message. It is loaded when its card appears, but not if it may not be seen in this network. */
export function usePicture(message: () => PageMessage, source: () => MessageSource) {
  const store = useMessage();
  const user = useUser();
  const failures = ref(0);
  const isFetching = ref(false);
  /** Empty for a picture that is not on the server. The sender's own file may be in a folder that pages cannot read. */
  const address = computed(() => addressOfPicture(message()));
  const isLimited = computed(() => crosssNetworkManager.markOf(message()));
  const naturalSize = ref(getImageNaturalSize(address.value));

  const isBroken = computed(
    () =>
      address.value !== "" && !isFetching.value && (failures.value > MOST_TRIES || message().fileStatus === "failed"),
  );
  const shown = computed(() => {
    const isGivenUp = isBroken.value || (failures.value > 0 && !address.value);
    const local =
      isLimited.value === false && !isFetching.value && !isGivenUp && localPicture(message().imageLocalPath);
    return local ? `${local}?try=${failures.value}` : undefined;
  });

  async function fetchPicture(): Promise<void> {
    if (isFetching.value || isLimited.value !== false || !address.value) return;
    isFetching.value = true;
    try {
      await store.imageCheckAndDownload({ message: message(), source: source(), isUnreadable: failures.value > 1 });
    } finally {
      isFetching.value = false;
    }
  }

  function tryAgain(): void {
    failures.value = 0;
    fetchPicture();
  }

  function failed(): void {
    failures.value += 1;
    if (failures.value <= MOST_TRIES) fetchPicture();
  }

  function loaded({ target }: Event): void {
    if (!(target instanceof HTMLImageElement)) return;
    // A picture from the memory cache loads even if its file is gone, but the file is needed for opening and copying.
    if (isKeptDecoded(target.src)) findPicture(message());
    keepDecoded(target.src);
    const { width, height } = message();
    if (width && height) return;
    setImageNaturalSize(address.value, { width: target.naturalWidth, height: target.naturalHeight });
    naturalSize.value = getImageNaturalSize(address.value);
  }

  watch([address, isLimited, () => user.isNetWorkUnavailable], () => shown.value || tryAgain(), { immediate: true });
  // After a list is loaded again, the record may lack the path that was found before.
  watch(
    () => message().imageLocalPath,
    (path) => path === undefined && tryAgain(),
  );

  return { shown, isBroken, isLimited, naturalSize, tryAgain, failed, loaded };
}
