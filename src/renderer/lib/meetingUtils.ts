import { request } from "../../bridge/ipcBridge.ts";

/** To be asked before a call: with a `message` the person is in a meeting. */
export const checkMeetingStatus = () => request("meeting/checkMeetingStatus", {});
