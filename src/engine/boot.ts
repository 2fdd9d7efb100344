import { workerData } from "node:worker_threads";
import { type EngineThreadData, wakeHost } from "./thread.ts";

// The host stands still until the stores are open: it must not go on waiting for a thread that could not even load.
process.on("exit", () => wakeHost((workerData as EngineThreadData).opened, "ended"));
await import("./worker.ts");
