/*
 * Feeds DevTools hand-written browser messages through a stream and checks how its pending calls
 * settle. Calls are numbered from 1 in the order they are sent, so an answer names its call by
 * position.
 */
import { PassThrough } from "node:stream";
import { expect, test, vi } from "vitest";
import { DevTools } from "./devtools.ts";
import { reportFault } from "./faults.ts";

vi.mock("./faults.ts");

function start() {
  const fromBrowser = new PassThrough();
  const devtools = new DevTools(new PassThrough(), fromBrowser);
  return { devtools, say: (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`) };
}

test("requests to a closed page fail, and other pages still answer", async () => {
  const { devtools, say } = start();
  const asked = Promise.allSettled(["closing", "staying"].map((page) => devtools.send("Page.enable", {}, page)));
  // Rejects call 1 by its session, without naming an id, while call 2 stays open for the answer
  // that follows.
  say({ method: "Target.detachedFromTarget", params: { sessionId: "closing" } });
  say({ id: 2, result: {} });

  expect((await asked).map(({ status }) => status)).toEqual(["rejected", "fulfilled"]);
});

test("an unknown call to the browser is reported once, a late one is not", async () => {
  const { devtools, say } = start();
  const unknown = { code: -32601, message: "'Page.enable' wasn't found" };
  const wrong = { code: -32602, message: "Invalid parameters", data: "Failed to deserialize params.name" };
  // Has the same code as the wrong parameters above, but the leading "No " marks a target that has
  // gone, so it is not reported.
  const late = { code: -32602, message: "No target with given id found" };
  const asked = Promise.allSettled([
    devtools.send("Page.enable", {}),
    devtools.send("Page.enable", {}),
    devtools.send("Target.closeTarget", { targetId: "closed" }),
    devtools.send("Runtime.addBinding", { name: "a" }),
  ]);
  for (const [at, error] of [unknown, unknown, late, wrong].entries()) say({ id: at + 1, error });

  expect((await asked).every(({ status }) => status === "rejected")).toBe(true);
  // Two refusals of Page.enable give one report, because DevTools remembers the methods it has
  // reported.
  expect(vi.mocked(reportFault).mock.calls).toEqual([
    ["The browser refuses Page.enable", unknown.message],
    ["The browser refuses Runtime.addBinding", `${wrong.message} ${wrong.data}`],
  ]);
});
