import { EventEmitter } from "node:events";
import { MessageChannel, type MessagePort, receiveMessageOnPort, Worker } from "node:worker_threads";
import type { EngineLibrary } from "../bridge/native.ts";
import { UNREACHABLE } from "../common/codes/serverError.ts";
import type { Failure } from "../common/trouble.ts";
import {
  type EngineMessage,
  type EngineOptions,
  type HostMessage,
  OPENING,
  type OpenOutcome,
  PAUSE,
} from "./thread.ts";

/** The first start fills the stores with sample data, perhaps on a busy machine. */
const LONGEST_OPENING_MS = 30_000;
const LONGEST_WAIT_FOR_PAUSE_MS = 1000;
/** A network error: pages must not take a lost engine for a wrong password. */
const LOST = JSON.stringify({ code: UNREACHABLE });

export interface Engine extends EngineLibrary {
  /** Why the engine did not start, or why its thread has ended. */
  lost: Promise<Failure>;
  /** Path of the damaged store, if this start has replaced one. */
  damagedStore(): string | undefined;
  /**
   * Lets go of everything that clients of others would wait for, and holds the engine still until the returned function
   * is called.
   */
  pause(): Promise<() => void>;
}

/** Starts the engine in a thread of its own. The host's thread only passes messages. */
export function openEngine(options: EngineOptions): Engine {
  const opened = new Int32Array(new SharedArrayBuffer(4));
  const worker = new Worker(new URL("./boot.ts", import.meta.url), { workerData: { ...options, opened } });
  const post = (message: HostMessage, transfer: MessagePort[] = []) => worker.postMessage(message, transfer);
  const pusher = new EventEmitter();
  const callbacks = new Map<number, (answerText: string) => void>();
  const lost = Promise.withResolvers<Failure>();
  let calls = 0;
  let ended = false;
  let damagedStore: string | undefined;

  const settle = (call: number, answerText: string) => {
    const callback = callbacks.get(call);
    callbacks.delete(call);
    callback?.(answerText);
  };

  worker.on("message", (message: EngineMessage) => {
    if (message.kind === "answer") settle(message.call, message.answerText);
    else pusher.emit(message.event, ...message.args);
  });
  worker.on("error", (error) => lost.resolve({ reason: `The engine broke down: ${error.stack}` }));
  worker.on("exit", () => {
    ended = true;
    lost.resolve({ reason: "The engine has ended" });
    for (const call of [...callbacks.keys()]) settle(call, LOST);
  });

  return {
    lost: lost.promise,
    damagedStore: () => damagedStore,

    async pause() {
      const state = new Int32Array(new SharedArrayBuffer(4));
      post({ kind: "pause", state });
      await Atomics.waitAsync(state, 0, PAUSE.wanted, LONGEST_WAIT_FOR_PAUSE_MS).value;
      return () => {
        Atomics.store(state, 0, PAUSE.over);
        Atomics.notify(state, 0);
      };
    },

    invoke(command, argsText, callback) {
      if (ended) return void setImmediate(callback, LOST);
      calls += 1;
      callbacks.set(calls, callback);
      post({ kind: "call", call: calls, command, argsText });
    },

    createPusher() {
      post({ kind: "listen" });
      return pusher;
    },

    initKelvoSDK(startRecordText) {
      const { port1, port2 } = new MessageChannel();
      post({ kind: "open", startRecordText, outcome: port2 }, [port2]);
      Atomics.wait(opened, 0, 0, LONGEST_OPENING_MS);
      if (opened[0] === OPENING.ended) return 1; // the "error" event tells why
      const outcome: OpenOutcome = receiveMessageOnPort(port1)?.message ?? {
        failure: { reason: "it does not answer" },
      };
      port1.close();
      damagedStore = outcome.damaged;
      if (outcome.failure === undefined) return 0;
      lost.resolve({ ...outcome.failure, reason: `The engine cannot start: ${outcome.failure.reason}` });
      return 1;
    },
  };
}
