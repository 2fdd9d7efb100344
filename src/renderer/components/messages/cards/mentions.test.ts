/*
 * Runs rich text through the real `postProcessRichMessage` and then through `withMentions`, so it
 * covers the agreement between the two: the positions that the first records must still fit the
 * markup that the second cuts. The reader is user "1" throughout.
 */
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../../bridge/ids.ts";
import type { RichTextItem } from "../../../../bridge/pageMessage.ts";
import { MessageFlag } from "../../../../common/codes/message.ts";
import { postProcessRichMessage } from "../../../lib/message/richText.ts";
import { withMentions } from "./mentions.ts";

// The pool knows nobody, so the names in the results are those that the mentions bring themselves.
vi.mock("../../../lib/userPool.ts", () => ({ userPool: { getsByUserIdArr: async () => ({}) } }));

const me = "1" as UserId;
const mention = (atUserId: string, atUserName: string): RichTextItem => ({ atUserId: atUserId as UserId, atUserName });
const shown = async (richMessage: RichTextItem[], flag = 0) =>
  withMentions(await postProcessRichMessage({ richMessage, flag }, undefined, { isEnglishNameFirst: false }), me);

test.each([
  ["somebody", [{ text: "好 " }, mention("2", "陈"), { text: "请看" }], `好 <span class="mention">@陈</span> 请看`],
  [
    "the reader, and everybody",
    [mention("1", "林"), mention("0", "")],
    `<span class="mention me">@林</span> <span class="mention me">@所有人</span> `,
  ],
  ["a name with markup", [mention("2", "<b>")], `<span class="mention">@&lt;b&gt;</span> `],
  ["the same typed by hand before it", [{ text: "@陈 " }, mention("2", "陈")], `@陈 <span class="mention">@陈</span> `],
])("marked mentions: %s", async (_, richMessage, markup) => {
  expect(await shown(richMessage)).toBe(markup);
});

// The notice puts its own heading before the text, so the recorded positions have to include the
// length of that markup.
test("marked mentions in a group's notice", async () => {
  expect(await shown([mention("2", "陈")], MessageFlag.kRoomNotice)).toContain(
    `群公告</span><span><span class="mention">@陈</span> </span>`,
  );
});
