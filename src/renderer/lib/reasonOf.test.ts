/*
 * Checks the order in which `reasonOf` looks for a text: the message, the data's message or the
 * data itself, the fixed text for code 4, and last the caller's own.
 */
import { expect, test } from "vitest";
import { reasonOf } from "./reasonOf.ts";

test.each([
  ["the engine's text", { code: 1, message: "群名称过长", data: { message: "群名称过长" } }, "群名称过长"],
  ["a text in the data", { code: 1, data: { message: "登录已失效" } }, "登录已失效"],
  ["data that is the text", { code: 1, data: "会议人数已满" }, "会议人数已满"],
  ["a lost connection", { code: 4 }, "网络不可用，请稍后再试"],
  [
    "what the page says otherwise, without details for developers",
    { code: 12, data: { complaint: "E12" } },
    "呼叫失败",
  ],
])("a refusal is explained by %s", (_, answer, text) => {
  expect(reasonOf(answer, "呼叫失败")).toBe(text);
});
