/*
 * Checks which folders the directory offers at the top and how its records become rows. Both read
 * their data through `currentContactApi`, which is a plain object here: `beforeEach` fills it with
 * usual answers and a test then overwrites some of them. The tree context, such as the contact
 * page or a picker, decides which folders, sizes and checkboxes are expected.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { DepartmentRecord, UserInRow } from "../../../bridge/people.ts";
import { type ContactApi, currentContactApi } from "../contactApi.ts";
import { $permission } from "../permission/permission.ts";
import { nodeConfigFactory, type TopKind } from "./folders.ts";
import { type ContactRecord, type NodeConfig, NodeKind, type TreeContext, TreeScene } from "./nodes.ts";
import { toNodeConfigs } from "./rows.ts";

vi.mock("../contactApi.ts", () => ({ currentContactApi: {} }));
vi.mock("../permission/permission.ts", () => ({ $permission: { checkPermission: vi.fn() } }));

const department = (departmentId: number, name: string) => ({ departmentId, name }) as DepartmentRecord;
const root = department(100, "Bank");
const unit = department(120, "North");
const ann: UserInRow = { userId: "7" as UserId, name: "Ann" };
const bob: UserInRow = { userId: "8" as UserId, name: "Bob", isUserDeleted: true };
const outside = { conversationId: "R:1", name: "Fair", externalType: "outerConv" } as ConversationRecord;

beforeEach(() => {
  // Calls are counted per test, so those of earlier tests must be forgotten.
  vi.mocked($permission.checkPermission).mockClear();
  const usual: Partial<ContactApi> = {
    companyName: async () => "Bank",
    isContactVisible: async () => true,
    getRootDepartment: async () => root,
    getMainUnit: async () => undefined,
    getFrequentContacts: async () => [],
    getCollectedConv: async () => [],
    getExternalContacts: async () => [],
    getAllConv: () => [],
    isAuthorized: async () => true,
    isUnitExternalContactOpened: async () => true,
    hasCollectOutContact: async () => false,
    getApplyUnreadCount: async () => 2,
    getDepartmentChildren: async () => [ann, unit],
    // Every department but North may be selected as a whole, which is why Bank has a checkbox in
    // the picker and North has none.
    canSelectAllBatch: async (ids) => new Set(ids.filter((id) => id !== unit.departmentId)),
  };
  // Fills the same object again and does not replace it, since the imported modules hold on to it.
  // A method that a test overwrites must be in the list above, or its override would stay for
  // later tests.
  Object.assign(currentContactApi, usual);
});

const CONTACT: TreeContext = { scene: TreeScene.contact };
const PICKER: TreeContext = { scene: TreeScene.memberPicker };

/** Open folders are marked. */
async function foldersOf(kinds: TopKind[], context: TreeContext): Promise<string> {
  const folders = await Promise.all(kinds.map((kind) => nodeConfigFactory[kind](context)));
  // A factory may give no folder, which then leaves no gap in the text. The names keep the order
  // of `kinds`, whichever folder is ready first: an open North and a closed Bank give "North*
  // Bank".
  return folders.flatMap((folder) => (folder ? `${folder.name}${folder.flat ? "*" : ""}` : [])).join(" ");
}

const TOPS = [NodeKind.unit, NodeKind.root];
const OTHERS = [NodeKind.collect, NodeKind.collectConversation, NodeKind.apply, NodeKind.external];

