/*
 * Runs withMentions over a table of messages and compares the whole markup, so spaces and escaping
 * count too. The reader is always user 1.
 */
import { expect, test } from "vitest";
import type { UserId } from "../../../../../bridge/ids.ts";
import type { RichTextItem } from "../../../../../bridge/pageMessage.ts";
import { withMentions } from "./mentions.ts";

/**
 * Mentions of this id get the extra class "me", as do those of id 0, which stands for everybody.
 */
const me = "1" as UserId;
const mention = (atUserId: string, atUserName: string): RichTextItem => ({ atUserId: atUserId as UserId, atUserName });

test.each([
  ["somebody", [mention("2", "陈")], "好 @陈 请看", `好 <span class="mention">@陈</span> 请看`],
  ["the reader", [mention("1", "林")], "@林 请看", `<span class="mention me">@林</span> 请看`],
  ["everybody", [mention("0", "所有人")], "@所有人 请看", `<span class="mention me">@所有人</span> 请看`],
  ["a name with markup", [mention("2", "<b>")], "@&lt;b&gt; ", `<span class="mention">@&lt;b&gt;</span> `],
  ["typed by hand", [{ text: "@陈 请看" }], "@陈 请看", "@陈 请看"],
  ["a name not known yet", [mention("2", "")], "请看", "请看"],
])("%s", (_, richMessage, msgStr, shown) => {
  expect(withMentions({ msgStr, richMessage }, me)).toBe(shown);
});
