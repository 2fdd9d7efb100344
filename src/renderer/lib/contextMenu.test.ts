/*
 * Drives showMenu against a host held in memory, which keeps the items it was last sent, then
 * plays the host's part by delivering click names and closing notices.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import type { MenuItem } from "../../bridge/menu.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import { showMenu } from "./contextMenu.ts";

/** The menu that the host was asked to show. */
let shown: MenuItem[];
const page = openMemoryChannel({
  request: (_, [, items]) => {
    shown = items as MenuItem[];
    // A truthy answer counts as shown; a falsy one would make showMenu clean up at once and answer
    // false.
    return "key";
  },
});
const pick = (item: MenuItem | undefined) => page.deliver(item!.click!.name);

beforeEach(() => installPageHelpers(page));

test("the function of an item runs in the page, also in a submenu, until the menu has closed", async () => {
  const [reply, copy, closeCallback] = [vi.fn(), vi.fn(), vi.fn()];
  const items = [{ label: "回复", click: reply }, { type: "separator" as const }, { submenu: [{ click: copy }] }];
  expect(await showMenu(items, { closeCallback })).toBe(true);
  // The separator keeps its place, so the submenu is at 2. Its item is picked before the closing
  // and "reply" after it, hence 1 call and 0.
  pick(shown[2]?.submenu?.[0]);
  page.deliver("menu-will-close");
  pick(shown[0]);
  page.deliver("menu-will-close");
  expect([reply, copy, closeCallback].map(({ mock }) => mock.calls.length)).toEqual([0, 1, 1]);
});

test("an object in place of a list is refused", async () => {
  const record: unknown = { label: "回复" };
  await expect(showMenu(record as [])).rejects.toThrow("menuItem is not an array");
});
