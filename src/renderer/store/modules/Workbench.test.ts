/*
 * Tests the workbench store: which tab is shown after one is opened, closed or reopened, and how
 * applications are grouped. The tab tests work on the store alone, while the last one lets a
 * mocked engine supply the applications. Each test starts with a new Pinia, so no tabs carry over.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { UserRecord } from "../../../bridge/people.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { toast } from "../../lib/appHelper.ts";
import { useUser } from "./User.ts";
import { useWorkbench } from "./Workbench.ts";

vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../lib/appHelper.ts", () => ({ toast: vi.fn() }));

const type = "local";
const tab = (tagId: number | string, isAppHome = false) => ({ tagId, isAppHome });

beforeEach(() => setActivePinia(createPinia()));

// The columns are the tab closed, the tab shown, the ids left and the tab that REMOVE_TAG returns.
// It returns undefined when no other tab has to be shown, either because the closed one was not in
// view or because nothing was closed.
test.each([
  ["the one shown gives way to the next", 2, 2, [0, 1, 3], 3],
  ["the last one to the one before", 3, 3, [0, 1, 2], 2],
  ["one that is not shown to none", 1, 2, [0, 2, 3], undefined],
  ["the first page cannot be closed", 0, 0, [0, 1, 2, 3], undefined],
])("the tab shown after closing one: %s", (_, closed, current, left, next) => {
  const workbench = useWorkbench();
  workbench.UPDATE_TAGS({ type, tags: [tab(0, true), tab(1), tab(2), tab(3)] });
  workbench.SET_CURRENTTAG({ type, tag: tab(current) });
  expect(workbench.REMOVE_TAG({ type, tag: tab(closed) })?.tagId).toBe(next);
  expect(workbench.workbenchTagsMap[type]?.map(({ tagId }) => tagId)).toEqual(left);
});

test("after a page has closed itself, the tab from which it was opened is shown", () => {
  const workbench = useWorkbench();
  for (const id of [1, 2, 3, 4]) workbench.setCurrTag({ type, tag: tab(id) });
  workbench.setCurrTag({ type, tag: tab(1) });
  // Both rounds open "bill" from tab 1, with 4 as its neighbour on the left. A page that closes
  // itself leads back to 1, where it was opened; a tab closed by the person leads to 4. The first
  // round ends on tab 1, so the second starts from the same place.
  for (const [isByItself, next] of [
    [true, 1],
    [false, 4],
  ] as const) {
    workbench.setCurrTag({ type, tag: tab("bill") });
    workbench.removeTag({ type, tag: tab("bill"), isByItself });
    expect(workbench.currentTagMap[type]?.tagId).toBe(next);
  }
});

test("a tab that is open already is not opened twice", () => {
  const workbench = useWorkbench();
  // The third tag has the id of the first. It replaces that entry where it stands, so the new
  // title appears and the order stays 1, 2.
  for (const tag of [tab(1), tab(2), { ...tab(1), webTitle: "new" }]) workbench.ADD_TAG({ type, tag });
  expect(workbench.workbenchTagsMap[type]).toEqual([{ ...tab(1), webTitle: "new" }, tab(2)]);
});

test("ten tabs can be open, and the last closed one can be opened again", () => {
  const workbench = useWorkbench();
  const ids = () => workbench.workbenchTagsMap[type]?.map(({ tagId }) => tagId);
  const first = Array.from({ length: 10 }, (_, id) => id);
  for (const id of first) expect(workbench.setCurrTag({ type, tag: tab(id) })).toBe(true);
  expect(workbench.setCurrTag({ type, tag: tab(10) })).toBe(false);
  expect(vi.mocked(toast).mock.calls).toEqual([["最多打开10个标签页"]]);
  // The limit concerns new tabs only: one that is open already can still be chosen when there are
  // ten.
  expect(workbench.setCurrTag({ type, tag: tab(3) })).toBe(true);
  expect(ids()).toEqual(first);

  workbench.removeTag({ type, tag: tab(3) });
  expect(workbench.currentTagMap[type]?.tagId).toBe(4);
  // The first call brings tab 3 back at the end of the row and shows it. The second finds nothing
  // more to reopen and must not add it twice.
  workbench.reopenJustCloseTag({ type });
  workbench.reopenJustCloseTag({ type });
  expect(ids()).toEqual([0, 1, 2, 4, 5, 6, 7, 8, 9, 3]);
  expect(workbench.currentTagMap[type]?.tagId).toBe(3);
});

test("applications are grouped, the most used first, and each has a group of its own", async () => {
  const mail = { appId: 4, iconRealUrl: "/mail.png", customStyleType: 0 } as const;
  const maps = { appId: 5, customStyleType: 3 } as const;
  const appGroupList = [
    { groupId: 9, name: "none" },
    { groupId: 7, name: "office" },
  ];
  const data = { appGroupList, groupAppMap: { 7: [maps, mail], 9: [] }, commonAppList: [mail] };
  engineAnswers({ "workbench/getWorkbenchApps": { data } });
  const workbench = useWorkbench();
  await workbench.getWorkbenchApps();
  // Nobody is signed in yet, so the applications are not taken over although the engine has
  // answered.
  expect(workbench.hasApps).toBe(false);

  useUser().setCurrUserInfo({ userId: "1" } as UserRecord);
  await workbench.getWorkbenchApps();
  // The common applications come first, in a group with the id -1, and group 9 is dropped because
  // it is empty.
  expect(workbench.appGroupList).toMatchObject([
    { groupId: -1, isCommonApp: true, groupType: 0 },
    { groupId: 7, groupType: 3 },
  ]);
  // Mail is in the common group as well, but the lookup gives the entry of its own group. The
  // group id is a string here, as it is a key of groupAppMap.
  expect(workbench.getAppById(4)).toMatchObject({ groupId: "7", tagId: 4, iconRealUrl: "file:///mail.png" });
});
