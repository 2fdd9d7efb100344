/*
 * Damages or ages the client's store on disk and checks what is left after the next opening. Each
 * test finds a closed store with one fact and 1000 file places, so its bytes can be changed
 * directly. The first tests overwrite parts of the file and have `mend` replace it; the later ones
 * build a store from the first few `versions` and let `openInstallation` update it.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { RoomId } from "../conversation/rooms.ts";
import { isNoted } from "../message/outgoingFiles.ts";
import { openDatabase } from "./database.ts";
import { openInstallation, openMendedInstallation, versions } from "./installation.ts";

const PAGE = 4096;
const PATHS = 1000;

let dataDir: string;
let file: string;

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "kelvo-installation-"));
  file = join(dataDir, "engine.db");
  const { installation } = openMendedInstallation(dataDir);
  installation.run`INSERT INTO facts VALUES ('', 'device', '"mine"')`;
  installation.transaction(() => {
    for (let at = 0; at < PATHS; at++) {
      const file = String(at).padStart(8, "0");
      installation.run`INSERT INTO local_files VALUES ('1', ${file}, ${`/home/lin/${at}.pdf`}, '', '', 0)`;
    }
  });
  installation.close();
});

afterEach(() => rmSync(dataDir, { recursive: true }));

function spoil(from?: number, to?: number): void {
  writeFileSync(file, readFileSync(file).fill("x", from, to));
}

/** Opens the store as the next start does. */
function mend() {
  const { installation, damaged } = openMendedInstallation(dataDir);
  const found = {
    damaged,
    facts: installation.rows`SELECT * FROM facts`.length,
    paths: installation.rows`SELECT * FROM local_files`.length,
  };
  installation.close();
  return found;
}

test("only the rows on a damaged page are lost, and each damaged file is kept under its own name", () => {
  // Rounded down to the start of a page, so that exactly one page is hit.
  const middle = Math.floor(readFileSync(file).length / 2 / PAGE) * PAGE;
  spoil(middle, middle + PAGE);
  const damaged = readFileSync(file);
  const first = mend();

  expect(first).toMatchObject({ damaged: `${file}.damaged-1`, facts: 1 });
  // A page holds roughly a hundred of these rows. Reading from only one end up to the damage would
  // lose about half of the table and fail here.
  expect(first.paths).toBeGreaterThan(PATHS * 0.8);
  expect(first.paths).toBeLessThan(PATHS);
  expect(mend()).toEqual({ ...first, damaged: undefined });

  // Now the file's header is gone too, so no row can be read. The name ending in 1 is taken, and
  // that file must stay as it was.
  spoil();
  expect(mend()).toEqual({ damaged: `${file}.damaged-2`, facts: 0, paths: 0 });
  expect(readFileSync(`${file}.damaged-1`).equals(damaged)).toBe(true);
  expect(readdirSync(dataDir)).not.toContain("engine.db.new");
});

test("a table with a damaged definition does not affect the other tables", () => {
  // Latin-1 turns each byte into one character and back, and the replacement has the same length,
  // so nothing else in the file moves. The unpaired quote spoils the definition of `local_files`.
  const described = readFileSync(file, "latin1").replace("path TEXT NOT NULL", "p'th TEXT NOT NULL");
  writeFileSync(file, described, "latin1");
  const middle = Math.floor(described.length / 2 / PAGE) * PAGE;
  spoil(middle, middle + PAGE);

  expect(mend()).toEqual({ damaged: `${file}.damaged-1`, facts: 1, paths: 0 });
});

test("an update keeps places of files only if their person and file are known, and which ones were sent from here", () => {
  rmSync(file);
  const older = openDatabase(file, { versions: versions.slice(0, 5), synchronous: "FULL" });
  // `/a.pdf` was received and belongs to one file, so its place is kept. `/b.pdf` was received but
  // belongs to two files, so both places are dropped. `/own.pdf` was never received and counts as
  // sent from here.
  const kept = { alone: "/a.pdf", first: "/b.pdf", second: "/b.pdf", sent: "/own.pdf" };
  for (const [id, path] of Object.entries(kept)) older.run`INSERT INTO local_files VALUES (${id}, ${path})`;
  for (const path of ["/a.pdf", "/b.pdf"]) older.run`INSERT INTO received_files VALUES ('1', ${path}, '7 1')`;
  older.close();

  const installation = openInstallation(dataDir, "FULL");
  const places = installation.rows`SELECT owner, file, path, state FROM local_files`;
  const sent = ["/own.pdf", "/a.pdf", "/b.pdf"].filter((path) => isNoted(installation, "S:1_2" as RoomId, path));
  installation.close();
  expect(places).toEqual([{ owner: "1", file: "alone", path: "/a.pdf", state: "7 1" }]);
  expect(sent).toEqual(["/own.pdf"]);
});

test("what was sent from here with the version before is known after an update too", () => {
  rmSync(file);
  // After six versions `local_files` already has its new form; the seventh notes the paths in it
  // that nobody received.
  const older = openDatabase(file, { versions: versions.slice(0, 6), synchronous: "FULL" });
  for (const path of ["/own.pdf", "/got.pdf"])
    older.run`INSERT INTO local_files (owner, file, path, state, identity) VALUES ('1', ${path}, ${path}, '7 1', '')`;
  older.run`INSERT INTO received_files VALUES ('1', '/got.pdf', '7 1')`;
  older.close();

  const installation = openInstallation(dataDir, "FULL");
  const sent = ["/own.pdf", "/got.pdf"].filter((path) => isNoted(installation, "S:1_2" as RoomId, path));
  installation.close();
  expect(sent).toEqual(["/own.pdf"]);
});
