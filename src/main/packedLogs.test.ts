/*
 * Packs logs through a request table, with real folders under a temporary root that is new for
 * each test. The log folder is not made in advance, so each test decides whether there is anything
 * to pack.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import type { Sender } from "../shell/types.ts";
import { servePackedLogs } from "./packedLogs.ts";
import { createRequestTable } from "./requestTable.ts";

let root: string;
let pack: () => Promise<string>;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "kelvo-logs-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const table = createRequestTable();
  servePackedLogs(table, join(root, "log"), join(root, "packed"));
  pack = () => table.request({ kind: "own" } as Sender, "packLogs", [], "answered") as Promise<string>;
});

test("all logs are packed into one file that only their owner can read, and old ones are deleted", async () => {
  mkdirSync(join(root, "log"));
  writeFileSync(join(root, "log", "kelvo.log"), "a line");
  const first = await pack();
  expect(first).toMatch(/\/DezazIduze_LOG_\d+(\.\d+)?\.zip$/);
  // A zip file stores the names of its entries uncompressed, and latin1 turns each byte into one
  // character, so the name can be found in the raw archive.
  expect(readFileSync(first, "latin1")).toContain("log/kelvo.log");
  expect(statSync(join(root, "packed")).mode & 0o777).toBe(0o700);
  // Dates the package back to 1970, far beyond the seven days it is kept, so the next call deletes
  // it before packing.
  utimesSync(first, 0, 0);
  const second = await pack();
  expect([existsSync(first), existsSync(second)]).toEqual([false, true]);
});

test("without logs no file is made, and the caller is told", async () => {
  await expect(pack()).rejects.toThrow();
  // The folder is made before packing fails, so it can be listed, and no partial archive may stay
  // in it.
  expect(readdirSync(join(root, "packed"))).toEqual([]);
});
