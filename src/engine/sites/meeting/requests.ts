import type { UserId } from "../../../bridge/ids.ts";
import type { ProgramRequest } from "../../../bridge/meetings.ts";
import type { Push } from "../../events.ts";
import type { StoredMeeting } from "../../meetings/records.ts";

/** What the page's buttons ask of the client. It opens its windows over the middle of this one, as far as the page knows it. */
export function requestFor(
  what: string,
  { id }: StoredMeeting,
  people: readonly UserId[],
  place: URLSearchParams,
): Push | undefined {
  const number = (name: string) => Number(place.get(name)) || 0;
  const [left, top, width, height] = ["left", "top", "width", "height"].map(number) as [number, number, number, number];
  const device_rc = { left, top, right: left + width, bottom: top + height };
  const scale = number("scale") || 1;
  const show_pt = { positionX: (left + width / 2) / scale, positionY: (top + height / 2) / scale };
  const r_data = (purpose: ProgramRequest["purpose"]): ProgramRequest => ({ meeting: id, purpose });
  switch (what) {
    case "invite":
      return {
        eventName: "meeting/kelvo_selectContacts",
        eventData: {
          options: { show_pt, immutable_selected_user_ids: [...people], allow_multiple_selection: true },
          r_data: r_data("invite"),
        },
      };
    case "host":
      return {
        eventName: "meeting/kelvo_selectContacts",
        eventData: {
          options: { show_pt, immutable_selected_user_ids: [], additional_user_ids: [...people] },
          r_data: r_data("host"),
        },
      };
    case "share":
      return {
        eventName: "meeting/kelvo_selectConversations",
        eventData: { device_rc, text_toast: "", r_data: r_data("share") },
      };
    case "screen":
      return {
        eventName: "meeting/kelvo_showSelectWindow",
        eventData: { options: { device_rc }, r_data: r_data("screen") },
      };
    case "summary":
      return { eventName: "meeting/kelvo_showMeetingSummary", eventData: { device_rc, text_toast: "" } };
    case "card":
      return {
        eventName: "meeting/kelvo_viewProfile",
        eventData: { vid: place.get("person") ?? "", show_pt },
      };
  }
}
