import { watch } from "vue";

interface Search<Row> {
  /** The text in the search field. */
  typed: () => string;
  highlighted: () => Row | undefined;
  /** Whether the rows in sight belong to the typed text. */
  areCurrent: () => boolean;
  /** The first row for a text, as soon as it is known. */
  first: (typed: string) => Promise<Row | undefined>;
}

/**
 * Knows which row Enter means in a search field. Until the answer comes, the list still shows what an earlier text has
 * found. So Enter means the first row of the answer, unless arrow keys were used since the last letter: then it means
 * the highlighted row.
 */
export function useEnterRow<Row>({ typed, highlighted, areCurrent, first }: Search<Row>) {
  let hasMoved = false;
  watch(
    typed,
    () => {
      hasMoved = false;
    },
    { flush: "sync" },
  );

  return {
    /** To be called when an arrow key has moved the highlight. */
    moved(): void {
      hasMoved = true;
    },
    /** A new answer leaves such a highlight where it is. */
    hasMoved: () => hasMoved,
    /** To be called when Enter is pressed. */
    aim(): Row | Promise<Row | undefined> {
      const row = highlighted();
      return row !== undefined && (hasMoved || areCurrent()) ? row : first(typed());
    },
  };
}
