import type { MeetingCommands } from "../../bridge/commands/meetings.ts";
import type { ProgramRequest } from "../../bridge/meetings.ts";
import { FAILED, Refusal } from "../answers.ts";
import { passHost, peopleInRoom, present } from "../calls/meetingRooms.ts";
import type { Context, Handlers } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import { membersOf } from "../profile/departments.ts";
import { SITES } from "../sites/addresses.ts";
import { letIn } from "../sites/signIns.ts";
import { addPeople, tellMeeting } from "./changes.ts";
import { type StoredMeeting, storedMeetings } from "./records.ts";
import { ringPeople, secondsNow } from "./taking.ts";

type AnswerCommand =
  | "meeting/kelvo_selectContacts"
  | "meeting/kelvo_selectConversations"
  | "meeting/kelvo_showSelectWindow"
  | "meeting/programAddress";

/** What somebody has chosen for the meeting program takes effect at once, for the meeting in which they are. */
export const programAnswers = (
  share: (context: Context, id: string, conversations: MeetingCommands["message/meetingcard"]["args"]["conid"]) => void,
): Handlers<Pick<MeetingCommands, AnswerCommand>> => ({
  "meeting/kelvo_selectContacts": (answer, context) => {
    if (answer.OnSelectWndClose) return;
    const { organisation, me } = context;
    organisation.commit((change) => {
      const { meeting, purpose } = requestIn(change, context, answer.r_data);
      const chosen = [...answer.selected_user_ids, ...membersOf(change, answer.selected_department_ids)];
      if (purpose === "host") {
        const [next] = chosen;
        if (next && peopleInRoom(change, meeting.room).includes(next)) passHost(change, meeting.room, me, next);
      } else {
        addPeople(change, meeting.id, chosen);
        ringPeople(change, meeting.id, chosen);
      }
      tellMeeting(change, meeting.id, secondsNow(change));
    });
  },

  "meeting/kelvo_selectConversations": ({ conv_ids, r_data }, context) => {
    if (conv_ids.length === 0) return;
    const { meeting } = context.organisation.commit((change) => requestIn(change, context, r_data));
    share(context, String(meeting.id), conv_ids);
  },

  "meeting/kelvo_showSelectWindow": ({ b_cancle, is_desktop, device_id, window_id, r_data }, context) => {
    if (b_cancle) return;
    const { organisation, me } = context;
    const screen = is_desktop ? `屏幕 ${Number(device_id) + 1}` : `窗口 ${window_id}`;
    organisation.commit((change) => present(change, requestIn(change, context, r_data).meeting.room, me, screen));
  },

  "meeting/programAddress": async ({ meetingId }, { organisation, session, sites, me }) => {
    const visitor = { person: me, session: session.fingerprint ?? "" };
    const address = new URL(`http://${SITES.meeting.address}:${await sites.port()}/${Number(meetingId)}`);
    address.searchParams.set("code", letIn(organisation, "code", address.hostname, visitor));
    return { address: address.href };
  },
});

/** It has come back by way of the client: only the meeting in which the person is counts. */
function requestIn(change: Change, { me }: Context, given: unknown): Asked {
  const { meeting: id, purpose } = (given ?? {}) as Partial<ProgramRequest>;
  const [meeting] = storedMeetings(change, [Number(id)]);
  if (!meeting?.room || !peopleInRoom(change, meeting.room).includes(me)) throw new Refusal(FAILED);
  return { meeting, purpose: purpose ?? "invite" };
}

interface Asked {
  meeting: StoredMeeting;
  purpose: ProgramRequest["purpose"];
}
