/*
 * Turns announced changes of people, the directory, sessions and the like into pushes for one
 * client. `ProfileEvents` ties each event's name to its payload, and `profileEventHandlers`
 * answers the same names. Changes of people and departments give nothing without a signed-in
 * account; the other events go straight to handlers from neighbouring modules.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { EventHandlers, Push } from "../events.ts";
import type { ApplicationChange } from "./deviceApplications.ts";
import { hearApplication } from "./devices.ts";
import { changePushes, type DirectoryChange } from "./directory.ts";
import { hearInvitation, type Invitation } from "./permissions.ts";
import { hearPhone, type PhoneAnswer } from "./phoneAnswers.ts";
import { hearPresence, type PresenceChange } from "./presence.ts";
import { recordsOf } from "./records.ts";
import { hearEnd, type SessionEnd } from "./session.ts";

export interface ProfileEvents {
  sessionEnded: SessionEnd;
  presenceChanged: PresenceChange;
  /** Records of these people have changed, for everybody or for one viewer. */
  peopleChanged: { userIds: UserId[]; viewer?: UserId };
  invited: Invitation;
  directoryChanged: DirectoryChange;
  applicationChanged: ApplicationChange;
  phoneAnswered: PhoneAnswer;
}

/** Pages ignore longer lists. */
const RECORDS_IN_A_PUSH = 200;

export const profileEventHandlers: EventHandlers<ProfileEvents> = {
  sessionEnded: hearEnd,
  invited: hearInvitation,
  applicationChanged: hearApplication,
  phoneAnswered: hearPhone,
  presenceChanged: hearPresence,

  peopleChanged: ({ userIds, viewer }, { session, organisation }) => {
    const { userId: me } = session;
    if (!me || (viewer && viewer !== me)) return [];
    // A change meant for one viewer keeps strangers, since a removed contact has just become one
    // and the page must learn it.
    const known = recordsOf(organisation, me, userIds).filter(({ isStranger }) => viewer || !isStranger);
    const pushes: Push[] = [];
    // 450 records go out as 200, 200 and 50, and an empty list sends nothing.
    for (let start = 0; start < known.length; start += RECORDS_IN_A_PUSH) {
      const users = known.slice(start, start + RECORDS_IN_A_PUSH);
      pushes.push({ eventName: "profile/usersUpdateEnd", eventData: { users } });
    }
    return pushes;
  },

  directoryChanged: (change, context) => (context.session.userId ? changePushes(context, change) : []),
};
