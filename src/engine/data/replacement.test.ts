import { copyFileSync, mkdtempSync, renameSync, rmSync, statSync, truncateSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { openOrganisation } from "./organisation.ts";
import { lookForReplacement } from "./replacement.ts";

let folder: string;
let file: string;
let look: () => boolean;
const looks = () => Array.from({ length: 8 }, () => look()).filter(Boolean).length;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-replacement-"));
  file = join(folder, "organisation.db");
  const organisation = openOrganisation(file);
  const { id } = organisation.row<{ id: string }>`SELECT id FROM organisation`!;
  organisation.close();
  renameSync(file, `${file}.away`);
  look = lookForReplacement(file, id);
  onTestFinished(() => rmSync(folder, { recursive: true }));
});

test("a replaced file is reported once, when the copy is complete", () => {
  expect(looks()).toBe(0);
  copyFileSync(`${file}.away`, file);
  truncateSync(file, statSync(file).size / 2);
  expect(looks()).toBe(0);
  truncateSync(file, 0);
  expect(looks()).toBe(0);
  copyFileSync(`${file}.away`, file);
  expect(looks()).toBe(1);
  expect(looks()).toBe(0);
});

test("a replaced file is reported once, also while other clients already write into it", () => {
  renameSync(`${file}.away`, file);
  const colleagues = openOrganisation(file);
  const write = () => {
    colleagues.commit((change) => change.run`INSERT INTO events (kind, event) VALUES ('clockMoved', '{}')`);
    colleagues.emptyLog();
  };
  const found = Array.from({ length: 8 }, () => {
    write();
    return look();
  });
  colleagues.close();
  expect(found.filter(Boolean)).toHaveLength(1);
});

test("the file of another organisation is not taken for a replacement", () => {
  openOrganisation(file).close();
  expect(looks()).toBe(0);
});
