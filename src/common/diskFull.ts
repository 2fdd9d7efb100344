const SQLITE_FULL = 13;
/** The file that the clients of a store share cannot grow. */
const SQLITE_IOERR_SHMSIZE = 4874;

/** Whether a file or a store could not be written for want of room, or that is the cause of this failure. */
export function isDiskFull(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  if ("errcode" in error) return error.errcode === SQLITE_FULL || error.errcode === SQLITE_IOERR_SHMSIZE;
  return ("code" in error && (error.code === "ENOSPC" || error.code === "EDQUOT")) || isDiskFull(error.cause);
}
