/*
 * Checks which header fields peerFields yields, in which order and with which values. The table
 * varies one person's departments, the organisation's choice, the visible fields and the reader's
 * own unit. A separate test covers the department ids, which the table leaves out.
 */
import { expect, test } from "vitest";
import type { DepartmentChain } from "../../../../../bridge/people.ts";
import { peerFields } from "./peerFields.ts";

/**
 * Builds one path through the directory. Only its last department carries the job and the main
 * mark, the place where peerFields looks for both.
 */
const chain = (departmentIds: number[], names: string, job = "", isMain = false): DepartmentChain => ({
  departmentIds,
  departmentChain: names,
  departmentChainDesc: names,
  departmentIdInfoArray: departmentIds.map((departmentid, at) => ({
    departmentid,
    job: at === departmentIds.length - 1 ? job : "",
    is_main_department: isMain && at === departmentIds.length - 1,
  })),
});

/**
 * The main department stands second on purpose: taking simply the first chain would give 临时组 and
 * 顾问.
 */
const peer = {
  phone: "8202",
  emailAddr: "a@b.example",
  position: "工程师",
  unitName: "二院",
  unitId: 2,
  allDepartmentInfo: [chain([1, 9], "总院/临时组", "顾问"), chain([1, 2, 3], "总院/二院/研发部", "架构师", true)],
};
const everything = { isShowTel: true, isShowEmail: true, isShowParty: true, isShowDuty: true };
/**
 * What the person lets others see, as opposed to what the organisation switches on. A field needs
 * both, except the department, which has no such flag.
 */
const visible = { phone: true, email: true, position: true };

test.each([
  [
    "the main department comes before the first",
    peer,
    everything,
    visible,
    null,
    ["8202", "a@b.example", "研发部", "架构师"],
  ],
  ["of another unit the unit is enough", peer, { isShowParty: true }, visible, 1, ["二院"]],
  ["of one's own unit it is not", peer, { isShowParty: true }, visible, 2, ["研发部"]],
  ["what is hidden stays so", peer, everything, { phone: false, email: false, position: false }, null, ["研发部"]],
  [
    "without a job the position counts",
    { ...peer, allDepartmentInfo: [] },
    everything,
    visible,
    null,
    ["8202", "a@b.example", "工程师"],
  ],
])("the fields beside the other person's name: %s", (_, person, shown, seen, ownUnitId, values) => {
  // Comparing the whole array also proves that fields without a value are left out, as the
  // department is when there are no chains.
  expect(peerFields(person, shown, seen, ownUnitId).map(({ value }) => value)).toEqual(values);
});

test("a unit leads to its place in the directory", () => {
  // Unit 2 is found in the chain 1, 2, 3, which is cut after it. The chain 1, 9 comes first but
  // does not contain the unit.
  expect(peerFields(peer, { isShowParty: true }, visible, 1)[0]?.departmentIds).toEqual([1, 2]);
});
