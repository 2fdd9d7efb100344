import { computed, ref, shallowRef, watch } from "vue";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { WindowParams } from "../../../bridge/windowParams.ts";
import { loadPicture, localPicture } from "../../lib/localPicture.ts";
import { error } from "../../lib/log.ts";
import { fullPicture } from "../../lib/messageAccess/pictures.ts";

/** Bytes. Up to here the full picture is there as soon as its thumbnail would be. */
const QUICK = 1_024_000;

/** The first picture, on its way before there is a page to show it. */
let first: { address: string; loading: Promise<HTMLImageElement> } | undefined;

export function prepare({ msg: { fileLocalPath } }: WindowParams["imgPreview"]): void {
  if (!fileLocalPath) return;
  first = { address: fileLocalPath, loading: loadPicture(fileLocalPath) };
  first.loading.catch(() => {}); // whoever wants to show it hears of it
}

/** Loads the picture that is to be shown. One that arrives when another is wanted is dropped. */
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
    /** What there is to see until then. */
    thumbnail: computed(() => {
      const { size = 0, imageLocalPath } = picture();
      return shown.value || size <= QUICK ? undefined : localPicture(imageLocalPath);
    }),
  };
}

/** The file that was known may be gone. */
async function find(message: PageMessage): Promise<HTMLImageElement> {
  const { fileLocalPath } = message;
  const begun = first?.address === fileLocalPath ? first?.loading : undefined;
  first = undefined;
  const known = fileLocalPath && (await (begun ?? loadPicture(fileLocalPath)).catch(() => undefined));
  return known || loadPicture(await fullPicture(message));
}
