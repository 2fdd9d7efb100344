/*
 * Checks against real SQLite files which write-ahead log a database ends up with. Before each test
 * a temporary folder gets a database in the state of a crash, and the test then moves or copies
 * files and logs and opens the result. As it is known which rows stand in a backup, a file or a
 * log, the row count tells which log was applied. Logs are copied inside `use`, while the database
 * is open, because SQLite removes a log when the last connection closes.
 */
import { copyFileSync, mkdtempSync, readdirSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Database, openDatabase } from "./database.ts";
import { isSound } from "./mending.ts";

let folder: string;
let file: string;
let backup: string;

const open = (path: string, ...later: string[]) =>
  openDatabase(path, { versions: ["CREATE TABLE said (text TEXT)", ...later], synchronous: "NORMAL" });

/**
 * The row `to` is not written. Each row is a transaction of its own and so leaves its own mark. It
 * takes about 2.7 kB in UTF-8, so that a few rows already add pages to the file.
 */
function say(database: Database, from: number, to: number): void {
  for (let count = from; count < to; count++) {
    database.transaction(() => database.run`INSERT INTO said VALUES (${`${count} `.padEnd(900, "话")})`);
  }
}

function use<Result>(path: string, work: (database: Database) => Result): Result {
  const database = open(path);
  try {
    return work(database);
  } finally {
    database.close();
  }
}

/** How many rows there are, if the file is sound. */
const rowsIn = (path: string) =>
  use(
    path,
    (database) => isSound(database) && database.row<{ count: number }>`SELECT count(*) AS count FROM said`?.count,
  );

/**
 * Leaves the database as a power cut does: with a log beside it. Rows 0 to 99 are in the backup, rows up to 199 in the
 * file alone, and later ones in its log.
 */
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-log-"));
  [file, backup] = [join(folder, "organisation.db"), join(folder, "backup.db")];
  const running = join(folder, "running.db");
  use(running, (database) => say(database, 0, 100));
  copyFileSync(running, backup);
  use(running, (database) => {
    say(database, 100, 200);
    // Brings rows 100 to 199 into the file, so that the log copied below has only the later ones
    // to add.
    database.emptyLog();
    say(database, 200, 300);
    for (const part of ["", "-wal", "-shm"]) copyFileSync(running + part, file + part);
  });
});

afterEach(() => rmSync(folder, { recursive: true }));

test("no data is lost after a crash", () => {
  expect(rowsIn(file)).toBe(300);
  expect(readdirSync(folder).filter((name) => name.includes("aside"))).toEqual([]);
});

test("clients that open a file after its update use the same log", () => {
  // Opening and closing once moves the log of the crash into the file, so the update starts from
  // 300 rows and no log.
  use(file, () => {});
  const update = "ALTER TABLE said ADD COLUMN age INTEGER; INSERT INTO said (text) VALUES ('new')";
  const [first, second] = [open(file, update), open(file, update)];
  first.run`INSERT INTO said (text) VALUES ('last')`;
  // 300 rows, 'new' from the update, which may run only once for both clients, and 'last'. With
  // separate logs, the second client would miss 'last'.
  expect(second.row`SELECT count(*) AS count FROM said`).toEqual({ count: 302 });
  first.close();
  second.close();
  expect(readdirSync(folder).filter((name) => name.includes("aside"))).toEqual([]);
});

test("a log that was partly written into the file still belongs to it", () => {
  const half = join(folder, "half.db");
  use(file, (database) => {
    say(database, 300, 350);
    database.settle();
    // The file is copied before rows 350 to 399 are written and the log after them, so the file's
    // state lies in the middle of the log.
    copyFileSync(file, half);
    say(database, 350, 400);
    copyFileSync(`${file}-wal`, `${half}-wal`);
  });
  expect(rowsIn(half)).toBe(400);
});

test.each([
  ["moved", renameSync],
  ["copied", copyFileSync],
])("a backup that is %s to the place of a file after a crash is not changed by the former log", (_, put) => {
  put(backup, file);
  expect(rowsIn(file)).toBe(100);
  // A further use must not bring the former log back either: 100 rows and these 10 make 110.
  use(file, (database) => say(database, 100, 110));
  expect(rowsIn(file)).toBe(110);
});

test("after a crash, a backup undoes what was written since, however little that is", () => {
  use(file, () => {});
  copyFileSync(file, backup);
  const left = join(folder, "left");
  use(file, (database) => {
    say(database, 300, 301);
    copyFileSync(`${file}-wal`, left);
  });
  // Row 300 now stands in this log alone, so a count of 301 would mean that the backup had
  // received it.
  renameSync(left, `${file}-wal`);
  renameSync(backup, file);
  expect(rowsIn(file)).toBe(300);
});

