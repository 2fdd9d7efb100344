import type { UserId } from "../bridge/ids.ts";
import type { EngineEvents } from "../bridge/native.ts";
import type { CommandTable, HandlersFor } from "./answers.ts";
import type { Installation } from "./data/installation.ts";
import type { Organisation } from "./data/organisation.ts";
import type { Push } from "./events.ts";
import type { Log } from "./log.ts";
import type { Session } from "./profile/session.ts";
import type { Sites } from "./sites/sites.ts";

/** What a command has to work with. */
export interface Context {
  log: Log;
  /** Where this installation keeps its own data. */
  dataDir: string;
  /** A test drives this client: it leaves nothing outside of `dataDir`. */
  isTrial: boolean;
  /** The client's own, in digits and dots. */
  version: string;
  session: Session;
  /** Who is signed in here. To ask for it refuses the command when nobody is. */
  readonly me: UserId;
  installation: Installation;
  organisation: Organisation;
  sites: Sites;
  /** To this client only. What others hear of too is announced in the organisation's file. */
  push(push: Push): void;
  emit<Name extends keyof EngineEvents>(name: Name, ...args: EngineEvents[Name]): void;
  /** Ends all pushes to this client. */
  release(): void;
}

export type Handlers<Table extends CommandTable<Table>> = HandlersFor<Table, Context>;
