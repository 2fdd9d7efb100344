import { computed, ref, shallowRef, watch } from "vue";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { WindowParams } from "../../../bridge/windowParams.ts";
import { loadPicture, localPicture } from "../../lib/localPicture.ts";
import { error } from "../../lib/log.ts";
import { fullPicture } from "../../lib/messageAccess/pictures.ts";

/** In bytes. Smaller pictures load as quickly as their thumbnails. */
const QUICK = 1_024_000;

/** The first picture, which is loaded before the page is drawn. */
let first: { address: string; loading: Promise<HTMLImageElement> } | undefined;

export function prepare({ msg: { fileLocalPath } }: WindowParams["imgPreview"]): void {
  if (!fileLocalPath) return;
  first = { address: fileLocalPath, loading: loadPicture(fileLocalPath) };
  first.loading.catch(() => {}); // the failure is reported when it is shown
}

/** Loads the current picture. One that arrives after the person has gone on is dropped. */
export function usePictureFile(picture: () => PageMessage) {
  const shown = shallowRef<HTMLImageElement>();
  const hasFailed = ref(false);

  async function load(): Promise<void> {
    const message = picture();
    shown.value = undefined;
    hasFailed.value = false;
    const image = await find(message).catch((cause) => {
      error(`[OPEN_IMG_ERROR] message ${message.messageId}: ${cause}`);
      return undefined;
    });
    if (message !== picture()) return;
    shown.value = image;
    hasFailed.value = !image;
  }
  watch(picture, load, { immediate: true });

  return {
    shown,
    hasFailed,
    load,
    /** The preview until the picture is loaded. */
    thumbnail: computed(() => {
      const { size = 0, imageLocalPath } = picture();
      return shown.value || size <= QUICK ? undefined : localPicture(imageLocalPath);
    }),
  };
}

/** The known file may be deleted, so it is searched again. */
async function find(message: PageMessage): Promise<HTMLImageElement> {
  const { fileLocalPath } = message;
  const begun = first?.address === fileLocalPath ? first?.loading : undefined;
  first = undefined;
  const known = fileLocalPath && (await (begun ?? loadPicture(fileLocalPath)).catch(() => undefined));
  return known || loadPicture(await fullPicture(message));
}
