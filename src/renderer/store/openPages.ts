import type { MovedPage } from "../../bridge/webView.ts";
import type { WorkbenchTag } from "../../bridge/workbench.ts";
import type { WorkbenchType } from "../../common/workbench.ts";

/** The web page in a tab, for moving the tab to another window and closing it. */
export interface OpenPage {
  /** Called before the page is closed. Answers whether it has unsaved changes and the person should be asked. */
  asksToStay(): Promise<boolean>;
  /** Prepares the page for moving to another window. Nothing if it has to be loaded again there. */
  leave(): Promise<MovedPage | undefined>;
  /** Called if no window has taken over the page. */
  stay(): void;
  /** Gives the keys to the page. */
  focus(): void;
  /** Shows the tab's own address again, from which the person may have gone on. */
  returnToStart(): void;
}

export interface TabPlace {
  tag: WorkbenchTag;
  workbench: WorkbenchType;
}

const pages = new Map<string, OpenPage>();
const nameOf = ({ tag, workbench }: TabPlace) => `${workbench} ${tag.tagId}`;

export const openPageOf = (place: TabPlace) => pages.get(nameOf(place));

/** Returns a function that removes the entry. */
export function rememberPage(place: TabPlace, page: OpenPage): () => void {
  const name = nameOf(place);
  pages.set(name, page);
  return () => {
    if (pages.get(name) === page) pages.delete(name);
  };
}
