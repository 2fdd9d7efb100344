import type { EngineEvents } from "../bridge/native.ts";
import type { CommandTable, HandlersFor } from "./answers.ts";
import type { Installation } from "./data/installation.ts";
import type { Organisation } from "./data/organisation.ts";
import type { Push } from "./events.ts";
import type { Log } from "./log.ts";

/** What a command has to work with. */
export interface Context {
  log: Log;
  installation: Installation;
  organisation: Organisation;
  /** To this client only. What others hear of too is announced in the organisation's file. */
  push(push: Push): void;
  emit<Name extends keyof EngineEvents>(name: Name, ...args: EngineEvents[Name]): void;
  /** Ends all pushes to this client. */
  release(): void;
}

export type Handlers<Table extends CommandTable<Table>> = HandlersFor<Table, Context>;
