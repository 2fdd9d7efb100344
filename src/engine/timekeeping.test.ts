import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openDatabase } from "./data/database.ts";
import { createSteadyClock, steadyClock } from "./timekeeping.ts";

const HOUR = 60 * 60_000;
const BEGINNING = 1_800_000_000_000;

let passed: number;
let ahead: number;
let clock: ReturnType<typeof createSteadyClock>;

/** Looks every second, as the engine does. */
function pass(seconds: number): void {
  for (let second = 0; second < seconds; second++) {
    passed += 1000;
    clock.now();
  }
}
/** How far the engine's time is from the true one, and whether the engine relies on it. */
const state = () => [clock.now() - BEGINNING - passed, clock.steadySince() !== undefined];

beforeEach(() => {
  [passed, ahead] = [0, 0];
  clock = createSteadyClock(
    () => BEGINNING + passed + ahead,
    () => passed,
  );
  pass(40);
});

test("a clock that is wrong for a moment changes nothing, and is used again at once", () => {
  expect(state()).toEqual([0, true]);
  for (const jump of [8 * HOUR, -24 * HOUR]) {
    ahead = jump;
    pass(3);
    expect(state()).toEqual([0, false]);
    ahead = 0;
    expect(state()).toEqual([0, true]);
  }
});

function databaseWithTimes() {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-time-"));
  const versions = ["CREATE TABLE said (time INTEGER DEFAULT (unixepoch()))"];
  const database = openDatabase(join(folder, "x.db"), { versions, synchronous: "NORMAL" });
  onTestFinished(() => {
    vi.useRealTimers();
    database.close();
    rmSync(folder, { recursive: true });
  });
  return database;
}

test("SQL statements use the same clock", () => {
  const database = databaseWithTimes();
  steadyClock.trust();
  const before = steadyClock.seconds();
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 8 * HOUR });
  database.run`INSERT INTO said DEFAULT VALUES`;
  const { time } = database.row<{ time: number }>`SELECT time FROM said WHERE time >= unixepoch() - 60`!;
  expect(time - before).toBeLessThan(60);
});

test("an SQL statement uses one time for all rows, and a new one each time it runs", () => {
  const database = databaseWithTimes();
  for (let count = 0; count < 100; count++) database.run`INSERT INTO said VALUES (0)`;
  const look = vi.spyOn(steadyClock, "seconds");
  for (const seconds of [1000, 2000]) {
    look.mockReturnValue(seconds);
    database.run`UPDATE said SET time = unixepoch() WHERE time < unixepoch() - 10`;
    expect(database.rows`SELECT DISTINCT time FROM said`).toEqual([{ time: seconds }]);
  }
  expect(look.mock.calls.length).toBeLessThan(10);
  look.mockRestore();
});

test("a clock that stays changed is accepted after a while", () => {
  ahead = 2 * HOUR;
  pass(20);
  expect(state()).toEqual([0, false]);
  pass(20);
  expect(state()).toEqual([2 * HOUR, true]);
});

test("a clock that runs slightly fast is followed", () => {
  for (let minute = 0; minute < 100; minute++) {
    ahead += 100;
    pass(60);
    expect(state()).toEqual([ahead, true]);
  }
});

test("after a start, the clock is trusted only once it has run steadily, and corrections apply at once", () => {
  ahead = 8 * HOUR;
  clock = createSteadyClock(
    () => BEGINNING + passed + ahead,
    () => passed,
  );
  pass(10);
  expect(state()).toEqual([8 * HOUR, false]);
  ahead = 0;
  pass(25);
  expect(state()).toEqual([0, false]);
  pass(10);
  expect(state()).toEqual([0, true]);
});
