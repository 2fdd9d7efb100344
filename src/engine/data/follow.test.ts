/*
 * Runs a follower against an organisation in a temporary folder, with `heard` counting the events
 * passed on since the latest `start`. The follower's place is stored in the same folder, so `stop`
 * and `start` act like a restart of the client.
 */
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Follower, followEvents } from "./follow.ts";
import { type Organisation, openOrganisation } from "./organisation.ts";

let folder: string;
let organisation: Organisation;
let follower: Follower;
let heard: number;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-follow-"));
  start();
});

afterEach(() => {
  stop();
  rmSync(folder, { recursive: true });
});

function start(): void {
  heard = 0;
  organisation = openOrganisation(join(folder, "organisation.db"));
  follower = followEvents(organisation, folder, (events) => {
    heard += events.length;
  });
  follower.start();
}

function stop(): void {
  follower.stop();
  organisation.close();
}

function announce(times: number): void {
  organisation.commit((change) => {
    for (let time = 0; time < times; time++) {
      change.announce("push", { eventName: "network/change", eventData: { isNetworkReachable: true } });
    }
  });
}

test("old events are removed, and new ones still arrive", async () => {
  announce(999);
  await expect.poll(() => heard).toBe(999);
  organisation.commit((change) => change.run`UPDATE events SET time = 0`);
  // This event gets number 1000, and storing it deletes the 999 outdated ones, which therefore had
  // to be heard before.
  announce(1);
  expect(organisation.row`SELECT count(*) AS kept FROM events`).toMatchObject({ kept: 1 });
  await expect.poll(() => heard).toBe(1000);

  organisation.commit((change) => change.run`DELETE FROM events`);
  // Gets number 1001 although the table is empty; a second number 1 would lie behind the
  // follower's place.
  announce(1);

  await expect.poll(() => heard).toBe(1001);
});

test("events still arrive after the organisation's file was restored from a copy", async () => {
  const [file, copy] = [join(folder, "organisation.db"), join(folder, "copy.db")];
  stop();
  copyFileSync(file, copy);
  start();
  announce(5);
  await expect.poll(() => heard).toBe(5);
  stop();
  // The copy holds no events, but the follower has noted 5. Unless its place falls back to 0, the
  // next event, number 1, is passed over.
  copyFileSync(copy, file);
  start();

  announce(1);

  await expect.poll(() => heard).toBe(1);
});
