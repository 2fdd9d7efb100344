import { VoipRoomType } from "../common/codes/call.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { sharedObject } from "./sharedObject.ts";
import type { WindowManager } from "./windowManager.ts";

/**
 * Opens the meeting window for a person who has entered a meeting. When the window closes, the person leaves the
 * meeting.
 */
export function serveMeetingProgram(
  { onPageCommand }: Pick<NativeBridge, "onPageCommand">,
  { openWin }: Pick<WindowManager, "openWin">,
) {
  onPageCommand(
    "meeting/kelvo_startupmeetingapp",
    async ({ open_video, conference_info }, { code, data: { roomId } }) => {
      if (code !== 0) return;
      const { meeting_info, all_mute } = conference_info;
      const isMuted = all_mute || meeting_info.default_silent_mode === "SilentOpen";
      const roomType = open_video ? VoipRoomType.kMultiVideoType : VoipRoomType.kMultiVoiceType;
      const params = { roomId, roomType, meeting: { id: meeting_info.meeting_id, topic: meeting_info.topic, isMuted } };
      sharedObject.voipRoomId = roomId;
      await openWin("meetingProgram", { params, title: meeting_info.topic });
    },
  );
}
