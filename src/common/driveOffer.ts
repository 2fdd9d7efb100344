/**
 * The drive comes as a program of its own, which there is for Windows alone. The client's option `--drive` says that it
 * is here too. `system`: as a browser or Node names it.
 */
export const isDriveOffered = (system: string, hasOption: boolean): boolean => /^win/i.test(system) || hasOption;

/** Stands in the address of every page of a client with that option. */
export const DRIVE_MARK = "drive";
