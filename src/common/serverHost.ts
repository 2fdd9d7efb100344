/** Stands in addresses for the organisation's own server: the engine puts the real one in its place. */
export const SERVER_PLACEHOLDER = "server.invalid";

/** Where the organisation's own sign-in page is. */
export const SIGN_IN_ADDRESS = "127.0.0.3";

/** Where the organisation's server has the script by which its web pages call the client. */
export const SCRIPT_SDK_PATH = "/kelvo_admin/static/js/qzopen/jsapi/mv-1.0.0.js";

/** Whether an address looks like that of a document or a file of the drive, on whatever server. */
export function isDriveLink(url: string): boolean {
  return /\/cgi-bin\/(?:doc|disk)\//.test(url);
}
