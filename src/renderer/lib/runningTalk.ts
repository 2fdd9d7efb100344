import { request } from "../../bridge/ipcBridge.ts";
import { ipcGetGlobalAttr, ipcInvokeWindow } from "../../bridge/pageHelpers.ts";

/** To be asked before a call: with a `message` the person is in a meeting. */
export const checkMeetingStatus = () => request("meeting/checkMeetingStatus", {});

/** Of a running call or meeting. Other windows may cover it, and nothing else leads back to it. */
export async function showTalkWindow(): Promise<void> {
  const id = await ipcGetGlobalAttr("meetingWebContentId");
  if (id) await ipcInvokeWindow(id, "present");
}
