/*
 * Checks that `remove` goes by the chosen entry itself when two entries share a path.
 */
import { expect, test, vi } from "vitest";
import { effectScope, ref } from "vue";
import { type ShownAttachment, useAttachments } from "./useAttachments.ts";

vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");

test("of a file that was attached twice, only the entry is removed that was chosen", () => {
  // `identityOf` prefers the path, so both entries have the same identity and a search by it would
  // find the first.
  const entry = (file_id: string) =>
    ({ file_id_tempt: "/plan.txt", file_name: "plan.txt", size: 1, tarnfile: { file_id } }) as ShownAttachment;
  const list = ref([entry("1"), entry("2")]);
  const changed = vi.fn();
  // Stands in for a component as the owner of the composable's effects.
  const scope = effectScope();
  const { remove } = scope.run(() => useAttachments(list, changed))!;
  remove(list.value[1]!);
  expect(list.value).toEqual([entry("1")]);
  expect(changed).toHaveBeenCalledExactlyOnceWith({ removed: entry("2") });
  scope.stop();
});
