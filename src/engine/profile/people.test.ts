import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, CHEN, YU, SHI, JI, QIAO, MIA] = [
  "20000001",
  "20000002",
  "20000019",
  "20000036",
  "20000055",
  "20000056",
  "20000065",
] as UserId[] as [UserId, UserId, UserId, UserId, UserId, UserId, UserId];

afterAll(() => organisation.close());
const client = await organisation.signedIn("linxiaoyu");

test.each([
  ["oneself", LIN, { mobile: "15400001001", isMobileFilterModeOn: false, isExternal: false }],
  [
    "a colleague",
    CHEN,
    { mobile: "", hasMobile: true, isMobileFilterModeOn: true, emailAddr: "chenzhiyuan@qinghe.example" },
  ],
  ["a colleague who hides the number", YU, { mobile: "", isHideMobile: true, isMobileFilterModeOn: false }],
  ["a colleague who has left", SHI, { name: "石松年", isUserDeleted: true }],
  ["a contact outside", JI, { isStranger: false, externJob: "创意总监", mobile: "15400001055" }],
  ["a stranger outside", QIAO, { isStranger: true, position: "", externJob: "", englishName: "", mobile: "" }],
  ["a stranger who has applied", MIA, { isStranger: true, isWaitConfirm: true, mobile: "", hasMobile: true }],
])("%s is shown with the fields that the viewer may see", async (_, userId, fields) => {
  const { data } = await client.ask("profile/getUser", { userId });

  expect(data).toMatchObject(fields);
  expect("corpany" in data).toBe(data.isExternal);
});

test("no answer contains a hidden phone number", async () => {
  const userIds = [YU];
  const answers = await Promise.all([
    client.ask("profile/getUser", { userId: YU, isQueryUserInfo: true }),
    client.ask("profile/getUserList", { userIds }),
    client.ask("profile/fetchSaasUser", { userIds, isSaasUsers: true }),
    client.ask("profile/getDepartmentUsers", { departmentId: 100, type: "recursive" }),
    client.ask("profile/queryUserMobile", { userIds }),
  ]);

  for (const answer of answers) expect(answer.code).toBe(0);
  expect(JSON.stringify(answers)).not.toContain("15400001019");
});