// The unit takes over being open from the whole company, unless both are the same department,
// which is then listed once. A hidden directory keeps its folder, but closed. With nobody outside,
// the external folder stays on the contact page and is missing in the picker, unless authorisation
// is lacking and nobody could be asked. An empty list of marked people removes their folder, a
// failed request does not.
test.each<[string, Partial<ContactApi>, TopKind[], TreeContext, string]>([
  ["no unit", {}, TOPS, CONTACT, "Bank*"],
  ["a unit", { getMainUnit: async () => unit }, TOPS, CONTACT, "North* Bank"],
  ["a unit that is the whole", { getMainUnit: async () => root }, TOPS, CONTACT, "Bank*"],
  ["a hidden directory", { isContactVisible: async () => false }, [NodeKind.root], CONTACT, "Bank"],
  ["nothing marked, nobody outside", {}, OTHERS, CONTACT, "新的联系人 外部联系人"],
  ["nobody outside to pick", {}, OTHERS, PICKER, "新的联系人"],
  ["nobody asked yet who is outside", { isAuthorized: async () => false }, [NodeKind.external], PICKER, "外部联系人"],
  ["a company for itself", { isUnitExternalContactOpened: async () => false }, OTHERS, CONTACT, ""],
  ["marked people", { getFrequentContacts: async () => [ann] }, [NodeKind.collect], CONTACT, "收藏通讯录"],
  [
    "marked people who cannot be read",
    { getFrequentContacts: () => Promise.reject() },
    [NodeKind.collect],
    CONTACT,
    "收藏通讯录",
  ],
])("the folders with %s", async (_, api, kinds, context, names) => {
  Object.assign(currentContactApi, api);
  expect(await foldersOf(kinds, context)).toBe(names);
});

test("outside contacts are hidden until the cloud service is authorised", async () => {
  const given: Partial<ContactApi> = { getFrequentContacts: async () => [ann], isAuthorized: async () => false };
  Object.assign(currentContactApi, given);
  const folder = await nodeConfigFactory[NodeKind.collect](CONTACT);
  // Without marked outside contacts the folder opens although the service is not authorised, and
  // no permission is asked for.
  expect(await folder?.checkExpandAuth?.()).toBe(true);
  expect($permission.checkPermission).not.toHaveBeenCalled();
  currentContactApi.hasCollectOutContact = async () => true;
  // The same folder now answers differently, so the check reads the api when it is called. The
  // mock never reports a result, so the refusal does not wait for one.
  expect(await folder?.checkExpandAuth?.()).toBe(false);
  expect($permission.checkPermission).toHaveBeenCalledOnce();
});

/**
 * Shortens a row to its name, its size and its checkbox: "on", "off" for one that is disabled, or
 * empty for none.
 */
const boxes = (rows: NodeConfig[]) =>
  rows.map(({ name, size, showCheckbox, disable }) => [name, size, showCheckbox ? (disable ? "off" : "on") : ""]);

// Bob is marked as deleted, so his checkbox is shown but disabled. `canSelectDep` gives North the
// checkbox it otherwise lacks, and `onlyDep` drops people and groups altogether. Rows that were
// found are 48 high instead of 32, and the group among them has no checkbox.
test.each<[string, TreeContext, ContactRecord[], unknown]>([
  [
    "in a picker",
    PICKER,
    [ann, bob, root, unit],
    [
      ["Ann", 32, "on"],
      ["Bob", 32, "off"],
      ["Bank", 32, "on"],
      ["North", 32, ""],
    ],
  ],
  ["of departments to pick", { ...PICKER, canSelectDep: true }, [unit], [["North", 32, "on"]]],
  ["of departments alone", { ...PICKER, onlyDep: true }, [ann, outside, root], [["Bank", 32, "on"]]],
  [
    "that were found",
    { scene: TreeScene.searchPicker },
    [ann, root, outside],
    [
      ["Ann", 48, "on"],
      ["Bank", 48, "on"],
      ["Fair", 48, ""],
    ],
  ],
])("rows of the directory %s", async (_, context, records, expected) => {
  expect(boxes(await toNodeConfigs(records, context))).toEqual(expected);
});

test("a department contains rows like its own, or says that they are still loading", async () => {
  const [row] = await toNodeConfigs([root], { scene: TreeScene.contactSearch });
  const children = await row?.loadData?.();
  // The children take their sizes from the scene of the row that loads them: 48 for a person and
  // 40 for a department in the contact search.
  expect(children).toMatchObject([
    { name: "Ann", size: 48 },
    { name: "North", size: 40 },
  ]);
  currentContactApi.getDepartmentChildren = async () => "notReady";
  // The same row asks again, and "notReady" is passed on as it is, so it can be told from an empty
  // department.
  expect(await row?.loadData?.()).toBe("notReady");
});

test("a group with other companies is marked as such", async () => {
  expect(await toNodeConfigs([outside], CONTACT)).toMatchObject([{ from: "外部", isLeaf: true }]);
});
