import { beforeEach, expect, test, vi } from "vitest";
import { effect } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { DepartmentRecord, UserRecord } from "../../../bridge/people.ts";
import { NodeKind } from "../../lib/directory/nodes.ts";
import { Picks } from "./picks.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const person = (userId: string) => ({ userId: userId as UserId, name: userId }) as UserRecord;
const department = (departmentId: number, memberCount?: number) => ({
  config: {
    nodeId: String(departmentId),
    type: NodeKind.department,
    name: "",
    size: 32,
    record: { departmentId } as DepartmentRecord,
  },
  memberCount,
});

/** ada stands in two departments below 1, bo in one, cy in none. */
const PATHS: Record<string, string[]> = { ada: ["1/11/ada", "1/12/ada"], bo: ["1/11/bo"] };

beforeEach(() => {
  vi.mocked(request).mockImplementation(async () => ({ code: 0, data: PATHS }) as never);
});

test("a person in two departments is one pick, and counts once in what is above both", async () => {
  const picks = new Picks();
  await picks.add([person("ada"), person("cy"), person("ada")]);
  await picks.add([person("bo"), person("cy")]);
  expect(picks.list.map((record) => "name" in record && record.name)).toEqual(["ada", "cy", "bo"]);
  expect(
    [department(1, 2), department(1, 3), department(12), department(13, 1)].map((node) => picks.stateOf(node)),
  ).toEqual(["all", "partial", "partial", "none"]);

  picks.remove(["ada"]);
  expect([department(1, 2), department(11, 1), department(12, 1)].map((node) => picks.stateOf(node))).toEqual([
    "partial",
    "all",
    "none",
  ]);
});

test("whoever was removed before the engine named the departments counts nowhere", async () => {
  const picks = new Picks();
  const added = picks.add([person("ada"), person("bo")]);
  picks.remove(["ada"]);
  await added;
  expect(picks.stateOf(department(11, 1))).toBe("all");
  expect(picks.stateOf(department(12, 1))).toBe("none");
});

test("a disabled tick stays until everything goes", async () => {
  const picks = new Picks();
  picks.disable(["ada"]);
  await picks.add([person("ada"), person("bo")]);
  picks.remove(["ada", "bo"]);
  expect([picks.has("ada"), picks.has("bo")]).toEqual([true, false]);
  picks.clear();
  expect(picks.list).toEqual([]);
});

test("only the rows of whoever was removed are drawn again", async () => {
  const picks = new Picks();
  await picks.add([person("ada"), person("bo")]);
  const drawn: string[] = [];
  for (const id of ["ada", "bo", "cy"]) effect(() => void drawn.push(`${id} ${picks.has(id)}`));
  drawn.length = 0;
  picks.remove(["ada"]);
  expect(drawn).toEqual(["ada false"]);
});
