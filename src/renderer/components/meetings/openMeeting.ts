import { ref } from "vue";

/** Whose details lie over this window. Cards and links ask for them wherever messages are shown. */
export const openMeeting = ref("");

export function showMeetingDetails(meetingId: string): void {
  openMeeting.value = meetingId;
}
