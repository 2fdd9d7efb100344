/** Stands in addresses for the organisation's own server: the engine puts the real one in its place. */
export const SERVER_PLACEHOLDER = "server.invalid";

/** Where the organisation's server has the script by which its web pages call the client. */
export const SCRIPT_SDK_PATH = "/kelvo_admin/static/js/qzopen/jsapi/mv-1.0.0.js";

/** Whether an address looks like that of a document or a file of the drive, on whatever server. */
export function isDriveLink(url: string): boolean {
  return /\/cgi-bin\/(?:doc|disk)\//.test(url);
}
