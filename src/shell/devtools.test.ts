import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import { DevTools } from "./devtools.ts";

test("what a closed page was asked fails, and other pages still get their answers", async () => {
  const fromBrowser = new PassThrough();
  const devtools = new DevTools(new PassThrough(), fromBrowser);
  const say = (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`);

  const asked = Promise.allSettled(["closing", "staying"].map((page) => devtools.send("Page.enable", {}, page)));
  say({ method: "Target.detachedFromTarget", params: { sessionId: "closing" } });
  say({ id: 2, result: {} });

  expect((await asked).map(({ status }) => status)).toEqual(["rejected", "fulfilled"]);
});
