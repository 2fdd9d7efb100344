import { ref } from "vue";

/** The meeting whose details are shown over this window. Set by cards and links. */
export const openMeeting = ref("");

export function showMeetingDetails(meetingId: string): void {
  openMeeting.value = meetingId;
}
