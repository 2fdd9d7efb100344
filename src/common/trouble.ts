/** What keeps a file or store from being used, as far as a person can do something about it. */
export type Trouble = "diskFull" | "inUse" | "damaged" | "unusable" | "missing" | "newer";

/** For what neither the store nor the file system calls a failure. */
export class Troubled extends Error {
  readonly trouble: Trouble;

  constructor(trouble: Trouble, message: string) {
    super(message);
    this.trouble = trouble;
  }
}

/** A failure as it is told outside of where it happened. */
export interface Failure {
  reason: string;
  trouble?: Trouble;
  /** The file or folder that it is about. */
  path?: string;
}

/** By the main part of the store's own codes. */
const OF_STORES: Record<number, Trouble> = {
  3: "unusable", // no permission
  5: "inUse",
  8: "unusable", // may only be read
  10: "unusable", // the disk fails
  11: "damaged",
  13: "diskFull",
  14: "unusable", // cannot be opened
  26: "damaged", // no store at all
};
/** The file that the clients of a store share cannot grow. */
const SQLITE_IOERR_SHMSIZE = 4874;

const OF_FILES: Record<string, Trouble> = {
  ENOSPC: "diskFull",
  EDQUOT: "diskFull",
  EACCES: "unusable",
  EPERM: "unusable",
  EROFS: "unusable",
  EIO: "unusable",
  EEXIST: "unusable",
  EISDIR: "unusable",
  ENOTDIR: "unusable",
};

/** Looks at the causes of a failure too. */
export function troubleOf(error: unknown): Trouble | undefined {
  if (!(error instanceof Error)) return undefined;
  if (error instanceof Troubled) return error.trouble;
  if ("errcode" in error) {
    return error.errcode === SQLITE_IOERR_SHMSIZE ? "diskFull" : OF_STORES[Number(error.errcode) & 0xff];
  }
  return ("code" in error && OF_FILES[String(error.code)]) || troubleOf(error.cause);
}

export function failureOf(error: unknown): Failure {
  const path = error instanceof Error && "path" in error ? String(error.path) : undefined;
  return { reason: error instanceof Error ? error.message : String(error), trouble: troubleOf(error), path };
}

/** The same failure, with the name of its file: stores do not tell it. */
export function namingFile(path: string, error: unknown): Error {
  return Object.assign(new Error(`${path}: ${failureOf(error).reason}`, { cause: error }), { path });
}