test("a backup without a mark is not changed by a log of the first version that writes marks", () => {
  const old = join(folder, "old.db");
  const former = new DatabaseSync(old);
  // json_each gives one row for each element of the array, so all rows come from a single
  // statement. This connection writes no marks, which leaves the old file and its backup both with
  // 0.
  const sayFormerly = (count: number) =>
    former.exec(`INSERT INTO said SELECT printf('%.900c', 'x') FROM json_each('[${Array(count).fill(0)}]')`);
  former.exec("CREATE TABLE said (text TEXT); PRAGMA user_version = 1");
  sayFormerly(50);
  copyFileSync(old, backup);
  sayFormerly(100);
  former.close();
  use(old, (database) => {
    expect(database.row`SELECT count(*) AS count FROM said`).toEqual({ count: 150 });
    say(database, 150, 170);
    copyFileSync(`${old}-wal`, `${file}-wal`);
  });
  renameSync(backup, file);
  expect(rowsIn(file)).toBe(50);
});

test("after a crash, a backup made just before an update restores that state", () => {
  use(file, () => {});
  const before = new DatabaseSync(file);
  // VACUUM INTO keeps the application id and raises the schema number by one. The two tables of
  // the update take the log's number beyond that of this copy.
  before.exec(`VACUUM INTO '${join(folder, "before.db")}'`);
  before.close();
  const updated = open(file, "CREATE TABLE one (a)", "CREATE TABLE two (a)");
  say(updated, 300, 320);
  copyFileSync(`${file}-wal`, join(folder, "left"));
  updated.close();
  renameSync(join(folder, "before.db"), file);
  renameSync(join(folder, "left"), `${file}-wal`);
  expect(rowsIn(file)).toBe(300);
});

test.each([0, 10])("a copy with rearranged pages, made %i rows after the log began, does not get that log", (rows) => {
  const [copy, log] = [join(folder, "copy.db"), join(folder, "log")];
  use(file, (database) => {
    database.emptyLog();
    say(database, 300, 300 + rows);
    const other = new DatabaseSync(file);
    // The copy has the mark that the log continues or, with 10 rows, one that stands in the log.
    // Only its schema number, higher by one, shows that the log's pages no longer fit.
    other.exec(`VACUUM INTO '${copy}'`);
    other.close();
    say(database, 300 + rows, 320);
    copyFileSync(`${file}-wal`, log);
  });
  renameSync(copy, file);
  renameSync(log, `${file}-wal`);
  expect(rowsIn(file)).toBe(300 + rows);
});

test("a log set aside is not put back if another file has the same mark by chance", () => {
  const alone = join(folder, "alone.db");
  copyFileSync(file, alone);
  const markOf = (path: string, set = "") => {
    const other = new DatabaseSync(path);
    const { application_id } = other.prepare(`PRAGMA application_id${set}`).get() ?? {};
    other.close();
    return Number(application_id);
  };
  // Read from a copy without a log, as the log beside the file would give a later mark.
  const continued = markOf(alone);
  renameSync(backup, file);
  // The log of the crash is set aside here. 500 rows need more pages than the 300 that this log
  // knows of.
  use(file, (database) => say(database, 100, 500));
  // `follows` compares just these 16 bits, so the mark now fits the log set aside. The page count
  // alone still rules it out.
  markOf(file, ` = ${continued & 0xffff}`);
  expect(rowsIn(file)).toBe(500);
});

test("a database opened by a symbolic link uses the log beside the real file", () => {
  const link = join(folder, "link.db");
  symlinkSync(file, link);
  // The link names a path, so it now leads to the backup, beside which the log of the crash still
  // lies.
  renameSync(backup, file);
  expect(rowsIn(link)).toBe(100);
});

test("a file that was replaced for a while gets its own log back", () => {
  const away = join(folder, "away.db");
  renameSync(file, away);
  expect(rowsIn(file)).toBe(0); // nobody was told that there was a file
  use(file, (database) => {
    say(database, 0, 5);
    copyFileSync(`${file}-wal`, join(folder, "left"));
  });
  renameSync(join(folder, "left"), `${file}-wal`); // and this one crashes too
  renameSync(away, file);
  // Two logs compete now: the one with 5 rows has to go, and the one set aside first brings rows
  // 200 to 299 back.
  expect(rowsIn(file)).toBe(300);
});
