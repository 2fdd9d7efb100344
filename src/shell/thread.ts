import { MessageChannel, type MessagePort, Worker } from "node:worker_threads";

export interface ShellThread {
  worker: Worker;
  /** Takes the options once; until then the thread only gets itself ready. */
  start: MessagePort;
}

/** A thread takes as long to start as it takes to find out whether a browser is wanted at all: both go side by side. */
export function prepareShellThread(): ShellThread {
  const { port1: start, port2: started } = new MessageChannel();
  const worker = new Worker(new URL("./boot.ts", import.meta.url), { workerData: started, transferList: [started] });
  return { worker, start };
}
