import type { MeetingCommands } from "../../bridge/commands/meetings.ts";
import type { ProgramRequest } from "../../bridge/meetings.ts";
import { FAILED, Refusal } from "../answers.ts";
import { passHost, peopleInRoom } from "../calls/meetingRooms.ts";
import type { Context, Handlers } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import { membersOf } from "../profile/departments.ts";
import { addPeople } from "./changes.ts";
import { requestFor } from "./programRequests.ts";
import { type StoredMeeting, storedMeetings } from "./records.ts";
import { ringPeople, secondsNow } from "./running.ts";
import { tellMeeting } from "./telling.ts";

type AnswerCommand =
  | "meeting/kelvo_selectContacts"
  | "meeting/kelvo_selectConversations"
  | "meeting/kelvo_showSelectWindow"
  | "meeting/askPerson";

/**
 * Answers to questions that the meeting program has asked in the main window. They apply to the meeting in which the
 * person is.
 */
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

  // Not needed: the meeting's window always shares the whole screen.
  "meeting/kelvo_showSelectWindow": () => {},

  "meeting/askPerson": ({ meetingId, task, over, scale }, context) => {
    const { organisation, push } = context;
    const { meeting } = organisation.commit((change) => requestIn(change, context, { meeting: Number(meetingId) }));
    push(requestFor(task, over, scale, meeting.id, peopleInRoom(organisation, meeting.room)));
  },
});

/**
 * The request to which an answer belongs. It has passed through the client, so it is only accepted for the meeting in
 * which the person is.
 */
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
