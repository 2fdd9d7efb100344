import type { Pushes } from "../bridge/pushes.ts";
import type { Context } from "./context.ts";

/** A push with the record that belongs to its name. */
export type Push = { [Name in keyof Pushes]: { eventName: Name; eventData: Pushes[Name] } }[keyof Pushes];

/** Everything that can be announced to the organisation, with what it says. */
export interface Events {
  /** The same for every client. */
  push: Push;
}

/** What this client gets to hear of an event: nothing when its account is not concerned. */
type Hearing = { [Kind in keyof Events]: (event: Events[Kind], context: Context) => Push[] };

export const hearing: Hearing = {
  push: (push) => [push],
};
