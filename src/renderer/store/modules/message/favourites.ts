/*
 * Reads, searches, keeps and removes favourites through the engine, and holds the listed ones and
 * the search results side by side in `state.favoriteData`. Fetching and searching only return
 * messages; they enter the state when they are passed to `UPDATE_FAVORITE_MESSAGES`. Keeping and
 * removing do not touch the lists themselves but broadcast the change once the engine has accepted
 * it, and `handleFavouritePush` takes a removed favourite out when such a push arrives.
 */
import type { Favourite, KeptLink, KeptMessages } from "../../../../bridge/commands/messageKeeping.ts";
import { broadcast, request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush, NativeResult } from "../../../../bridge/native.ts";
import type { FavoriteMessage } from "../../../../bridge/pageMessage.ts";
import { type CollectionType, MessageSource } from "../../../../common/codes/message.ts";
import { error } from "../../../lib/log.ts";
import { disposFavoriteMessages } from "../../../lib/message/records.ts";
import { processMessages } from "../../../lib/messageAccess/processing.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { currentViewer } from "../../viewer.ts";
import type { HistoryState } from "./history.ts";

interface Kinds {
  /** All kinds when it is left out. */
  filter_type?: CollectionType[];
}

type FavouritesChange =
  { type: "loadMore" | "news" | "search"; messages: FavoriteMessage[] } | { type: "remove"; collectionId: string };

/** The person's favourites. Each window has its own list, and hears of changes in the others. */
export function favouriteActions(state: HistoryState) {
  /** A favourite of several messages is removed as a whole. */
  function UPDATE_FAVORITE_MESSAGES(change: FavouritesChange): void {
    const { favoriteMessages: listed, searchFavoriteMessages: found } = state.favoriteData;
    if (change.type === "remove") {
      const stays = ({ collectionId }: FavoriteMessage) => collectionId !== change.collectionId;
      state.favoriteData = { favoriteMessages: listed.filter(stays), searchFavoriteMessages: found.filter(stays) };
    } else if (change.type === "search") {
      // A search replaces the former results as a whole, even with an empty list, and leaves the
      // listed favourites alone.
      state.favoriteData = { favoriteMessages: listed, searchFavoriteMessages: change.messages };
    } else {
      // Id and time together tell whether an entry is known. If 5 is listed with time 100 and
      // arrives with time 200, it counts as added, and its old entry is dropped below.
      const keptAt = ({ collectionId, collectionTime }: FavoriteMessage) => `${collectionId} ${collectionTime}`;
      const known = new Set(listed.map(keptAt));
      // Compares only with what was listed before, not within the new messages: several messages
      // of one favourite share id and time, and all of them must get in.
      const added = change.messages.filter((one) => !known.has(keptAt(one)));
      // A message that is kept again moves to its new place.
      const moved = new Set(added.map(({ collectionId }) => collectionId));
      const others = listed.filter(({ collectionId }) => !moved.has(collectionId));
      // News goes to the front and older pages to the end; within `added` the given order is kept.
      const favoriteMessages = change.type === "news" ? [...added, ...others] : [...others, ...added];
      state.favoriteData = { favoriteMessages, searchFavoriteMessages: found };
    }
  }

  function CLEAR_FAVORITE_MESSAGE(): void {
    state.favoriteData = { favoriteMessages: [], searchFavoriteMessages: [] };
    // The answer is not awaited; the lists are emptied whatever becomes of the request.
    request("conversation/closeCollectionsWindow", {});
  }

  /**
   * Favourites that are older than `time`; 0 for the newest. Nothing when they cannot be read, as an empty page would
   * mean the end.
   */
  const fetchFavoriteMessages = (asked: Kinds & { time: number }) =>
    readyFrom(requestInTime("conversation/fetchCollections", asked));

  const searchFavoriteMessage = (asked: Kinds & { keyWords: string }) =>
    readyFrom(requestInTime("conversation/searchCollections", asked));

  async function removeFavoriteMessage(collectionId: string): Promise<NativeResult> {
    const answer = await requestInTime("conversation/removeCollectedMessage", { collectionId });
    // Told only after success, so a failed removal leaves the favourite in the lists. The caller
    // gets the answer in both cases.
    if (answer.code === 0) tellAll({ removed: collectionId });
    return answer;
  }

  async function collectMessages(given: KeptMessages | KeptLink): Promise<NativeResult> {
    const answer = await requestInTime("conversation/collectMessages", given);
    // Without `removed` the push only says that something was added; `handleFavouritePush` passes
    // over it, so the new favourite has to be fetched to be listed.
    if (answer.code === 0) tellAll({});
    return answer;
  }

  function handleFavouritePush({ eventName, eventData }: AnyPush): void {
    if (eventName !== "renderSync/favourites" || !eventData.removed) return;
    UPDATE_FAVORITE_MESSAGES({ type: "remove", collectionId: eventData.removed });
  }

  return {
    UPDATE_FAVORITE_MESSAGES,
    CLEAR_FAVORITE_MESSAGE,
    fetchFavoriteMessages,
    searchFavoriteMessage,
    removeFavoriteMessage,
    collectMessages,
    handleFavouritePush,
  };
}

/**
 * Shared end of fetching and searching. A failure is logged and gives undefined, which callers
 * must keep apart from an empty array, the answer when there are no favourites.
 */
async function readyFrom(
  asked: Promise<NativeResult<{ collections: Favourite[] }>>,
): Promise<FavoriteMessage[] | undefined> {
  const { code, data } = await asked;
  if (code !== 0) {
    error(`[favourites] ${code}`);
    return undefined;
  }
  const messages = disposFavoriteMessages(data.collections);
  return (await processMessages(messages, currentViewer(), { source: MessageSource.favorite })) as FavoriteMessage[];
}

/**
 * `pushSeq` is the current time in milliseconds, so two broadcasts within the same millisecond
 * carry the same number.
 */
const tellAll = (eventData: { removed?: string }) =>
  broadcast({ eventName: "renderSync/favourites", eventData, pushSeq: Date.now() });
