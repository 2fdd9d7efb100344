import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Organisation, openOrganisation } from "./organisation.ts";

let folder: string;
let organisation: Organisation;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-organisation-"));
  organisation = openOrganisation(join(folder, "organisation.db"));
});

afterEach(() => {
  organisation.close();
  rmSync(folder, { recursive: true });
});

const stored = () =>
  organisation.row`SELECT (SELECT value FROM switches WHERE key = 'autoDownloadSize') AS size, (SELECT count(*) FROM events) AS events`;

test("work and its events are stored together or not at all", () => {
  const before = stored();
  const fail = () =>
    organisation.commit((change) => {
      change.run`UPDATE switches SET value = '1' WHERE key = 'autoDownloadSize'`;
      change.announce("push", { eventName: "network/change", eventData: { isNetworkReachable: false } });
      throw new Error("no");
    });
  const wait = () =>
    organisation.commit(async (change) => {
      change.run`UPDATE switches SET value = '1' WHERE key = 'autoDownloadSize'`;
    });

  expect(fail).toThrow("no");
  expect(wait).toThrow("cannot wait");
  expect(() => organisation.rows`DELETE FROM switches RETURNING key`).toThrow("readonly");
  expect(stored()).toEqual(before);
});
