/*
 * Runs the log writer against real files in a temporary folder that is created before each test
 * and deleted after it. The tests read the written files back, or spy on `console.log`, to check
 * escaping, the removal of queries, console output and rotation.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openLog } from "./log.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-log-"));
});

afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Each line ends with a line feed, so the split leaves an empty last piece, which is dropped.
 */
const linesOf = (name: string) => readFileSync(join(folder, name), "utf8").split("\n").slice(0, -1);

test.each([
  ["a line feed", "[app] hello\n2030-01-01T00:00:00.000Z 4 forged"],
  ["a carriage return", "[app] hello\r2030-01-01T00:00:00.000Z 4 forged"],
  ["a line separator", "[app] hello\u20282030-01-01T00:00:00.000Z 4 forged"],
])("a text with %s stays one line", (_, text) => {
  openLog(folder).write(0, text);

  expect(linesOf("kelvo.log")).toEqual([
    expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]+Z 0 \[app\] hello\\[^\r\u2028]+$/),
  ]);
});

// `/c?d` keeps its question mark because only words containing `://` are shortened.
test("addresses are logged without their parameters", () => {
  openLog(folder).write(0, 'opened "https://a.example/b?code=1#2", dezaziduze://launch?launch_code=3 and /c?d');
  expect(linesOf("kelvo.log")[0]).toMatch(/ 0 opened "https:\/\/a\.example\/b", dezaziduze:\/\/launch and \/c\?d$/);
});

test("the terminal shows warnings and errors, and all other lines only while debugging", () => {
  const printed = vi.spyOn(console, "log").mockImplementation(() => {});
  // `Object.assign` returns the same object that `write` reads its switches from, so setting
  // `detailed` later takes effect too.
  const log = Object.assign(openLog(folder), { isOnConsole: true });
  log.write(0, "usual");
  log.write(3, "trouble");
  log.detailed = true;
  log.write(0, "detail");
  expect(printed.mock.calls.map(([line]) => line.split(" ").at(-1))).toEqual(["trouble", "detail"]);
  printed.mockRestore();
});

test("a full log file is replaced by a new one, and the last three are kept", () => {
  const log = openLog(folder);
  const text = "x".repeat(1024 * 1024);
  // Each line is slightly over 1 MiB, so four fit into a file and a fifth starts the next. The 24
  // lines fill six files, of which the last four remain.
  for (let index = 0; index < 24; index++) log.write(0, `${index} ${text}`);

  expect(readdirSync(folder).sort()).toEqual(["kelvo.1.log", "kelvo.2.log", "kelvo.3.log", "kelvo.log"]);
  // Oldest file first, so the 16 kept lines must be numbered 8 to 23 without a gap.
  const kept = ["kelvo.3.log", "kelvo.2.log", "kelvo.1.log", "kelvo.log"].flatMap(linesOf);
  expect(kept.map((line) => Number(line.split(" ")[2]))).toEqual(
    Array.from({ length: kept.length }, (_, index) => 24 - kept.length + index),
  );
  for (const name of readdirSync(folder))
    expect(statSync(join(folder, name)).size).toBeLessThanOrEqual(5 * 1024 * 1024);
});
