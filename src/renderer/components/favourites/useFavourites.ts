import { computed, onScopeDispose, ref, watch } from "vue";
import { type CollectionType, MessageSource } from "../../../common/codes/message.ts";
import { useBus, usePushes } from "../../lib/listening.ts";
import { downloadMsg } from "../../store/fileActions.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useAnswers } from "../chatListSearch/useAnswers.ts";

/** The person's favourites, the newest first, page by page or as found by a search. `kinds`: only these. */
export function useFavourites(kinds?: CollectionType[]) {
  const store = useMessage();
  const keyword = ref("");
  const words = computed(() => keyword.value.trim());
  const isLoading = ref(false);
  const hasFailed = ref(false);
  const hasAll = ref(false);
  let isGone = false;

  const { answer, ask, askNow } = useAnswers(
    () => words.value,
    async (keyWords) => {
      const messages = await store.searchFavoriteMessage({ keyWords, filter_type: kinds });
      return { keyword: keyWords, messages };
    },
  );
  watch(words, ask);
  // Earlier results stay until the new ones are there.
  watch(answer, (found) => {
    if (found?.messages) store.UPDATE_FAVORITE_MESSAGES({ type: "search", messages: found.messages });
    if (!found) store.UPDATE_FAVORITE_MESSAGES({ type: "search", messages: [] });
  });

  /** Reads the next page. After a failure it is only read again when the person asks for it. */
  async function load(): Promise<void> {
    if (isLoading.value) return;
    isLoading.value = true;
    hasFailed.value = false;
    const last = store.favoriteData.favoriteMessages.at(-1);
    const messages = await store.fetchFavoriteMessages({ time: last?.collectionTime ?? 0, filter_type: kinds });
    if (isGone) return;
    isLoading.value = false;
    hasFailed.value = messages === undefined;
    if (!messages) return;
    hasAll.value = messages.length === 0;
    store.UPDATE_FAVORITE_MESSAGES({ type: "loadMore", messages });
  }

  /** When all listed favourites have been removed, there may be older ones. */
  const isEmpty = computed(() => store.favoriteData.favoriteMessages.length === 0);
  watch([isEmpty, isLoading], () => isEmpty.value && !hasAll.value && !hasFailed.value && load(), { immediate: true });

  async function lookForNews(): Promise<void> {
    if (words.value) askNow();
    const messages = await store.fetchFavoriteMessages({ time: 0, filter_type: kinds });
    if (messages && !isGone) store.UPDATE_FAVORITE_MESSAGES({ type: "news", messages });
  }
  usePushes(({ eventName, eventData }) => {
    if (eventName === "renderSync/favourites" && !eventData.removed) lookForNews();
  });
  // Hidden windows get no pushes, so the list is checked when the window is shown.
  const seen = () => document.hidden || lookForNews();
  document.addEventListener("visibilitychange", seen);
  onScopeDispose(() => document.removeEventListener("visibilitychange", seen));

  /** The safety check has found something in a file that was fetched: the person is told, and asked. */
  useBus("downloadMessageCheckFileResult", (id) => {
    const { favoriteMessages, searchFavoriteMessages } = store.favoriteData;
    const message = [...searchFavoriteMessages, ...favoriteMessages].find(({ messageId }) => messageId === id);
    if (message?.checkFileResultType) downloadMsg({ message, source: MessageSource.favorite });
  });

  onScopeDispose(() => {
    isGone = true;
    store.CLEAR_FAVORITE_MESSAGE();
  });

  const search = computed(() => {
    if (answer.value?.keyword !== words.value) return "reading";
    return answer.value.messages ? "read" : "failed";
  });
  const pages = computed(() => {
    if (hasFailed.value) return "failed";
    return isLoading.value || (isEmpty.value && !hasAll.value) ? "reading" : "read";
  });

  return {
    keyword,
    isSearching: computed(() => words.value !== ""),
    shown: computed(() => {
      const { favoriteMessages, searchFavoriteMessages } = store.favoriteData;
      return words.value ? searchFavoriteMessages : favoriteMessages;
    }),
    /** The state of the list that is shown. */
    state: computed(() => (words.value ? search.value : pages.value)),
    hasAll,
    load,
    tryAgain: () => (words.value ? askNow() : load()),
  };
}
