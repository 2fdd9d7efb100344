import type { ValueOf } from "../../../common/valueOf.ts";

/** The dialog that opens first. */
export const ShowType = { book: 0, detail: 2, all: 3 } as const;
export type ShowType = ValueOf<typeof ShowType>;
