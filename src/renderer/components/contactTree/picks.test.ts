/*
 * Exercises the bookkeeping of Picks through its public methods, with department paths answered
 * from a fixed table. Tests pick, remove or move people and then read the ticks of four
 * departments with the helper states, or look at single entries and at what reacts to them.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { effect } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import type { DepartmentRecord, UserRecord } from "../../../bridge/people.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { NodeKind } from "../../lib/directory/nodes.ts";
import { Picks } from "./picks.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const person = (userId: string) => ({ userId: userId as UserId, name: userId }) as UserRecord;
/** ada is in two departments below 1, bo in one, cy in none. dee is never picked. */
const PATHS: Record<string, string[]> = { ada: ["1/11/ada", "1/12/ada"], bo: ["1/11/bo"] };
/**
 * What loadCount answers. Department 12 has a member besides ada who is never picked here, so it
 * stays below "all".
 */
const MEMBERS = { 1: 3, 11: 2, 12: 2, 13: 1 };

async function states(picks: Picks) {
  const all: Record<string, string> = {};
  for (const [id, count] of Object.entries(MEMBERS)) {
    const record = { departmentId: Number(id) } as DepartmentRecord;
    const config = { nodeId: id, type: NodeKind.department, name: "", size: 32, record, loadCount: async () => count };
    // The first call starts the counting of members if somebody is picked below; until the number
    // is there, the tick is "partial". So the tick is read again one turn later.
    picks.stateOf({ config });
    await new Promise(setImmediate);
    all[id] = picks.stateOf({ config });
  }
  return all;
}

beforeEach(() => {
  engineAnswers({ "profile/getAllDepartmentIdPaths": { data: PATHS } });
});

test("a person in two departments is selected once, and counted once in the departments above both", async () => {
  const picks = new Picks();
  await picks.add([person("ada"), person("cy"), person("ada")]);
  await picks.add([person("bo"), person("cy")]);
  expect(picks.list.map((record) => "name" in record && record.name)).toEqual(["ada", "cy", "bo"]);
  // Department 1 has ada and bo, 2 of 3. If ada counted once for each of her paths, it would be 3
  // of 3 and thus "all".
  expect(await states(picks)).toEqual({ 1: "partial", 11: "all", 12: "partial", 13: "none" });
  picks.remove(["ada"]);
  expect(await states(picks)).toEqual({ 1: "partial", 11: "partial", 12: "none", 13: "none" });
});

test("somebody removed before the departments were known is not counted anywhere", async () => {
  const picks = new Picks();
  const added = picks.add([person("ada"), person("bo")]);
  // Runs while the paths are still awaited, so the late answer must skip ada.
  picks.remove(["ada"]);
  await added;
  expect(await states(picks)).toEqual({ 1: "partial", 11: "partial", 12: "none", 13: "none" });
});

test("somebody who changes department is counted in the new one", async () => {
  const picks = new Picks();
  await picks.add([person("bo")]);
  engineAnswers({ "profile/getAllDepartmentIdPaths": { data: { bo: ["1/13/bo"] } } });
  await picks.departmentsChanged();
  // Department 1 loses bo by the old path and gains bo by the new one, so it stays at 1 of 3.
  expect(await states(picks)).toEqual({ 1: "partial", 11: "none", 12: "none", 13: "all" });
});

test("a fixed selection stays until everything is cleared", async () => {
  const picks = new Picks();
  picks.disable(["ada"]);
  await picks.add([person("ada"), person("bo")]);
  picks.remove(["ada", "bo"]);
  expect([picks.has("ada"), picks.has("bo")]).toEqual([true, false]);
  picks.clear();
  expect(picks.list).toEqual([]);
});

test("only the rows of removed people are drawn again", async () => {
  const picks = new Picks();
  await picks.add([person("ada"), person("bo")]);
  const drawn: string[] = [];
  for (const id of ["ada", "bo", "cy"]) effect(() => void drawn.push(`${id} ${picks.has(id)}`));
  // Each effect has run once at its creation; those entries are dropped to see the reaction to the
  // removal alone.
  drawn.length = 0;
  picks.remove(["ada"]);
  expect(drawn).toEqual(["ada false"]);
});
