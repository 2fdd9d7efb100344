/** Stands in addresses for the organisation's own server: the engine puts the real one in its place. */
export const SERVER_PLACEHOLDER = "server.invalid";

/** Whether an address looks like that of a document or a file of the drive, on whatever server. */
export function isDriveLink(url: string): boolean {
  return /\/cgi-bin\/(?:doc|disk)\//.test(url);
}
