import { computed, ref, shallowRef } from "vue";
import { toast } from "../../lib/appHelper.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { canEdit, type Place, type Row, rowOfItem, rowsOfItems, rowsOfSpaces } from "./places.ts";

interface Listing {
  /** The folders from the space down. Empty for the list of spaces. */
  path: readonly Place[];
  rows: readonly Row[];
  /** The folder for new documents. */
  documentFolder: string;
}

/** Moves through the drive. Path and rows change together, so that things are always saved where the view shows. */
export function useFolders() {
  const shown = shallowRef<Listing>({ path: [], rows: [], documentFolder: "" });
  const state = ref<"reading" | "failed" | "read">("reading");
  const place = computed(() => shown.value.path.at(-1));
  let wanted: readonly Place[] = [];
  let latest: Promise<boolean> | undefined;

  /** Answers whether the folder is shown. If several were asked for, only the last one is. */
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

  /** Creates a folder. Answers its row, or why it could not be created. */
  async function make(name: string, { spaceId, folderId, auth }: Place): Promise<Row | string> {
    const made = await requestInTime("cabora/createDir", { name, spaceId, fatherId: folderId });
    if (made.code !== 0 || !made.item) return reasonOf(made, t("新建文件夹失败"));
    const row = rowOfItem(made.item, auth);
    // The person may have opened another folder, or the list may contain the new one already.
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
    /** The folder to save to, after any opening that is still running. Nothing when that has failed. */
    async settledPlace(): Promise<Place | undefined> {
      if (state.value !== "reading") return place.value;
      while (state.value === "reading") await latest;
      return state.value === "read" ? place.value : undefined;
    },
  };
}

/** The rows of a folder, or the drive's text why they cannot be listed. */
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
