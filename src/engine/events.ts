import type { UserId } from "../bridge/ids.ts";
import type { Pushes } from "../bridge/pushes.ts";
import { type CallEvents, callHearing } from "./calls/events.ts";
import type { Context } from "./context.ts";
import { type ChatEvents, chatHearing } from "./conversation/events.ts";
import { driveNews } from "./drive/state.ts";
import { type ProfileEvents, profileHearing } from "./profile/events.ts";
import { timedWorks } from "./timedWorks.ts";
import { doDueWork } from "./timekeeping.ts";
import { appNews } from "./workbench/news.ts";

/** A push with the record that belongs to its name. */
export type Push = { [Name in keyof Pushes]: { eventName: Name; eventData: Pushes[Name] } }[keyof Pushes];

/** Everything that can be announced to the organisation, with what it says. */
export interface Events extends ProfileEvents, ChatEvents, CallEvents {
  /** The same for every client. */
  push: Push;
  /** The same for every client on which one of these people is signed in. */
  pushTo: { userIds: UserId[]; push: Push };
  /** Applications, their groups, their key figures, or who may use them. */
  appsChanged: Record<never, never>;
  /** The organisation has switched the drive on or off. */
  driveSwitched: Record<never, never>;
  /** A trial has moved the clock of calls and meetings. */
  clockMoved: Record<never, never>;
}

/** What this client gets to hear of an event: nothing when its person is not concerned. */
export type Hearing<Table> = { [Kind in keyof Table]: (event: Table[Kind], context: Context) => Push[] };

export const hearing: Hearing<Events> = {
  push: (push) => [push],
  pushTo: ({ userIds, push }, { session }) => (session.userId && userIds.includes(session.userId) ? [push] : []),
  ...profileHearing,
  ...chatHearing,
  ...callHearing,
  appsChanged: (_, context) => appNews(context),
  driveSwitched: (_, context) => driveNews(context),
  clockMoved: (_, context) => {
    doDueWork(context, timedWorks);
    return [];
  },
  // Whoever comes into a department gets its applications too.
  directoryChanged: (change, context) => [...profileHearing.directoryChanged(change, context), ...appNews(context)],
};
