/*
 * Turns a task into a push that names the dialog and says where it goes. The kind of task picks
 * the event and decides which form the place takes: a centre point for people and profiles, a
 * rectangle for conversations. All but the profile card also carry the meeting and a purpose.
 */
import type { Bounds } from "../../bridge/geometry.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { MainWindowTask, ProgramRequest } from "../../bridge/meetings.ts";
import type { Push } from "../events.ts";
import type { MeetingId } from "./records.ts";

/** The push by which the main window opens a dialog over the meeting's window. */
export function requestFor(
  task: MainWindowTask,
  { x, y, width, height }: Bounds,
  scale: number,
  meeting: MeetingId,
  people: readonly UserId[],
): Push {
  const show_pt = { positionX: x + width / 2, positionY: y + height / 2 };
  // Only these edges are multiplied by the scale. With x 100, width 400 and scale 1.5, left is 150
  // and right 750, while positionX stays at 300.
  const device_rc = { left: x * scale, top: y * scale, right: (x + width) * scale, bottom: (y + height) * scale };
  const r_data = (purpose: ProgramRequest["purpose"]): ProgramRequest => ({ meeting, purpose });
  switch (task.do) {
    case "invite": {
      const options = { show_pt, immutable_selected_user_ids: [...people], allow_multiple_selection: true };
      return { eventName: "meeting/kelvo_selectContacts", eventData: { options, r_data: r_data("invite") } };
    }
    case "host": {
      // Uses the same event as an invitation, so the purpose tells the two apart. Nobody is fixed
      // as selected here.
      const options = { show_pt, immutable_selected_user_ids: [], additional_user_ids: [...people] };
      return { eventName: "meeting/kelvo_selectContacts", eventData: { options, r_data: r_data("host") } };
    }
    case "share":
      return {
        eventName: "meeting/kelvo_selectConversations",
        eventData: { device_rc, text_toast: "", r_data: r_data("share") },
      };
    case "card":
      return { eventName: "meeting/kelvo_viewProfile", eventData: { vid: task.person, show_pt } };
  }
}
