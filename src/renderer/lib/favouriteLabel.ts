import { t } from "./translator.ts";

/**
 * The label for adding a favourite. Chinese uses one word for this and for the favourites, so the key differs by "{a}".
 */
export const addToFavourites = (): string => t("收藏{a}");
