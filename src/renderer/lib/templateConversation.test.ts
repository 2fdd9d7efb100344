import { expect, test } from "vitest";
import { createTemplateConvChanaged } from "./templateConversation.ts";

test("marks for two changes of one conversation at the same moment differ", () => {
  const marks = Array.from({ length: 50 }, () => createTemplateConvChanaged("R:1"));
  expect(new Set(marks).size).toBe(50);
  for (let other = 0; other < 100; other++) createTemplateConvChanaged("R:2");
  expect(createTemplateConvChanaged("R:1")).not.toBe(marks.at(-1));
  expect(marks[0]).toMatch(/^t:\w{3}, \d\d \w{3} \d{4} \d\d:\d\d:\d\d GMT&id:R:1&rd:\d{1,3}$/);
});
