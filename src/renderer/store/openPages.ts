import type { MovedPage } from "../../bridge/webView.ts";
import type { WorkbenchTag } from "../../bridge/workbench.ts";
import type { WorkbenchType } from "../../common/workbench.ts";

/** The web page of a tab, for whoever moves or closes that. */
export interface OpenPage {
  /** Somebody wants to close it. Whether it has something to lose, and wants them asked first. */
  asksToStay(): Promise<boolean>;
  /** For another window. Nothing when it has to be loaded there. */
  leave(): Promise<MovedPage | undefined>;
  /** No window has taken it. */
  stay(): void;
}

export interface TabPlace {
  tag: WorkbenchTag;
  workbench: WorkbenchType;
}

const pages = new Map<string, OpenPage>();
const nameOf = ({ tag, workbench }: TabPlace) => `${workbench} ${tag.tagId}`;

export const openPageOf = (place: TabPlace) => pages.get(nameOf(place));

/** Gives the way to forget it. */
export function rememberPage(place: TabPlace, page: OpenPage): () => void {
  const name = nameOf(place);
  pages.set(name, page);
  return () => {
    if (pages.get(name) === page) pages.delete(name);
  };
}
