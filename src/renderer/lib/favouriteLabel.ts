import { t } from "./translator.ts";

/** What adds something to the favourites. Chinese has one word for that and for the favourites themselves. */
export const addToFavourites = (): string => t("收藏{a}");
