import type { MessagePort } from "node:worker_threads";
import type { EngineEvents } from "../bridge/native.ts";
import type { Failure } from "../common/trouble.ts";

export interface EngineOptions {
  /** Where this installation keeps its own data. */
  dataDir: string;
  /** The file in which all clients of the organisation meet. */
  organisationFile: string;
  /** Takes orders for tests. */
  trial: boolean;
}

export interface EngineThreadData extends EngineOptions {
  /** Shared with the host, which waits for it to leave 0. */
  opened: Int32Array;
}

export const OPENING = { answered: 1, ended: 2 } as const;

export function wakeHost(opened: Int32Array, why: keyof typeof OPENING): void {
  Atomics.store(opened, 0, OPENING[why]);
  Atomics.notify(opened, 0);
}

/** What the host's thread asks of the engine's. */
export type HostMessage =
  | { kind: "call"; call: number; command: string; argsText: string | undefined }
  | { kind: "open"; startRecordText: string; outcome: MessagePort }
  | { kind: "listen" };

/** The answer to "open". */
export interface OpenOutcome {
  /** Why the stores cannot be used. */
  failure?: Failure;
  /** Where the installation's own store lies that had to be replaced. */
  damaged?: string;
}

export type EngineMessage =
  { kind: "answer"; call: number; answerText: string } | { kind: "event"; event: keyof EngineEvents; args: unknown[] };
