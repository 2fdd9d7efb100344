import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { MeetingStatus } from "../../common/codes/meeting.ts";
import { sampleMeetingCalledOff } from "../meetings/sample.ts";
import { openDatabase } from "./database.ts";
import { type Organisation, openOrganisation, versions } from "./organisation.ts";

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

test("a change and its events are stored together or not at all", () => {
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

test("a later version can change any table, in new and existing files", () => {
  const tables = organisation.rows<{ name: string }>`
    SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table'
      AND name NOT LIKE 'sqlite_%' AND name <> 'half_indexed_messages'`; // filled by a trigger that names no columns
  organisation.close();
  const addColumns = tables.map(({ name }) => `ALTER TABLE ${name} ADD COLUMN later INTEGER DEFAULT 7;`).join("\n");
  const later = `${addColumns} ALTER TABLE people DROP COLUMN later;`;
  const columns = ["organisation.db", "new.db"].map((file) => {
    const database = openDatabase(join(folder, file), { versions: [...versions, later], synchronous: "NORMAL" });
    const found = database.row<{ later: number }>`SELECT DISTINCT later FROM apps`?.later;
    database.close();
    return found;
  });

  expect(columns).toEqual([7, 7]);
});

test("the sample's meeting of an older file calls nobody any more, unless somebody has made it their own", () => {
  const older = versions.slice(0, versions.indexOf(sampleMeetingCalledOff));
  const statuses = [0, 1].map((changedAfter) => {
    const file = join(folder, `older${changedAfter}.db`);
    const database = openDatabase(file, { versions: older, synchronous: "NORMAL" });
    database.run`UPDATE meetings SET status = 0, begins = unixepoch() + 60, updated = created + ${changedAfter}`;
    database.close();
    const renewed = openOrganisation(file);
    const { status } = renewed.row<{ status: number }>`SELECT status FROM meetings`!;
    renewed.close();
    return status;
  });

  expect(statuses).toEqual([MeetingStatus.Quit, MeetingStatus.Waiting]);
});
