import { basename } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { ContentType } from "../src/common/codes/message.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { startApp } from "./app.ts";
import { openChat, TOGETHER } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { listeningBrowser } from "./programs.ts";
import { conversationsShow } from "./signIn.ts";
import { read, type Written } from "./written.ts";

const said =
  (line: string): Written =>
  (change) =>
    contentWritten(change, line, []);
const LONG = "会议室改到 B302，带上电脑，我们从第三节开始看，大概需要四十分钟";
/** Longer than all steps of the test on a busy machine. */
const VERY_LONG = LONG.repeat(12);
const unreadable: Written = () => ({ contentType: ContentType.VOICE, voiceTime: 3, url: "gone", fileId: "gone" });

const bubble = (card: Locator) => card.getByRole("button", { name: /^语音/ });
const plays = (card: Locator, isPlaying: boolean) =>
  eventually(async () => expect(await bubble(card).getAttribute("aria-pressed")).toBe(String(isPlaying)));
const isUnheard = (card: Locator) => card.getByRole("img", { name: "未听" }).isVisible();
const becomesHeard = (card: Locator) => eventually(async () => expect(await isUnheard(card)).toBe(false));

test("only one voice message plays at a time, and it counts as heard from then on", async () => {
  const { app, page, ids, cards } = await read([
    unreadable,
    said(`!voice ${VERY_LONG}`),
    said(`!voice ${VERY_LONG}`),
    said("!voice 好"),
  ]);
  const [gone, first, second, short] = cards as [Locator, Locator, Locator, Locator];
  await bubble(gone).click();
  await page.getByText("语音消息下载失败").waitFor();
  await plays(gone, false);

  await bubble(first).click();
  await becomesHeard(first);
  await plays(first, true);
  await bubble(second).click();
  await becomesHeard(second);
  await plays(first, false);
  await plays(second, true);
  await bubble(second).click();
  await plays(second, false);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Tab");
  await eventually(async () => expect(await bubble(short).evaluate((button) => button.matches(":focus"))).toBe(true));
  await page.keyboard.press("Space");
  await becomesHeard(short);
  await plays(short, false); // it has been played to its end

  await app.quit();
  const again = (await startApp({ dataDir: app.dataDir })).mainPage();
  await conversationsShow(again);
  await openChat(again, TOGETHER);
  const later = ids.map((id) => again.locator(`[id="markId:${id}"]`));
  await later[3]!.waitFor();
  expect(await Promise.all(later.map(isUnheard))).toEqual([true, false, false, false]);
});

test("a voice message can be shown as text if its words are known", async () => {
  const { app, page, cards } = await read([said(`!voice ${LONG}`), unreadable]);
  const pick = async (card: Locator, label: string) => {
    await bubble(card).click({ button: "right" });
    await choose(app, label);
  };
  await pick(cards[0]!, "转文字");
  await page.getByText("此功能目前仅支持普通话").waitFor();
  await page.getByRole("button", { name: "我知道了" }).click();
  await cards[0]!.getByText(LONG).waitFor();
  await becomesHeard(cards[0]!);
  await pick(cards[1]!, "转文字");
  await cards[1]!.getByText("转语音失败").waitFor();
  await pick(cards[0]!, "收起文字");
  await cards[0]!.getByText(LONG).waitFor({ state: "detached" });
});

test("the preview of a video does not move the messages, and the video opens in the desktop's player", async () => {
  const opened = listeningBrowser();
  const withoutPictures = (page: Page) => ask(page, "debug/disturb", { command: "message/downloadFile", code: 4 });
  const lines = [said("!video sunrise|今早的日出|640x360|6"), said("好看")];
  const { page, cards } = await read(lines, { before: withoutPictures });
  const below = page.getByRole("log").getByText("好看");
  const before = await below.boundingBox();
  await cards[0]!.getByText("00:06").waitFor();
  expect(await cards[0]!.locator("img").count()).toBe(0);

  await ask(page, "debug/disturb", { command: "message/downloadFile", delayMs: 1000 });
  await openChat(page, "FILEASSIST");
  await cards[0]!.waitFor({ state: "detached" });
  await openChat(page, TOGETHER);
  await cards[0]!.locator("..").getByRole("button", { name: "取消" }).waitFor();
  await cards[0]!.dblclick(); // it is still being downloaded
  await eventually(() => expect(basename(opened())).toBe("今早的日出.webm"));
  await cards[0]!.locator("img").waitFor();
  expect(await below.boundingBox()).toEqual(before);

  await cards[0]!.focus();
  await page.keyboard.press("Enter");
  await eventually(() => expect(opened().split("\n")).toHaveLength(2));
});
