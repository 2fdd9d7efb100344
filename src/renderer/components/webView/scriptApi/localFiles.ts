import { LOCAL_ID_PREFIX } from "../../../../common/localIds.ts";

const LARGEST_BASE = 1_000_000_000;

/** Files of this machine, as a site knows them: by numbers that mean nothing anywhere else. */
export class LocalFiles {
  readonly #base = Math.floor(Math.random() * LARGEST_BASE);
  readonly #paths: string[] = [];

  /** The same path has the same one each time. */
  idOf(path: string): string {
    const known = this.#paths.indexOf(path);
    const at = known < 0 ? this.#paths.push(path) - 1 : known;
    return `${LOCAL_ID_PREFIX}${this.#base + at}`;
  }

  /** Nothing for ids that this site did not get here. */
  pathOf(id: unknown): string | undefined {
    const at = this.#paths.findIndex((path) => this.idOf(path).toLowerCase() === String(id).toLowerCase());
    return this.#paths[at];
  }
}
