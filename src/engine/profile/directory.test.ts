import { afterAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const CHEN = "20000002" as UserId;

afterAll(() => organisation.close());

test("each person stands once in a tree, in the order of its departments", async () => {
  const client = await organisation.signedIn("linxiaoyu");
  const { data: root } = await client.ask("profile/getRootParty");
  const all = { departmentId: root.departmentId, type: "recursive" } as const;
  const { data } = await client.ask("profile/getDepartmentUsers", all);
  const ids = data.users.map(({ userId }) => userId);

  expect(new Set(ids).size).toBe(ids.length);
  expect((await client.ask("profile/getDepartmentUserCount", all)).data.count).toBe(ids.length);
  const [office, lin] = [ids.indexOf("20000012" as UserId), ids.indexOf("20000001" as UserId)];
  expect(office).toBeLessThan(lin);
  expect((await client.ask("profile/getDepartmentUsers", { departmentId: 200 })).data.users).toEqual([]);
  expect(await client.ask("profile/getDepartmentInfo", { departmentId: 7 })).toEqual({ code: 1, data: {} });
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

test("who may not see the directory finds nobody in it, but sees the departments on a colleague's card", async () => {
  const client = await organisation.signedIn("guest");

  expect((await client.ask("profile/organizationLimitDisplay")).data.limit).toBe(true);
  expect((await client.ask("profile/bigarchGetRootParty")).code).toBe(200);
  expect((await client.ask("profile/getDepartmentUsers", { departmentId: 120 })).data.users).toEqual([]);
  expect((await client.ask("profile/getAllDepartmentChains", { userIds: [CHEN] })).data).toEqual([]);
  const found = await client.ask("profile/search", { searchType: "user", keyword: "陈", userCount: 5 });
  expect(found.data.userIdList).toEqual([]);
  await client.ask("profile/getUser", { userId: CHEN, isQueryUserInfo: true });
  expect(client.heard("profile/queryedLocalUserInfo")).toMatchObject([
    { departmentInfos: [{ userId: CHEN, allDepartmentInfo: [{ departmentIds: [100, 120] }, {}] }] },
  ]);
});

test("colleagues hear of somebody who follows an invitation, with their unit", async () => {
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE departments SET is_unit = 1 WHERE id = 500`);
  file.close();
  const [deng, invited] = await Promise.all([organisation.client("deng"), organisation.client("zhou")]);
  await deng.signIn("dengbeichen");
  await deng.news();

  await invited.signIn("zhouruotong.beita");

  expect(await deng.news()).toEqual([
    "profile/usersUpdateEnd",
    "profile/organizationUpdateEnd",
    "profile/OtherUnitLoadStatusNotify",
  ]);
  expect(deng.heard("profile/organizationUpdateEnd")).toMatchObject([{ departmentIdList: [500] }]);
});

test("in an organisation with units everybody belongs to the nearest one above", async () => {
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE departments SET is_unit = 1 WHERE id IN (100, 120)`);
  file.close();
  const client = await organisation.signedIn("luozimo");

  expect((await client.ask("profile/getMainUnit")).data.departmentId).toBe(120);
  expect((await client.ask("profile/getLoginUserShownUnit")).data.departmentIds).toEqual([100, 120]);
  const { data } = await client.ask("profile/getUserList", { userIds: ["20000008", "20000004"] as UserId[] });
  expect(data.users.map(({ unitName }) => unitName)).toEqual(["信息化部", "青禾研究院"]);
});
