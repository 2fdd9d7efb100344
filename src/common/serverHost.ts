/** Placeholder for the organisation's server in addresses. The engine replaces it. */
export const SERVER_PLACEHOLDER = "server.invalid";

/** Host of the organisation's sign-in page. */
export const SIGN_IN_ADDRESS = "127.0.0.3";

/** Path of the script by which web pages call functions of the client. */
export const SCRIPT_SDK_PATH = "/kelvo_admin/static/js/qzopen/jsapi/mv-1.0.0.js";

/** Whether an address looks like that of a document or a file of the drive, on whatever server. */
export function isDriveLink(url: string): boolean {
  return /\/cgi-bin\/(?:doc|disk)\//.test(url);
}
