import type { WebPageRights } from "../../../../bridge/webView.ts";
import { LOCAL_ID_PREFIX } from "../../../../common/localIds.ts";

const LARGEST_BASE = 1_000_000_000;

type KnownFiles = WebPageRights["sites"][number]["files"];

/** Local files that a site may use. It only knows them by ids, which are valid for this site alone. */
export class LocalFiles {
  readonly #base: number;
  readonly #paths: string[];

  constructor({ base, paths }: KnownFiles = { base: Math.floor(Math.random() * LARGEST_BASE), paths: [] }) {
    this.#base = base;
    this.#paths = paths;
  }

  known(): KnownFiles {
    return { base: this.#base, paths: this.#paths };
  }

  /** The same path always gets the same id. */
  idOf(path: string): string {
    const known = this.#paths.indexOf(path);
    const at = known < 0 ? this.#paths.push(path) - 1 : known;
    return `${LOCAL_ID_PREFIX}${this.#base + at}`;
  }

  /** Nothing for ids that this site has not been given. */
  pathOf(id: unknown): string | undefined {
    const at = this.#paths.findIndex((path) => this.idOf(path).toLowerCase() === String(id).toLowerCase());
    return this.#paths[at];
  }
}
