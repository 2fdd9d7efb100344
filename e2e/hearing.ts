import type { Page } from "playwright-core";
import { expect } from "vitest";
import { eventually } from "./eventually.ts";

/** Waits until the content of the canvas has changed. */
export async function moves(call: Page, canvas: string): Promise<void> {
  const look = () =>
    call.locator(canvas).evaluate((canvas: HTMLCanvasElement) => {
      const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
      return data.some((value) => value > 0) ? data.reduce((sum, value) => (sum * 31 + value) | 0, 7) : undefined;
    });
  const before = await eventually(async () => {
    const painted = await look();
    if (painted === undefined) throw new Error("Nothing is painted");
    return painted;
  });
  await expect.poll(look).not.toBe(before);
}

export const hears = (call: Page) =>
  expect.poll(async () => Math.max(...(await levelsHeard(call)), 0), { interval: 100 }).toBeGreaterThan(0.01);

/** How loud the other people are in this window, from 0 to 1 for each connection. */
export async function levelsHeard(page: Page): Promise<number[]> {
  return inConnections(page, async function (this: RTCPeerConnection[]) {
    const levels = this.map(async (connection) => {
      for (const [, { type, kind, audioLevel }] of await connection.getStats()) {
        if (type === "inbound-rtp" && kind === "audio") return audioLevel ?? 0;
      }
      return 0;
    });
    return Promise.all(levels);
  });
}

/** Calls `look` with all open connections of the page, without adding code to the page. */
async function inConnections<Result>(page: Page, look: (this: RTCPeerConnection[]) => Promise<Result>) {
  const devtools = await page.context().newCDPSession(page);
  try {
    const { result } = await devtools.send("Runtime.evaluate", { expression: "RTCPeerConnection.prototype" });
    const { objects } = await devtools.send("Runtime.queryObjects", { prototypeObjectId: result.objectId! });
    const answer = await devtools.send("Runtime.callFunctionOn", {
      objectId: objects.objectId!,
      functionDeclaration: `function() { return (${look}).call(this.filter((one) => one.connectionState !== "closed")); }`,
      awaitPromise: true,
      returnByValue: true,
    });
    return answer.result.value as Result;
  } finally {
    await devtools.detach();
  }
}
