import type { UserId } from "../bridge/ids.ts";
import type { EngineEvents } from "../bridge/native.ts";
import type { CommandTable, HandlersFor } from "./answers.ts";
import type { Installation } from "./data/installation.ts";
import type { Organisation } from "./data/organisation.ts";
import type { Push } from "./events.ts";
import type { Log } from "./log.ts";
import type { Session } from "./profile/session.ts";
import type { Sites } from "./sites/sites.ts";

/** What each command gets besides its arguments. */
export interface Context {
  log: Log;
  /** The folder for this client's own data. */
  dataDir: string;
  /** A test or trial runs this client: it writes nothing outside of `dataDir`. */
  isTrial: boolean;
  /** Version of this client, for example "2.7.1". */
  version: string;
  session: Session;
  /** The person who is signed in. Reading this throws a refusal when nobody is. */
  readonly me: UserId;
  installation: Installation;
  organisation: Organisation;
  sites: Sites;
  /** Sends a push to this client only. For all clients, announce an event in the organisation's file. */
  push(push: Push): void;
  emit<Name extends keyof EngineEvents>(name: Name, ...args: EngineEvents[Name]): void;
  /** Ends all pushes. */
  release(): void;
}

export type Handlers<Table extends CommandTable<Table>> = HandlersFor<Table, Context>;
