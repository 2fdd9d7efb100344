/*
 * Checks that importing SideNav.vue is enough to register the loader of NewChat.vue:
 * loadFieldParts then runs the mocked module's factory with nothing mounted.
 */
import { expect, test, vi } from "vitest";
import "../pages/home/SideNav.vue";
import { loadFieldParts } from "./fieldParts.ts";

const loaded = vi.hoisted(() => vi.fn());
vi.mock("../../bridge/ipcBridge.ts");
vi.mock("../../bridge/pageHelpers.ts");
vi.mock("../pages/home/NewChat.vue", () => {
  loaded();
  return { default: {} };
});

test("a picker is loaded ahead while somebody still signs in, before the frame that shows it exists", async () => {
  await loadFieldParts();
  expect(loaded).toHaveBeenCalledOnce();
});
