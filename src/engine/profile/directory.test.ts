/*
 * Checks what clients see of the department tree and its people, and which pushes tell them of
 * changes. The tests share one organisation and run in order, so a change made by one is still
 * there for the next: units stay marked, and the departments are renamed only after the tests that
 * compare their old names. Changes are made through a second connection, an administrator helper
 * or test commands, and are then observed through a client's answers and pushes.
 */
import { afterAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { administrator } from "../testing/administrator.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
/**
 * Works in two departments, 120 as the main one and 170 besides, which makes duplicates and the
 * order of departments visible.
 */
const CHEN = "20000002" as UserId;

afterAll(() => organisation.close());

test("each person is listed once in the tree, in the order of the departments", async () => {
  const client = await organisation.signedIn("linxiaoyu");
  const { data: root } = await client.ask("profile/getRootParty");
  const all = { departmentId: root.departmentId, type: "recursive" } as const;
  const { data } = await client.ask("profile/getDepartmentUsers", all);
  const ids = data.users.map(({ userId }) => userId);

  // Somebody with two departments must be neither listed nor counted twice.
  expect(new Set(ids).size).toBe(ids.length);
  expect((await client.ask("profile/getDepartmentUserCount", all)).data.count).toBe(ids.length);
  // The higher id has to come first here, which shows that the order follows the departments and
  // not the ids.
  const [office, lin] = [ids.indexOf("20000012" as UserId), ids.indexOf("20000001" as UserId)];
  expect(office).toBeLessThan(lin);
  expect((await client.ask("profile/getDepartmentUsers", { departmentId: 200 })).data.users).toEqual([]);
  expect(await client.ask("profile/getDepartmentInfo", { departmentId: 7 })).toEqual({ code: 1, data: {} });
  // The main department leads. Only the last level of a chain carries the job, so that entry is
  // compared.
  const { data: chains } = await client.ask("profile/getDepartmentChain", { userId: CHEN });
  expect(
    chains.allDepartmentInfo.map(({ departmentChain, departmentIdInfoArray }) => [
      departmentChain,
      departmentIdInfoArray.at(-1),
    ]),
  ).toEqual([
    ["青禾研究院/信息化部", { departmentid: 120, job: "平台架构师", is_main_department: true }],
    ["青禾研究院/平台迁移专项组", { departmentid: 170, job: "技术负责人", is_main_department: false }],
  ]);
});

// Lists and searches succeed with empty results instead of failing; only the request for the root
// answers with a code of its own, 200.
test("people without access to the directory find nobody, but see the departments on a colleague's card", async () => {
  const client = await organisation.signedIn("guest");

  expect((await client.ask("profile/organizationLimitDisplay")).data.limit).toBe(true);
  expect((await client.ask("profile/bigarchGetRootParty")).code).toBe(200);
  expect((await client.ask("profile/getDepartmentUsers", { departmentId: 120 })).data.users).toEqual([]);
  expect((await client.ask("profile/getAllDepartmentChains", { userIds: [CHEN] })).data).toEqual([]);
  const found = await client.ask("profile/search", { searchType: "user", keyword: "陈", userCount: 5 });
  expect(found.data.userIdList).toEqual([]);
  const department = { searchType: "department", keyword: "信息", departmentCount: 5 } as const;
  expect((await client.ask("conversation/searchUserAndConver", department)).data.departmentList).toEqual([]);
  const pasted = await client.ask("conversation/findOptimumUsers", { userNames: "陈志远" });
  expect(pasted.data).toEqual({ matchUserIds: [], unMatchStings: ["陈志远"] });
  // The card's details arrive as a push. The empty object stands for the second department: its
  // content is left open, but it must be present.
  await client.ask("profile/getUser", { userId: CHEN, isQueryUserInfo: true });
  expect(client.heard("profile/queryedLocalUserInfo")).toMatchObject([
    { departmentInfos: [{ userId: CHEN, allDepartmentInfo: [{ departmentIds: [100, 120] }, {}] }] },
  ]);
});

test("colleagues are told when somebody accepts an invitation, with their unit", async () => {
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE departments SET is_unit = 1 WHERE id = 500`);
  file.close();
  const [deng, invited] = await Promise.all([organisation.client("deng"), organisation.client("zhou")]);
  await deng.signIn("dengbeichen");
  // Takes the news of the client's own sign-in first, so that the later list holds just what the
  // invited person's sign-in causes.
  await deng.news();

  await invited.signIn("zhouruotong.beita");

  expect(await deng.news()).toEqual([
    "profile/usersUpdateEnd",
    "profile/organizationUpdateEnd",
    "profile/OtherUnitLoadStatusNotify",
  ]);
  expect(deng.heard("profile/organizationUpdateEnd")).toMatchObject([{ departmentIdList: [500] }]);
});

test("in an organisation with units, everybody belongs to the nearest one above them", async () => {
  const file = openOrganisation(organisation.file);
  // Department 100 is above 120, so both are units on one path. Somebody in 120 belongs to 120,
  // the nearer one, while somebody under 100 with no unit between belongs to 100.
  file.commit((change) => change.run`UPDATE departments SET is_unit = 1 WHERE id IN (100, 120)`);
  file.close();
  const client = await organisation.signedIn("luozimo");

  expect((await client.ask("profile/getMainUnit")).data.departmentId).toBe(120);
  // The units shown are the whole path from the top down, not just the nearest.
  expect((await client.ask("profile/getLoginUserShownUnit")).data.departmentIds).toEqual([100, 120]);
  const { data } = await client.ask("profile/getUserList", { userIds: ["20000008", "20000004"] as UserId[] });
  expect(data.users.map(({ unitName }) => unitName)).toEqual(["信息化部", "青禾研究院"]);
});

test("every client is told which departments and people have changed", async () => {
  const client = await organisation.signedIn("gaoyuanhang");
  const admin = administrator(organisation.file);
  // Collects the news before and after the act, so that the last push is the one that the act
  // caused.
  const heardOf = async (act: () => void) => {
    await client.news();
    act();
    await client.news();
    return client.heard("profile/organizationUpdateEnd").at(-1);
  };

  expect(await heardOf(() => admin.addMember(140, CHEN))).toMatchObject({
    departmentIdList: [140],
    needReloadTree: false,
  });
  const { data } = await client.ask("profile/getDepartmentUsers", { departmentId: 140 });
  expect(data.users.map(({ userId }) => userId)).toContain(CHEN);
  expect(await heardOf(() => admin.removeMember(140, CHEN))).toMatchObject({ departmentIdList: [140] });
  // Renaming a department reports the one above it: 140 changes, and 100 is named. The top
  // department has none above, so renaming it asks for the whole tree to be loaded again.
  expect(await heardOf(() => admin.renameDepartment(140, "人事部"))).toMatchObject({ departmentIdList: [100] });
  expect(await heardOf(() => admin.renameDepartment(100, "青禾院"))).toMatchObject({ needReloadTree: true });
  admin.close();
});

test("test commands can delay the whole directory or some departments", async () => {
  const client = await organisation.signedIn("xuwenbo");
  // Data can be missing because the whole directory is late or because this department is, so
  // either answer is enough.
  const isMissing = async (departmentId: number) => {
    const whole = await client.ask("profile/needSyncUserOrDepartmentData", { departmentId });
    const own = await client.ask("profile/hasNeedUpdateTypeUserByDepartment", { departmentId });
    return whole.needSyncUserOrDepartmentData || own.hasNeedUpdateTypeUserByDepartment;
  };

  await client.ask("debug/synchronise", { percent: 30, code: 4 });
  expect(await isMissing(0)).toBe(true);
  await client.ask("profile/syncAllOrganizationInfo");
  await client.ask("debug/synchronise", { percent: 100 });
  expect(await isMissing(0)).toBe(false);
  await client.news();
  const told = client.heard("profile/organizationProcess");
  // One push for each of the three commands: the request to synchronise clears the code 4 but
  // leaves the progress at 30, and the last command completes it.
  expect(told.map(({ code, syncBigOrganizationProcess }) => [code, syncBigOrganizationProcess])).toEqual([
    [4, 30],
    [0, 30],
    [0, 100],
  ]);

  await client.ask("debug/awaitDepartments", { departmentIds: [120] });
  // Waiting for 120 also holds back 121, but not 130. Until the list is emptied, asking for the
  // nodes of 121 gives code 100.
  expect([await isMissing(121), await isMissing(130)]).toEqual([true, false]);
  expect((await client.ask("profile/GetNodesByDepartment", { departmentId: 121 })).code).toBe(100);
  await client.ask("debug/awaitDepartments", { departmentIds: [] });
  expect((await client.ask("profile/GetNodesByDepartment", { departmentId: 121 })).code).toBe(0);
  await client.news();
  // The final push names 120, the department that was waited for, and not 121, which was held back
  // with it.
  expect(client.heard("profile/organizationUpdateEnd").at(-1)).toMatchObject({ departmentIdList: [120] });
});