test("phone numbers can be revealed a limited number of times a day, hidden ones never", async () => {
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE policies SET value = '2' WHERE key = 'mobilesADay'`);
  file.close();
  const reveal = async (...userIds: UserId[]) => (await client.ask("profile/queryUserMobile", { userIds })).data;

  expect(await reveal(CHEN, YU)).toMatchObject({
    mobileMap: [{ userId: CHEN, mobile: "15400001002" }],
    overLimit: false,
  });
  const rest = await reveal(LIN, CHEN, JI);
  expect(rest.mobileMap.map(({ userId }) => userId)).toEqual([LIN, CHEN]);
  expect(rest).toMatchObject({ overLimit: true, overLimitMessage: expect.stringContaining("上限") });
});

test("only allowed fields of the profile can be changed, and a refusal says why", async () => {
  const fields = [
    { fieldId: "1", fieldName: "工号", fieldValue: "007", fieldType: 0, isExternalField: false },
    { fieldId: "2", fieldName: "办公地点", fieldValue: "B302", fieldType: 0, isExternalField: false },
  ];
  const link = {
    fieldId: "3",
    fieldName: "个人主页",
    fieldValue: "",
    fieldType: 1,
    isExternalField: true,
    urlName: "主页",
  };
  const change = (customerFields: object[]) =>
    client.ask("profile/ModifyUserInfo", {
      name: "别人",
      englishName: "Sherry Lin",
      customerFields: customerFields as never,
    });

  expect((await change([{ ...link, url: "javascript:alert(1)" }])).data).toEqual({
    message: "以http://或https://开头",
  });
  const long = "B".repeat(129);
  expect((await change([{ ...fields[1]!, fieldValue: long }])).data).toEqual({ message: "最长不超过128个字符" });
  await change([...fields, { ...link, url: "https://lin.example" }]);

  const { data } = await client.ask("profile/getUser", { userId: LIN });
  expect(data).toMatchObject({ name: "林晓雨", englishName: "Sherry Lin" });
  expect(data.customFields.map(({ value, urlInfo }) => [value, urlInfo.url])).toEqual([
    ["", ""],
    ["B302", ""],
    ["", "https://lin.example"],
  ]);
});

test("where phone numbers are fixed, only people without one can bind one", async () => {
  const file = openOrganisation(organisation.file);
  const fix = (fields: string) =>
    file.commit((change) => change.run`UPDATE policies SET value = ${fields} WHERE key = 'noEditDefaultFields'`);
  const phone = { internationCode: "86", mobile: "15499990066" };
  const before = file.row<{ value: string }>`SELECT value FROM policies WHERE key = 'noEditDefaultFields'`!.value;
  fix("[6]");

  expect((await client.ask("profile/SendModifyMobileCheckCode", phone)).message).toContain("没有权限");
  file.commit((change) => change.run`UPDATE people SET mobile = '', is_mobile_verified = 0 WHERE id = ${LIN}`);
  expect((await client.ask("profile/SendModifyMobileCheckCode", phone)).code).toBe(0);
  const bound = await client.ask("profile/MobifyMobile", { ...phone, checkCode: await client.lastCode() });
  expect(bound.code).toBe(0);
  expect((await client.ask("profile/MobifyMobile", { ...phone, checkCode: "000000" })).message).toContain("没有权限");

  fix(before);
  file.close();
});

test("a new portrait gets a new address, and other files are refused", async () => {
  const address = async () => (await client.ask("profile/getUser", { userId: LIN })).data.avatarUrl;
  const [picture, text] = [join(client.dataDir, "new.png"), join(client.dataDir, "secret.png")];
  const bytes = Buffer.from("89504e470d0a1a0a00", "hex");
  writeFileSync(picture, bytes);
  writeFileSync(text, "a letter");
  const before = await address();
  const old = (await client.ask("profile/getUserAvatar", { avatarUrl: before })).data.avatarLocalPath;

  expect((await client.ask("profile/ModifyUserAvator", { avatarUrl: text })).code).toBe(1);
  expect(await address()).toBe(before);
  expect((await client.ask("profile/ModifyUserAvator", { avatarUrl: picture })).code).toBe(0);

  const { data } = await client.ask("profile/getUserAvatar", { avatarUrl: await address() });
  expect(await address()).not.toBe(before);
  expect(readFileSync(data.avatarLocalPath)).toEqual(bytes);
  expect((await client.ask("profile/getUserAvatar", { avatarUrl: "../../engine.db" })).code).toBe(1);
  await client.ask("profile/logout");
  expect([old, data.avatarLocalPath].filter(existsSync)).toEqual([]);
  await client.signIn("linxiaoyu");
});

test.each([
  ["志远", [CHEN]],
  ["CHENZHI", [CHEN]],
  ["chen zhi", [CHEN]],
  ["czy", [CHEN]],
  ["zhiyuan c", [CHEN]],
  ["8202", [CHEN]],
  ["15400001002", [CHEN]],
  ["1540000100", []],
  ["15400001019", []],
  ["季明", [JI]],
  ["乔安", [QIAO]],
  ["15400001056", []],
  ["武长空", []],
  ["石松年", []],
  ["邓北辰", []],
  ["%", []],
])("a search for %s finds the right people", async (keyword, userIds) => {
  const { data } = await client.ask("profile/search", { searchType: "user", keyword, userCount: 5 });

  expect(data.userIdList).toEqual(userIds);
});

test("names with full-width letters are found by those and by usual ones", async () => {
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE people SET english_name = 'ｚｏｅ２ c' WHERE id = ${CHEN}`);
  file.close();
  for (const keyword of ["ｚｏｅ２", "zoe2", "Ｚｏe２c"]) {
    const { data } = await client.ask("profile/search", { searchType: "user", keyword, userCount: 5 });
    expect(data.userIdList, keyword).toEqual([CHEN]);
  }
});
