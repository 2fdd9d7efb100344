/** Begins the addresses by which web pages know files on this machine. Behind it stands a number, never a path. */
export const LOCAL_ID_PREFIX = "mvLocalResource://";

export const isLocalId = (address: string): boolean => address.toLowerCase().startsWith(LOCAL_ID_PREFIX.toLowerCase());
