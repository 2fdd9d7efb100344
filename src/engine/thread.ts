import type { MessagePort } from "node:worker_threads";
import type { EngineEvents } from "../bridge/native.ts";

export interface EngineOptions {
  /** Where this installation keeps its own data. */
  dataDir: string;
  /** The file in which all clients of the organisation meet. */
  organisationFile: string;
  /** Takes orders for tests. */
  trial: boolean;
}

/** What the host's thread asks of the engine's. */
export type HostMessage =
  | { kind: "call"; call: number; command: string; argsText: string | undefined }
  | { kind: "open"; startRecordText: string; done: Int32Array; outcome: MessagePort }
  | { kind: "listen" };

/** The answer to "open": why the stores cannot be used, or nothing. */
export interface OpenOutcome {
  failure?: string;
}

export type EngineMessage =
  { kind: "answer"; call: number; answerText: string } | { kind: "event"; event: keyof EngineEvents; args: unknown[] };
