/** Forwarded records of messages in their own window. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import type { Change } from "../src/engine/data/organisation.ts";
import { addFile } from "../src/engine/message/files.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import type { App } from "./app.ts";
import { field, LIN, TOGETHER } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { draw, picture, read, record, said, shows, text } from "./written.ts";

const HOSTILE = `<img src=x onerror="document.title='run'"><b>`;

const words = (content: string) => text({ text: content });

async function viewerOf(app: App, title: string): Promise<Page> {
  await theWindow(title);
  return pageOf(app, title);
}

const widthOf = (image: Element) => (image as HTMLImageElement).naturalWidth;
const rows = (viewer: Page) => viewer.getByRole("log").getByRole("article");

test("a record shows its messages like the chat, and browsing its pictures stays within the record", async () => {
  const png = async (width: number) => draw(width, 50).png().toBuffer();
  const { app, page, cards } = await read([
    picture("outside.png", await png(99)),
    record("会议记录", [
      said(picture("two.png", await png(202)), { time: 1_790_000_200 }),
      said(picture("one.png", await png(201)), { time: 1_790_000_100 }),
      said(words("先说的"), { time: 1_789_900_000 }),
      said((change) => contentWritten(change, "!file 方案.docx 2048", []), { time: 1_790_000_300 }),
      said((change) => contentWritten(change, "!location 南门停车场|青禾路 18 号|31.2|121.4", []), {
        time: 1_790_000_400,
      }),
      said(record("里面的记录", [said(words("藏在里面")), said(words("第二句"))]), { time: 1_790_000_500 }),
    ]),
  ]);
  await cards[1]!.dblclick();
  const viewer = await viewerOf(app, "会议记录");
  await eventually(async () => expect(await rows(viewer).count()).toBe(6));
  await viewer.getByRole("log").and(viewer.locator(":focus")).waitFor();
  await viewer.keyboard.press("ArrowDown");
  await viewer.keyboard.press("ArrowDown");
  await rows(viewer).nth(1).locator(".picked").waitFor();
  expect(await viewer.getByText(/^2026-09-\d\d - 2026-09-\d\d/).count()).toBe(1);
  expect(await rows(viewer).first().textContent()).toMatch(/^陈志远.*\d\d-\d\d \d\d:\d\d\s*先说的$/);
  await shows(rows(viewer).nth(1), 201);
  await viewer.getByText("青禾路 18 号").waitFor();
  await viewer.getByText(/陈志远.*: 藏在里面/).waitFor();
  if (process.env.LOOK) await viewer.screenshot({ path: `${process.env.LOOK}/record.png` });
  await viewer.getByRole("button", { name: "展开" }).click();
  await eventually(async () => expect(await rows(viewer).count()).toBe(8));
  if (process.env.LOOK) await viewer.screenshot({ path: `${process.env.LOOK}/record-open.png` });
  await viewer.getByRole("button", { name: "收起" }).click();
  await eventually(async () => expect(await rows(viewer).count()).toBe(6));

  await viewer.getByText("先说的").click();
  await viewer.getByText("方案").click({ modifiers: ["Shift"] });
  await viewer.getByText("先说的").click({ button: "right" });
  await choose(app, "复制");
  await field(page).click();
  await page.keyboard.press("Control+v");
  const copied =
    /^陈志远 .+\s+先说的\s+陈志远 .+\s+\[图片\]\s+陈志远 .+\s+\[图片\]\s+陈志远 .+\s+\[文件\] 方案.docx\s*$/;
  await eventually(async () => expect(await field(page).innerText()).toMatch(copied));

  await rows(viewer).nth(1).locator("img").dblclick();
  const pictures = await viewerOf(app, "图片预览");
  await pictures.getByRole("img", { name: "one.png" }).waitFor();
  await pictures.locator('[aria-disabled="true"][title="上一张"]').waitFor();
  await pictures.keyboard.press("ArrowRight");
  await pictures.getByRole("img", { name: "two.png" }).waitFor();
  await pictures.locator('[aria-disabled="true"][title="下一张"]').waitFor();
});

test("a video in a record that the safety check warns of is downloaded after a question", async () => {
  const video = (change: Change) => {
    change.run`INSERT OR REPLACE INTO switches VALUES ('isOpenFileCheck', 'true')`;
    change.run`INSERT INTO file_rules VALUES ('word', '预算', 3, '')`;
    const size = 5 * 1024 * 1024; // too large to be downloaded automatically
    const videoId = addFile(change, "预算.mp4", Buffer.alloc(size));
    const [url, previewImgUrl, path] = ["", "", ""];
    const length = { videoDuration: 3, videoWidth: 200, videoHeight: 100, size };
    return { contentType: ContentType.VIDEO, name: "预算.mp4", videoId, url, previewImgUrl, path, ...length } as const;
  };
  const { app, cards } = await read([record("录像", [said(video)])]);
  await cards[0]!.dblclick();
  const viewer = await viewerOf(app, "录像");
  const download = rows(viewer).getByRole("button", { name: "下载" });
  await download.click();
  const question = viewer.getByRole("dialog").filter({ hasText: "文件可能包含敏感信息，是否继续下载？" });
  await question.getByRole("button", { name: "继续下载" }).click();
  await download.waitFor({ state: "detached" });
});

test("a second record replaces the first, also while that loads; a large one can be read to its end", async () => {
  const many = Array.from({ length: 3000 }, (_, at) => said(words(`旧的 ${at}`)));
  const { app, page, cards } = await read([record("第一份", many), record("第二份", [said(words("新的"))])]);
  await cards[0]!.dblclick();
  await cards[1]!.dblclick();
  const viewer = await viewerOf(app, "第二份");
  await eventually(async () => expect(await rows(viewer).allTextContents()).toEqual([expect.stringContaining("新的")]));
  await cards[0]!.dblclick();
  await viewer.getByText("旧的 0", { exact: true }).waitFor();
  expect(await theWindow("第一份")).toBeTruthy();

  // Text that is selected across several messages is copied with names and times.
  await viewer.getByText("旧的 0", { exact: true }).hover({ position: { x: 1, y: 5 } });
  await viewer.mouse.down();
  await viewer.getByText("旧的 2", { exact: true }).hover({ position: { x: 20, y: 10 } });
  await viewer.mouse.up();
  await viewer.keyboard.press("Control+c");
  await field(page).click();
  await page.keyboard.press("Control+v");
  const copied = /^陈志远 .+\s+旧的 0\s+陈志远 .+\s+旧的 1\s+陈志远 .+\s+旧的 2\s*$/;
  await eventually(async () => expect(await field(page).innerText()).toMatch(copied));
  await field(page).fill("");

  await eventually(async () => {
    await rows(viewer)
      .last()
      .evaluate((row) => row.scrollIntoView());
    await viewer.getByRole("log").evaluate((list) => list.scrollTo(0, list.scrollHeight));
    await viewer.getByText("旧的 2999", { exact: true }).waitFor({ timeout: 500 });
  });

  await cards[0]!.click();
  await page.keyboard.press("Control+c");
  await field(page).click();
  await page.keyboard.press("Control+v");
  await field(page).getByText("第一份").waitFor();
  await page.keyboard.press("Enter");
  await eventually(async () => {
    const asked = { conversationId: TOGETHER, count: 1, firstMessageId: "0", isNew: false } as const;
    const { messages } = (await ask(page, "message/getConversationMessages", asked)).data;
    expect(messages).toMatchObject([{ sender: LIN, forwardMessage: { count: 3000 } }]);
  });
});

test("places show maps of the organisation's service, or without one their title and address", async () => {
  const square = await draw(256, 256, "#cfe3d4").png().toBuffer();
  const service = createServer((_, answer) => answer.writeHead(200, { "Content-Type": "image/png" }).end(square));
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void service.close());
  const { port } = service.address() as AddressInfo;
  const place = (name: string) => (change: Change) =>
    contentWritten(change, `!location ${name}|青禾路 18 号|31.2|121.4`, []);
  const places = [place("南门停车场"), place("北门")];
  const { page, cards } = await read(places, {
    policies: { mapPictures: `http://127.0.0.1:${port}/{zoom}/{x}/{y}.png` },
  });
  for (const card of cards) {
    await card.getByText("青禾路 18 号").waitFor();
    await eventually(async () => expect(await card.locator("img").first().evaluate(widthOf)).toBe(256));
  }
  if (process.env.LOOK) await page.screenshot({ path: `${process.env.LOOK}/places.png` });
  const libraries = () =>
    performance.getEntriesByType("resource").filter(({ name }) => /PlaceMap.*js/.test(name)).length;
  expect(await page.evaluate(libraries)).toBe(1);
});

test("a manipulated record shows three levels, runs no script and opens no restricted content", async () => {
  let deep = said(words("最里面"));
  for (let level = 17; level > 0; level--) deep = said(record(`第 ${level} 层`, [deep]), { from: HOSTILE });
  const stranger = { sender: "" as UserId, uin: "", from: HOSTILE, name: HOSTILE, time: 0 };
  const png = await draw().png().toBuffer();
  const limited = { restrictedImage: true, restrictedFileType: [], clickTips: "请到外网查看" };
  const { app, cards } = await read(
    [
      record(
        HOSTILE,
        [
          deep,
          said(words("我说的"), { sender: LIN, uin: LIN }),
          said(words(HOSTILE), stranger),
          said(picture("secret.png", png), { netStatus: 1 }),
        ],
        {
          count: 1_000_000,
        },
      ),
    ],
    { policies: { netStatus: 2, restrictions: { in2out: limited, out2in: limited } } },
  );
  await cards[0]!.dblclick();
  await eventually(() => expect(app.pages().length).toBeGreaterThan(1));
  const viewer = await viewerOf(app, HOSTILE);
  await eventually(async () => expect(await rows(viewer).count()).toBe(4));
  expect(await rows(viewer).first().textContent()).toContain(`${HOSTILE}unknown`);
  for (const count of [5, 6]) {
    await viewer.getByRole("button", { name: "展开" }).click();
    await eventually(async () => expect(await rows(viewer).count()).toBe(count));
  }
  await viewer.getByText("[暂不支持的消息类型]").waitFor();
  expect(await viewer.getByRole("button", { name: "展开" }).count()).toBe(0);
  expect(await viewer.locator("img[src=x]").count()).toBe(0);
  await viewer.getByText("无法查看").dblclick();
  await viewer.getByText("请到外网查看").waitFor();
});
