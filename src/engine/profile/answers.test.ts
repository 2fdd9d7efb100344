/** Checks the answers of commands that change nothing, for 林晓雨 in the sample. */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Command } from "../../bridge/native.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, CHEN, DIRECTOR, GONE, DESIGNER] = ["20000001", "20000002", "20000019", "20000036", "20000055"];
let client: Client;

beforeAll(async () => {
  client = await organisation.signedIn("linxiaoyu");
});
afterAll(() => organisation.close());

test.each<[Command, object, object]>([
  [
    "profile/getDepartments",
    { departmentId: 120 },
    { data: { departments: [{ name: "平台研发组" }, { name: "运行保障组" }] } },
  ],
  ["profile/getDepartments", { departmentId: 0 }, { data: { departments: [] } }],
  [
    "profile/getAllDepartmentIdPaths",
    { userIds: [CHEN] },
    { data: { [CHEN]: [`100/120/${CHEN}`, `100/170/${CHEN}`] } },
  ],
  [
    "profile/getDepartmentChainWithDepartmentId",
    { departmentId: 121 },
    { data: { departmentIds: [100, 120, 121], departmentChain: "青禾研究院/信息化部" } },
  ],
  [
    "profile/bigarchBatchGetParty",
    { departmentIds: [121, 200, 110] },
    { data: { departments: [{ departmentId: 121 }, { departmentId: 110 }] } },
  ],
  ["profile/isPartyidsMatchUnitid", { partyids: [121, 131], unitid: 120 }, { data: { match_partyids: [121] } }],
  [
    "profile/filterApplyChatUserIds",
    { userIds: [CHEN, DIRECTOR, GONE] },
    { applyUserIds: [DIRECTOR], noPermissionUserIds: [GONE] },
  ],
  ["profile/isNeedApplyChatPermission", { userId: DIRECTOR }, { data: { result: true } }],
  ["profile/getCorpInfoByUserId", { userId: DESIGNER }, { data: { corpShortName: "云麓设计" } }],
  [
    "profile/getCorpInfo",
    { corpInfo_key: "noEditFields" },
    { data: { noEditFields: { noEditCustomFields: ["工号"] } } },
  ],
  [
    "profile/fetchSaasUser",
    { userIds: ["30000055"] },
    { data: { userInfos: [{ userId: DESIGNER, isExternal: true }] } },
  ],
  ["profile/getAvatarsByUserId", { userIds: [LIN, CHEN] }, { data: { userAvatars: [{ userId: LIN }] } }],
  ["profile/searchUserFromNet", { keyword: "15400001055" }, { data: [{ userId: DESIGNER, isContact: true }] }],
  ["profile/searchUserFromNet", { keyword: "+86 154-0000 1055" }, { data: [{ userId: DESIGNER }] }],
  ["profile/searchUserFromNet", { keyword: "15400001002" }, { data: [] }],
  [
    "profile/exchangeUserId2Vid",
    { userIds: ["nobody", "chenzhiyuan"] },
    { data: { zorbinUserId2UserId: [{ chenzhiyuan: CHEN }] } },
  ],
  ["profile/exchangeVid2UserId", { userIds: [CHEN] }, { data: { userId2ZorbinUserId: [{ [CHEN]: "chenzhiyuan" }] } }],
  ["profile/checkPasswordFormat", { password: "letters" }, { code: 1, message: expect.stringContaining("8-16") }],
  ["profile/CanLoginAdminBackground", {}, { result: 0, data: { result: 0 } }],
  [
    "cabora/checkCaboraFilePermission",
    { storeId: "never sent" },
    { server_code: -9010, data: { isPermissionOk: false } },
  ],
])("%s answers %j as documented", async (command, args, answer) => {
  expect(await client.ask(command, args as never)).toMatchObject(answer);
});
