/*
 * Checks which of four signed-in clients hear about a change, and under which event name. Each
 * case performs its action twice: the first time, exactly the listed clients get the listed
 * events; the second time nothing is different any more, so nobody may hear anything. All cases
 * share one organisation, so what one case changes is still there for the next.
 */
import { afterAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { ExternalOperateType } from "../../common/codes/user.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, CHEN, JI] = ["20000001", "20000002", "20000055"] as UserId[];

afterAll(() => organisation.close());
const lin = await organisation.signedIn("linxiaoyu");
const chen = await organisation.signedIn("chenzhiyuan");
/** Works in another company and is a contact of Lin. */
const ji = await organisation.signedIn("jimingxuan");
/** Works in another company and knows nobody here. */
const deng = await organisation.signedIn("dengbeichen");
// Asking for Lin's status makes Chen's client watch her; without this, the case of being away
// would reach nobody.
await chen.ask("conversation/queryUsersOnlineStatus", { userIds: [LIN!] });
const applicant = await organisation.signedIn("wuchangkong");
// Gives Lin an application that the last case can mark as read.
await applicant.ask("profile/operateExternalUserOrApply", { operateType: ExternalOperateType.kAdd, userId: LIN! });

const profile = { name: "林晓雨", englishName: "Xiaoyu Lin", gender: 2, phone: "8299" };
const PERSON = "profile/usersUpdateEnd";

test.each<
  [string, () => Promise<{ code: number }>, { lin?: string[]; chen?: string[]; ji?: string[]; deng?: string[] }]
>([
  ["a new phone", () => lin.ask("profile/ModifyUserInfo", profile), { lin: [PERSON], chen: [PERSON], ji: [PERSON] }],
  [
    "a note for oneself",
    () => lin.ask("profile/changeColleagueRemark", { userId: CHEN!, remark: "老陈", description: "" }),
    { lin: [PERSON] },
  ],
  [
    "a favourite person",
    () => lin.ask("conversation/changeFrequentContacts", { userIds: [JI!], isAdd: true }),
    { lin: ["profile/frequentContactsListChange"] },
  ],
  [
    "a favourite department",
    () => lin.ask("conversation/changeFrequentDepartments", { departmentIds: ["120"], isAdd: true }),
    { lin: ["profile/frequentDepartmentListChange"] },
  ],
  ["a break", () => lin.ask("profile/rest", { state: "restShort" }), { lin: ["profile/restStateChange"] }],
  ["being away", () => lin.ask("profile/changeOlineStatus", { status: 3 }), { chen: ["users/onlineStatusChange"] }],
  ["read applications", () => lin.ask("profile/reportExternalApplyReaded"), { lin: ["profile/applyUserChange"] }],
])("%s is reported once to the people concerned", async (_, act, heard) => {
  const clients = { lin, chen, ji, deng };
  const news = async () => {
    const all = await Promise.all(
      Object.entries(clients).map(async ([name, client]) => [name, await client.news()] as const),
    );
    // Clients without news are dropped, so a name missing from the expected object means that this
    // client heard nothing.
    return Object.fromEntries(all.filter(([, names]) => names.length > 0));
  };
  // Discards what the preparations and earlier cases have left, so that only this action counts.
  await news();

  expect((await act()).code).toBe(0);
  expect(await news()).toEqual(heard);

  expect((await act()).code).toBe(0);
  expect(await news()).toEqual({});
});
