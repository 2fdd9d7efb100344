import type { NativeBridge } from "./nativeBridge.ts";
import type { WindowManager } from "./windowManager.ts";

/** A page of the organisation stands in for the program in which meetings are held. Its window is the person's place. */
export function serveMeetingProgram({ heed, addonInvoke }: NativeBridge, { openWin }: Pick<WindowManager, "openWin">) {
  const leave = () => void addonInvoke("meeting/leave").catch(() => {});

  heed("meeting/kelvo_startupmeetingapp", async ({ conference_info: { meeting_info } }, { code }) => {
    if (code !== 0) return;
    try {
      const { data } = await addonInvoke("meeting/programAddress", { meetingId: meeting_info.meeting_id });
      await openWin("meetingProgram", { params: data, title: meeting_info.topic, onClose: leave });
    } catch (error) {
      leave(); // nobody is in a meeting that they cannot see
      throw error;
    }
  });
}
