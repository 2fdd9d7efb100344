/*
 * Chooses the component for a favourite by testing its message against a table of rules. Stickers
 * share the picture card, and several kinds, such as voice and location, share one sign component.
 */
import type { Component } from "vue";
import type { FavoriteMessage } from "../../../bridge/pageMessage.ts";
import * as is from "../../lib/message/kinds.ts";
import FileCard from "../messages/cards/FileCard.vue";
import PictureCard from "../messages/cards/PictureCard.vue";
import TextCard from "../messages/cards/TextCard.vue";
import VideoCard from "../messages/cards/VideoCard.vue";
import FavouriteRecord from "./FavouriteRecord.vue";
import FavouriteSign from "./FavouriteSign.vue";

/**
 * Searched from top to bottom, and the first rule that holds decides. If a message could meet two
 * rules, their order matters.
 */
const BODIES: [rule: is.MessageRule, body: Component][] = [
  [is.isTextMsg, TextCard],
  [is.isImageMsg, PictureCard],
  [is.isStickerMsg, PictureCard],
  [is.isVideoMsg, VideoCard],
  [is.isFileMsg, FileCard],
  [is.isCaboraFileMsg, FileCard],
  [is.isVoiceMsg, FavouriteSign],
  [is.isLocationMsg, FavouriteSign],
  [is.isLinkMsg, FavouriteSign],
  [is.isNotaroMsg, FavouriteSign],
  [is.isForwardMsg, FavouriteRecord],
];

/** The component that shows a favourite in its list. Nothing for kinds that cannot be kept. */
export function bodyOf(favourite: Partial<FavoriteMessage>): Component | undefined {
  return BODIES.find(([rule]) => rule(favourite))?.[1];
}
