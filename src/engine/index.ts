import { EventEmitter } from "node:events";
import { MessageChannel, type MessagePort, receiveMessageOnPort, Worker } from "node:worker_threads";
import type { EngineLibrary } from "../bridge/native.ts";
import { UNREACHABLE } from "./answers.ts";
import type { EngineMessage, EngineOptions, HostMessage, OpenOutcome } from "./thread.ts";

const LONGEST_OPENING_MS = 5000;
/** Nobody may take a lost engine for a wrong password. */
const LOST = JSON.stringify({ code: UNREACHABLE });

/** The engine works in a thread of its own: the host's thread only posts and receives. */
export function openEngine(options: EngineOptions): EngineLibrary {
  const worker = new Worker(new URL("./worker.ts", import.meta.url), { workerData: options });
  const post = (message: HostMessage, transfer: MessagePort[] = []) => worker.postMessage(message, transfer);
  const pusher = new EventEmitter();
  const callbacks = new Map<number, (answerText: string) => void>();
  let calls = 0;
  let ended = false;

  const settle = (call: number, answerText: string) => {
    const callback = callbacks.get(call);
    callbacks.delete(call);
    callback?.(answerText);
  };

  worker.on("message", (message: EngineMessage) => {
    if (message.kind === "answer") settle(message.call, message.answerText);
    else pusher.emit(message.event, ...message.args);
  });
  worker.on("error", (error) => console.error("The engine broke down:", error));
  worker.on("exit", () => {
    ended = true;
    for (const call of [...callbacks.keys()]) settle(call, LOST);
  });

  return {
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
      const done = new Int32Array(new SharedArrayBuffer(4));
      const { port1, port2 } = new MessageChannel();
      post({ kind: "open", startRecordText, done, outcome: port2 }, [port2]);
      Atomics.wait(done, 0, 0, LONGEST_OPENING_MS);
      const outcome: OpenOutcome = receiveMessageOnPort(port1)?.message ?? { failure: "it does not answer" };
      port1.close();
      if (outcome.failure === undefined) return 0;
      console.error(`The engine cannot start: ${outcome.failure}`);
      return 1;
    },
  };
}
