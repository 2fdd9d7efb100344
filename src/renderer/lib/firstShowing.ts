let condition: Promise<boolean> = Promise.resolve(true);

/**
 * For the component of a window that opens by itself: keeps it hidden until the answer is there, and for good if that is
 * false. Then the component closes it.
 */
export function showOnlyIf(isWanted: Promise<boolean>): void {
  condition = isWanted;
}

/** Whether the component wants its window to be shown. */
export const isWanted = (): Promise<boolean> => condition;
