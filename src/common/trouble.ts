/**
 * Reasons why a file or database cannot be used, as far as a person can do something about them. "closed": the client
 * has closed it, because it ends.
 */
export type Trouble = "diskFull" | "inUse" | "damaged" | "unusable" | "missing" | "newer" | "closed";

/** For reasons that neither SQLite nor the file system reports. */
export class UnusableFile extends Error {
  readonly trouble: Trouble;

  constructor(trouble: Trouble, message: string) {
    super(message);
    this.trouble = trouble;
  }
}

/** A failure in a form that can be passed to another thread. */
export interface Failure {
  reason: string;
  trouble?: Trouble;
  /** The file or folder that has caused it. */
  path?: string;
}

/** By the primary result code of SQLite. */
const OF_STORES: Record<number, Trouble> = {
  3: "unusable", // no permission
  5: "inUse",
  8: "unusable", // read-only
  10: "unusable", // I/O error of the disk
  11: "damaged",
  13: "diskFull",
  14: "unusable", // cannot be opened
  26: "damaged", // not a database
};
/** SQLite cannot enlarge the shared-memory file beside the database. */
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

/** The reason of a failure, or of the failure that has caused it. */
export function troubleOf(error: unknown): Trouble | undefined {
  if (!(error instanceof Error)) return undefined;
  if (error instanceof UnusableFile) return error.trouble;
  if ("errcode" in error) {
    return error.errcode === SQLITE_IOERR_SHMSIZE ? "diskFull" : OF_STORES[Number(error.errcode) & 0xff];
  }
  return ("code" in error && OF_FILES[String(error.code)]) || troubleOf(error.cause);
}

export function failureOf(error: unknown): Failure {
  const path = error instanceof Error && "path" in error ? String(error.path) : undefined;
  return { reason: error instanceof Error ? error.message : String(error), trouble: troubleOf(error), path };
}

/** Adds the path of the file to a failure: SQLite does not name it. */
export function namingFile(path: string, error: unknown): Error {
  return Object.assign(new Error(`${path}: ${failureOf(error).reason}`, { cause: error }), { path });
}
