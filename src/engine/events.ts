import type { UserId } from "../bridge/ids.ts";
import type { Pushes } from "../bridge/pushes.ts";
import { type CallEvents, callEventHandlers } from "./calls/events.ts";
import type { Context } from "./context.ts";
import { type ChatEvents, chatEventHandlers } from "./conversation/events.ts";
import { driveNews } from "./drive/state.ts";
import { type ProfileEvents, profileEventHandlers } from "./profile/events.ts";
import { timedWorks } from "./timedWorks.ts";
import { doDueWork, steadyClock } from "./timekeeping.ts";
import { appNews } from "./workbench/news.ts";

/** The name of a push with its data. */
export type Push = { [Name in keyof Pushes]: { eventName: Name; eventData: Pushes[Name] } }[keyof Pushes];

/** Events that a client can announce to all clients of the organisation, with their data. */
export interface Events extends ProfileEvents, ChatEvents, CallEvents {
  /** The same push for every client. */
  push: Push;
  /** The same push for these people. */
  pushTo: { userIds: UserId[]; push: Push };
  /** Something about applications has changed: their groups, figures, or who may use them. */
  appsChanged: Record<never, never>;
  /** The organisation has switched the drive on or off. */
  driveSwitched: Record<never, never>;
  /** A test has moved the clock of calls and meetings. */
  clockMoved: Record<never, never>;
}

/** Handlers of events. Each returns the pushes for this client, none if the event does not concern its person. */
export type EventHandlers<Table> = { [Kind in keyof Table]: (event: Table[Kind], context: Context) => Push[] };

export const eventHandlers: EventHandlers<Events> = {
  push: (push) => [push],
  pushTo: ({ userIds, push }, { session }) => (session.userId && userIds.includes(session.userId) ? [push] : []),
  ...profileEventHandlers,
  ...chatEventHandlers,
  ...callEventHandlers,
  appsChanged: (_, context) => appNews(context),
  driveSwitched: (_, context) => driveNews(context),
  clockMoved: (_, context) => {
    steadyClock.trust();
    doDueWork(context, timedWorks);
    return [];
  },
  // A department may have applications of its own, so these may have changed too.
  directoryChanged: (change, context) => [
    ...profileEventHandlers.directoryChanged(change, context),
    ...appNews(context),
  ],
};
