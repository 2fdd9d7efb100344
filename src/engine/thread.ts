import type { MessagePort } from "node:worker_threads";
import type { EngineEvents } from "../bridge/native.ts";
import type { Failure } from "../common/trouble.ts";

export interface EngineOptions {
  /** The folder for this client's own data. */
  dataDir: string;
  /** The organisation's file, which all clients share. */
  organisationFile: string;
  /** Accepts commands for tests. */
  trial: boolean;
}

export interface EngineThreadData extends EngineOptions {
  /** The host's thread waits until this is no longer 0. */
  opened: Int32Array;
}

export const OPENING = { answered: 1, ended: 2 } as const;

export function wakeHost(opened: Int32Array, why: keyof typeof OPENING): void {
  Atomics.store(opened, 0, OPENING[why]);
  Atomics.notify(opened, 0);
}

/** How far the engine is with holding still while the client is suspended. */
export const PAUSE = { wanted: 0, begun: 1, over: 2 } as const;

/** Messages from the host's thread to the engine's. */
export type HostMessage =
  | { kind: "call"; call: number; command: string; argsText: string | undefined }
  | { kind: "open"; startRecordText: string; outcome: MessagePort }
  | { kind: "listen" }
  | { kind: "pause"; state: Int32Array };

/** The answer to "open". */
export interface OpenOutcome {
  /** Why the stores cannot be used. */
  failure?: Failure;
  /** Path under which the client's damaged store was kept, if it was replaced. */
  damaged?: string;
}

export type EngineMessage =
  { kind: "answer"; call: number; answerText: string } | { kind: "event"; event: keyof EngineEvents; args: unknown[] };
