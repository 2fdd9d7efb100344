/**
 * For as long as it runs, the pages of a client report another system: those that are open and those that come.
 * `node_modules/.bin/node scripts/reportPlatform.ts PORT [PLATFORM]`; a client with `--trial` prints its port.
 * Calls and remote help begin elsewhere only, so their buttons can be tried in no other way.
 */
import { once } from "node:events";

interface Message {
  id?: number;
  method?: string;
  params: { sessionId: string; targetInfo: { type: string } };
}

/** Resolves once every open page does. Answers with the way back. */
export async function reportPlatform(port: number, platform = "Win32"): Promise<() => void> {
  const version = await fetch(`http://127.0.0.1:${port}/json/version`);
  const { webSocketDebuggerUrl } = (await version.json()) as { webSocketDebuggerUrl: string };
  const browser = new WebSocket(webSocketDebuggerUrl);
  await once(browser, "open");

  let lastId = 0;
  const waiting = new Map<number, () => void>();
  const send = (method: string, params: object, sessionId?: string) =>
    new Promise<void>((resolve) => {
      waiting.set(++lastId, resolve);
      browser.send(JSON.stringify({ id: lastId, method, params, sessionId }));
    });

  const opened: Promise<void>[] = [];
  browser.addEventListener("message", ({ data }) => {
    const { id, method, params }: Message = JSON.parse(data);
    if (id !== undefined) waiting.get(id)?.();
    if (method !== "Target.attachedToTarget") return;
    // The browser takes it back by itself when this connection ends. An empty name leaves the browser's own.
    const isPage = params.targetInfo.type === "page";
    if (isPage) opened.push(send("Emulation.setUserAgentOverride", { userAgent: "", platform }, params.sessionId));
    send("Runtime.runIfWaitingForDebugger", {}, params.sessionId);
  });
  await send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  await Promise.all(opened);
  return () => browser.close();
}

if (import.meta.main) {
  const [port, platform = "Win32"] = process.argv.slice(2);
  if (!port) throw new Error("Which port?");
  const takeBack = await reportPlatform(Number(port), platform);
  console.log(`Pages report ${platform} until you press Ctrl+C.`);
  process.once("SIGINT", takeBack);
  process.once("SIGTERM", takeBack);
}
