// The browser takes longest to start: it is on its way while the rest of this thread is loaded.
import "./ownBrowser.ts";

await import("./worker.ts");
