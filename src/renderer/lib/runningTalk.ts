import { request } from "../../bridge/ipcBridge.ts";
import { ipcGetGlobalAttr, ipcInvokeWindow } from "../../bridge/pageHelpers.ts";

/** Asked before a call. The answer has a `message` if the person is in a meeting. */
export const checkMeetingStatus = () => request("meeting/checkMeetingStatus", {});

/** Brings the window of a running call or meeting to the front. */
export async function showTalkWindow(): Promise<void> {
  const id = await ipcGetGlobalAttr("meetingWebContentId");
  if (id) await ipcInvokeWindow(id, "present");
}
