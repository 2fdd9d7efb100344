/** Devices, connections and screen sharing for calls and remote help. Both sides of the room are in one page. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { beforeAll, expect, inject, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import type { MediaOrder } from "../src/bridge/media.ts";
import { DeviceError } from "../src/common/codes/call.ts";
import { makeSpeech } from "../src/engine/message/speaking.ts";
import { listWindows, screenNotice } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { levelsHeard } from "./hearing.ts";
import type {} from "./mediaPage.ts";
import { scriptOf } from "./pieces.ts";
import { withoutServer } from "./situations.ts";

type Side = "anna" | "ben";

let script: string;
beforeAll(async () => {
  script = await scriptOf("e2e/mediaPage.ts");
});

async function begin(env?: NodeJS.ProcessEnv): Promise<Page> {
  const { page } = await withoutServer({ env });
  await page.evaluate(script);
  return page;
}

const order = (page: Page, who: Side, order: MediaOrder) =>
  page.evaluate(([who, order]) => mediaPage.order(who, order), [who, order] as const);

async function connect(page: Page): Promise<void> {
  await order(page, "ben", { do: "connect", connectionId: "1", userId: "anna" as UserId, calls: false });
  await order(page, "anna", { do: "connect", connectionId: "1", userId: "ben" as UserId, calls: true });
}

const open = (page: Page, who: Side, device: "camera" | "microphone") =>
  order(page, who, { do: "device", device, isOpen: true });

const side = (page: Page, who: Side) =>
  page.evaluate((who) => {
    const { seen, reports, inputs } = mediaPage.sides[who];
    return { seen, reports, inputs };
  }, who);

test("two clients see and hear each other until a microphone is switched off", async () => {
  const KELVO_VOICE = join(inject("runFolder"), "voice.wav");
  writeFileSync(KELVO_VOICE, makeSpeech("春江潮水连海平").sound);
  const page = await begin({ KELVO_VOICE });
  await connect(page);
  for (const who of ["anna", "ben"] as const) {
    expect(await open(page, who, "camera")).toBe(0);
    expect(await open(page, who, "microphone")).toBe(0);
  }

  await expect.poll(() => side(page, "anna")).toMatchObject({ seen: { me: { width: 640, height: 480 }, ben: {} } });
  await expect.poll(() => side(page, "ben")).toMatchObject({ seen: { me: {}, anna: {} } });
  const { count } = (await side(page, "ben")).seen.anna!;
  await expect.poll(async () => (await side(page, "ben")).seen.anna!.count).toBeGreaterThan(count + 5);
  await expect.poll(async () => Math.min(...(await levelsHeard(page)))).toBeGreaterThan(0.01);
  await expect.poll(async () => (await side(page, "anna")).reports).toEqual([{ isTalking: true }]);

  await order(page, "anna", { do: "mute", isMuted: true });
  await expect.poll(async () => (await side(page, "anna")).reports.at(-1)).toEqual({ isTalking: false });
  await expect.poll(async () => Math.min(...(await levelsHeard(page)))).toBeLessThan(0.0001);

  await order(page, "ben", { do: "end" });
  await expect
    .poll(async () => (await side(page, "anna")).reports.at(-1))
    .toEqual({ connections: [{ connectionId: "1", state: "gone" }] });
});

test("clients without any device are connected all the same", async () => {
  const page = await begin();
  await connect(page);
  expect(await order(page, "ben", { do: "screen", isOpen: true, drawMouse: false })).toBe(0);
  await expect.poll(async () => (await side(page, "anna")).seen.ben).toMatchObject({ width: 1920, height: 1080 });

  // Her input takes the same way, together with the size in which she sees his screen.
  const operations = [{ opType: 1, keyOp: 0, keyCode: 65 } as const];
  expect(await order(page, "anna", { do: "operate", operations })).toBe(0);
  const picture = { width: 1920, height: 1080 };
  await expect.poll(async () => (await side(page, "ben")).inputs).toEqual([{ operations, picture }]);
});

test.each([
  ["no-camera", DeviceError.kCameraMissing, 0],
  ["refused", DeviceError.kCameraRefused, DeviceError.kMicrophoneRefused],
])("each unusable device is reported: %s", async (KELVO_DEVICES, camera, microphone) => {
  const page = await begin({ KELVO_DEVICES });
  expect([await open(page, "anna", "camera"), await open(page, "anna", "microphone")]).toEqual([camera, microphone]);
});

test("screen sharing replaces the camera and restores it, without any window of the browser", async () => {
  const page = await begin();
  await connect(page);
  await open(page, "anna", "camera");
  const seenByBen = async () => (await side(page, "ben")).seen.anna;
  const widthForBen = async () => (await seenByBen())?.width ?? 0;
  await expect.poll(widthForBen).toBeGreaterThan(0);

  const before = await eventually(listWindows); // a window may just be closing
  expect(await order(page, "anna", { do: "screen", isOpen: true, drawMouse: true })).toBe(0);
  await expect.poll(seenByBen).toMatchObject({ width: 1920, height: 1080 });
  await expect.poll(async () => (await side(page, "anna")).reports).toContainEqual({ isScreenSent: true });
  const end = await eventually(async () => {
    expect(await listWindows()).toEqual(before);
    const notice = await screenNotice();
    expect(notice.isSeen).toBe(false);
    return notice.end;
  });
  await end();
  await expect.poll(async () => (await side(page, "anna")).reports).toContainEqual({ isScreenSent: false });
  await expect.poll(widthForBen).toBeLessThanOrEqual(640); // it may be less on a busy machine
});

test("an open microphone does not crash the browser after a while", async () => {
  const page = await begin();
  expect(await open(page, "anna", "microphone")).toBe(0);
  await sleep(20_000); // with one wrong switch the browser crashed after ten seconds
  expect(await open(page, "anna", "camera")).toBe(0);
});
