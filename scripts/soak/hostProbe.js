// Loaded into each thread of the host. JavaScript, because TypeScript would bring the compiler into each of them.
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
