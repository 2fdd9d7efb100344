import { computed, ref, shallowRef } from "vue";
import { toast } from "../../lib/appHelper.ts";
import { reasonOf, requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { canEdit, type Place, type Row, rowOfItem, rowsOfItems, rowsOfSpaces } from "./places.ts";

interface Listing {
  /** From the space down. Empty: these are the spaces. */
  path: readonly Place[];
  rows: readonly Row[];
  /** Where new documents go. */
  documentFolder: string;
}

/** Goes through the drive. Path and rows change in one go, so that what is shown is always where things are saved. */
export function useFolders() {
  const shown = shallowRef<Listing>({ path: [], rows: [], documentFolder: "" });
  const state = ref<"reading" | "failed" | "read">("reading");
  const place = computed(() => shown.value.path.at(-1));
  let wanted: readonly Place[] = [];
  let latest: Promise<boolean> | undefined;

  /** Whether it has come to be shown. Of several that were asked for only the last one is. */
  function open(path: readonly Place[]): Promise<boolean> {
    wanted = path;
    state.value = "reading";
    const opening = list(path).then((listing) => {
      if (latest !== opening) return false;
      const isRead = typeof listing !== "string";
      state.value = isRead ? "read" : "failed";
      if (isRead) shown.value = listing;
      else if (listing) toast(listing);
      return isRead;
    });
    latest = opening;
    return opening;
  }

  /** The new folder, or why there is none. */
  async function make(name: string, { spaceId, folderId, auth }: Place): Promise<Row | string> {
    const made = await requestInTime("cabora/createDir", { name, spaceId, fatherId: folderId });
    if (made.code !== 0 || !made.item) return reasonOf(made, t("新建文件夹失败"));
    const row = rowOfItem(made.item, auth);
    // Somebody may have gone on, or come back to a list that has it already.
    const { rows } = shown.value;
    const isHere = place.value?.folderId === folderId && !rows.some(({ id }) => id === row.id);
    if (isHere) shown.value = { ...shown.value, rows: [row, ...rows] };
    return row;
  }

  return {
    shown,
    state,
    place,
    canMake: computed(() => canEdit(place.value)),
    open,
    make,
    tryAgain: () => open(wanted),
    /** Whoever has opened a folder and saves at once means that folder. Nothing when it could not be opened. */
    async settledPlace(): Promise<Place | undefined> {
      if (state.value !== "reading") return place.value;
      while (state.value === "reading") await latest;
      return state.value === "read" ? place.value : undefined;
    },
  };
}

/** Or why there is none, as far as the drive says so. */
async function list(path: readonly Place[]): Promise<Listing | string> {
  const place = path.at(-1);
  if (!place) {
    const { code, items, message = "" } = await requestInTime("cabora/fetchSpaces");
    return code === 0 && items ? { path, rows: rowsOfSpaces(items), documentFolder: "" } : message;
  }
  const asked = { spaceId: place.spaceId, directoryId: place.folderId };
  const { code, items, notaroDefaultStoreId = "", message = "" } = await requestInTime("cabora/fetchDirectory", asked);
  const isRead = code === 0 && items;
  return isRead ? { path, rows: rowsOfItems(items, place), documentFolder: notaroDefaultStoreId } : message;
}
