/**
 * Prefix of addresses that stand for files on this machine. A number follows, never a path, so web pages learn no
 * paths.
 */
export const LOCAL_ID_PREFIX = "mvLocalResource://";

export const isLocalId = (address: string): boolean => address.toLowerCase().startsWith(LOCAL_ID_PREFIX.toLowerCase());
