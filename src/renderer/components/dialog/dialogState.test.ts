import { expect, test } from "vitest";
import type { DialogOptions } from "../../../bridge/dialog.ts";
import { $dialog, openDialogs } from "./dialog.ts";
import { applyOptions, buttonsOf, enterButton, freshState } from "./dialogState.ts";

test.each<[name: string, options: DialogOptions, types: string, onEnter: string | undefined]>([
  ["one button", { buttons: ["知道了"] }, "primary", "知道了"],
  ["two buttons", { buttons: ["取消", "退出"] }, "normal primary", "退出"],
  ["what cannot be undone", { buttons: ["取消", "清空"], isDangerous: true }, "normal danger", "清空"],
  ["three buttons", { buttons: ["是", "都是", "否"] }, "primary primary normal", undefined],
  ["one that stands out", { buttons: ["甲", "乙", "丙"], defaultId: 1 }, "normal primary normal", undefined],
  ["the first stands out", { buttons: ["甲", "乙"], defaultId: 0 }, "primary normal", "乙"],
  ["a disabled one", { buttons: ["取消", "确定"], buttonsOptions: [false, true] }, "normal primary", undefined],
])("the buttons of a dialog: %s", (_, options, types, onEnter) => {
  const buttons = buttonsOf(applyOptions(freshState(), options));
  expect(buttons.map(({ type }) => type).join(" ")).toBe(types);
  expect(enterButton(buttons)?.label).toBe(onEnter);
});

test("an open dialog keeps its message and buttons if new options have none", () => {
  const first = applyOptions(freshState(), { title: "预约", message: "会议", buttons: ["好"], forceVisible: "true" });
  const { title, message, buttons, forceVisible } = applyOptions(first, { buttonsOptions: [true] });
  expect({ title, message, buttons, forceVisible }).toEqual({
    title: "",
    message: "会议",
    buttons: ["好"],
    forceVisible: false,
  });
});

test("a dialog takes the place of the one before, whose asker learns it; one that comes unasked stands beside them", async () => {
  const shown = () => [...openDialogs].map(({ state }) => state.message);
  const first = $dialog.show({ message: "甲", needPromise: true });
  $dialog.show({ message: "乙" });
  expect(await first).toEqual({ close: true });
  for (const message of ["丙", "丁"]) $dialog.show({ message, isExpected: false });
  expect(shown()).toEqual(["乙", "丙", "丁"]);
  $dialog.show({ message: "戊" });
  expect(shown()).toEqual(["丙", "丁", "戊"]);
});
