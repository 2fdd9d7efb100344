import { workerData } from "node:worker_threads";
import { type EngineThreadData, wakeHost } from "./thread.ts";

// The host's thread is blocked until the stores are open. If this thread fails before that, the host must be released.
process.on("exit", () => wakeHost((workerData as EngineThreadData).opened, "ended"));
await import("./worker.ts");
