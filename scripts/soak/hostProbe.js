// Loaded into each thread of the host. It is JavaScript, because TypeScript would load a compiler into each thread and
// change the measured memory.
import { getHeapStatistics } from "node:v8";
import { BroadcastChannel, isMainThread } from "node:worker_threads";

function tellKept() {
  globalThis.gc();
  const { used_heap_size, external_memory } = getHeapStatistics();
  console.log(`kept ${used_heap_size + external_memory}`);
}

const threads = new BroadcastChannel("soak").unref();
threads.onmessage = tellKept;
if (isMainThread) {
  process.on("SIGUSR2", () => {
    threads.postMessage("");
    tellKept();
  });
}
