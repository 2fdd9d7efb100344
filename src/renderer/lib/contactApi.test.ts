import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { addCrowd } from "../../../scripts/makeOrganisation.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { openOrganisation } from "../../engine/data/organisation.ts";
import { type Client, createOrganisation } from "../../engine/testing/client.ts";
import type { ContactApi } from "./contactApi.ts";
import { nodeId } from "./search/directory.ts";
import { getSwitch } from "./switches.ts";

/** The client whose page this is. */
const page = vi.hoisted(() => ({ client: undefined as Client | undefined }));

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("../../bridge/pageHelpers.ts");
vi.mock("./switches.ts");
vi.mocked(request).mockImplementation((command, args) => page.client!.ask(command, args));

const contacts = await import("./contactApi.ts");
const { useUser } = await import("../store/modules/User.ts");
const organisation = createOrganisation();
const [ROOT, UNIT, TEAM] = [100, 120, 121];
const [LIN, LUO] = ["20000001", "20000008"] as [UserId, UserId];
const SAVED_GROUP = "R:10000000000000000001" as ConversationId;
const OUTSIDE = "20000055" as UserId;
let lin: Client;
let guest: Client;

beforeAll(async () => {
  setActivePinia(createPinia());
  useUser(); // creates the store through which the pool asks for people
  [lin, guest] = await Promise.all([organisation.signedIn("linxiaoyu"), organisation.signedIn("guest")]);
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE departments SET is_unit = 1 WHERE id = ${UNIT}`);
  await addCrowd(file, 1100);
  file.close();
});

afterAll(() => organisation.close());

const ids = async (found: ReturnType<ContactApi["getDepartmentChildren"]>) => {
  const records = await found;
  return records === "notReady" ? records : records.map(nodeId).join(" ");
};

describe.each([
  ["departments alone", false],
  ["units", true],
])("the directory of an organisation with %s", (_, hasUnits) => {
  beforeAll(async () => {
    vi.mocked(getSwitch).mockImplementation(async (key) => (key === "qz254_unit_arch" && hasUnits) as never);
    await contacts.initContactApi();
  });

  test.each<[string, (api: ContactApi) => unknown, unknown]>([
    ["its top", async (api) => (await api.getRootDepartment())?.name, "青禾研究院"],
    ["the person's unit", async (api) => (await api.getMainUnit())?.departmentId, UNIT],
    ["the id of that unit", (api) => api.getCurrUserUnitId(LIN), UNIT],
    ["whether there is one", (api) => api.isUnitDivision(LIN), true],
    ["whether it may be seen", (api) => api.isContactVisible(), true],
    [
      "people before departments",
      (api) => ids(api.getDepartmentChildren(UNIT)),
      "20000001 20000002 20000005 20000006 20000007 121 122",
    ],
    ["everybody below", async (api) => (await api.getDepartAllMembers(UNIT)).length, 20],
    ["how many that are", (api) => api.getDepartmentUserCount(UNIT), 20],
    ["a department", async (api) => (await api.getDepartmentInfo(TEAM))?.superiorDepartmentId, UNIT],
    ["an unknown one", (api) => api.getDepartmentInfo(7), undefined],
    ["several, without those unknown", (api) => ids(api.getDepartmentsByIds([TEAM, 7, ROOT])), "121 100"],
    ["what may be picked whole", async (api) => [...(await api.canSelectAllBatch([UNIT, TEAM]))], [UNIT, TEAM]],
    ["favourites, people first", (api) => ids(api.getFrequentContacts()), "20000002 20000003 170"],
    [
      "contacts outside",
      async (api) => (await api.getExternalContacts()).some(({ userId }) => userId === OUTSIDE),
      true,
    ],
    ["saved groups", async (api) => (await api.getCollectedConv()).map(nodeId), [SAVED_GROUP]],
    ["a group's members", async (api) => (await api.getConvUsers(SAVED_GROUP)).length, 15],
    ["unread applications", (api) => api.getApplyUnreadCount(), 2],
    [
      "the ways to people, and to somebody unknown",
      async (api) => [...(await api.getUserCompletePaths([LUO, "", "1"] as UserId[]))],
      [
        [LUO, ["100/120/121/20000008"]],
        ["1", ["1"]],
      ],
    ],
  ])("it returns %s", async (_, ask, expected) => {
    page.client = lin;
    expect(await ask(contacts.currentContactApi)).toEqual(expected);
  });

  test("it returns more people than one answer contains, each once", async () => {
    page.client = lin;
    const people = await contacts.currentContactApi.getDepartAllMembers(ROOT);
    expect(new Set(people.map(nodeId)).size).toBe(people.length);
    expect(await contacts.currentContactApi.getDepartmentUserCount(ROOT)).toBe(people.length);
  });

  test("it returns nobody to people without access to the directory", async () => {
    page.client = guest;
    const api = contacts.currentContactApi;
    expect(await api.isContactVisible()).toBe(false);
    expect(await api.getRootDepartment()).toBeUndefined();
    expect(await api.getDepartmentChildren(UNIT)).toEqual([]);
  });

  test("it distinguishes a department that cannot be read from an empty one", async () => {
    page.client = lin;
    const api = contacts.currentContactApi;
    const reads = ["profile/GetNodesByDepartment", "profile/getDepartmentUsers", "profile/GetAllUsersByParty"];
    for (const command of reads) await lin.ask("debug/disturb", { command, code: 7, times: 1 });
    await expect(api.getDepartmentChildren(TEAM)).rejects.toThrow();
    for (const command of reads) await lin.ask("debug/disturb", { command, code: 7, times: 1 });
    await expect(api.getDepartAllMembers(TEAM)).rejects.toThrow();
    for (const command of reads) await lin.ask("debug/disturb", { command, times: 0 });
  });
});
