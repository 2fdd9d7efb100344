import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { messages, openChat, TOGETHER } from "./chatting.ts";
import { ask, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { program } from "./programs.ts";
import { signedIn, signedInBeside } from "./situations.ts";
import { boxOf } from "./writing.ts";

const PICTURE = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg==";

const folder = mkdtempSync(join(tmpdir(), "kelvo-stickers-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("faces and emoji in a message are pictures with a description", async () => {
  const { page } = await signedIn();
  const { data } = await ask(page, "conversation/getConversations", { filterType: "allActive" });
  const conversation = data.conversations.find(({ name }) => name === "平台迁移专项组");
  await page.getByRole("option", { name: conversation!.name }).first().click();
  await ask(page, "message/sendMessage", {
    conversationId: conversation!.conversationId,
    texts: [
      { type: "text", content: "好" },
      { type: "emotion", emotionType: "pindo_emotion", content: "[微笑]" },
      { type: "emotion", emotionType: "pindo_emotion", content: "[呲牙]" },
      { type: "emotion", emotionType: "emoji", content: "😀" },
    ],
  });
  const bubble = page.locator(".bubble", { hasText: /^好$/ });
  for (const name of ["[微笑]", "[呲牙]", "😀"]) {
    const picture = bubble.getByRole("img", { name });
    await eventually(async () =>
      expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0),
    );
  }
});

test("a window offers faces, emoji and own stickers to the text box that has opened it", async () => {
  writeFileSync(join(folder, "own.png"), Buffer.from(PICTURE, "base64"));
  // The person chooses this picture in the desktop's file dialog.
  program("zenity", `echo ${folder}/own.png`);
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  await boxOf(page).waitFor();
  await listen(page, "emojiSelect");
  const chosen = async () => (await heard(page, "emojiSelect")).map(([choice]) => choice);

  await page.evaluate(() => ipcInvoke("invoke_window_manager", { showEmotionPicker: [{ x: 300, y: 200 }] }));
  const picker = await eventually(async () => {
    for (const page of app.pages()) if (await page.getByRole("tab", { name: "我的表情" }).count()) return page;
    throw new Error("No picker yet");
  });

  const faces = picker.getByRole("listbox", { name: "表情" });
  // At a point between two rows, a click has to send the face that the tooltip names.
  await faces.hover({ position: { x: 10, y: 32 } });
  expect(await faces.getAttribute("title")).toBe("微笑");
  await faces.click({ position: { x: 10, y: 32 } });
  await faces.click({ position: { x: 33, y: 10 } });
  await picker.getByRole("tab", { name: "表情", exact: true }).hover();
  for (const key of ["ArrowDown", "Enter"]) await faces.press(key);
  await picker.getByRole("tab", { name: "Emoji" }).click();
  await picker.getByRole("listbox", { name: "Emoji" }).click({ position: { x: 460, y: 40 } });
  await picker.getByRole("tab", { name: "我的表情" }).click();
  for (const notice of ["添加成功", "此表情已存在"]) {
    await picker.getByRole("button", { name: "添加表情" }).click();
    await picker.getByText(notice).waitFor();
  }
  await picker.getByRole("button", { name: "个性表情" }).click();
  await eventually(async () =>
    expect(await chosen()).toMatchObject([
      { value: "微笑", type: "pindo_emotion" },
      { value: "撇嘴", type: "pindo_emotion" },
      { value: "难过", type: "pindo_emotion" },
      { value: "😡", type: "emoji" },
      { type: "collection", srcDyna: expect.stringMatching(/^file:\/\//) },
    ]),
  );

  await eventually(async () => expect(await boxOf(page).locator("img").count()).toBe(5));

  await page.bringToFront();
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await eventually(async () => expect(app.pages()).not.toContain(picker));
});

test("a sticker of a package is animated under the pointer, and can be sent, received and collected", async () => {
  const { app, page } = await signedIn();
  const chen = await signedInBeside(app, "chenzhiyuan");
  for (const one of [page, chen.page]) await openChat(one, TOGETHER);
  const openPicker = (by: Page) => by.getByRole("button", { name: "表情", exact: true }).click();
  await openPicker(page);
  await page.getByRole("tab", { name: "表情包" }).click();
  const offered = page.getByRole("button", { name: "收到", exact: true });
  const source = () => offered.locator("img").getAttribute("src");
  await eventually(async () => expect(await source()).toMatch(/png$/));
  if (process.env.LOOK) await page.screenshot({ path: `${process.env.LOOK}/package.png` });
  await offered.hover();
  await eventually(async () => expect(await source()).toMatch(/gif$/));
  await offered.click();
  await page.keyboard.press("Enter");

  const received = messages(chen.page).last().getByRole("img", { name: "收到" });
  await eventually(async () =>
    expect(await received.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(240),
  );
  if (process.env.LOOK) await chen.page.screenshot({ path: `${process.env.LOOK}/sticker.png` });
  await received.click({ button: "right" });
  await choose(chen.app, "添加到表情");
  await chen.page.getByRole("status").getByText("已添加").waitFor();
  await openPicker(chen.page);
  await chen.page.getByRole("tab", { name: "我的表情" }).click();
  await chen.page.getByRole("button", { name: "个性表情" }).waitFor();
});
