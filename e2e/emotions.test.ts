import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { ask, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { program } from "./programs.ts";
import { signedIn } from "./situations.ts";

const PICTURE = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg==";

const folder = mkdtempSync(join(tmpdir(), "kelvo-stickers-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("faces and emoji in a message are pictures that say what they are", async () => {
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
  // The desktop's file dialog: the person chooses that picture.
  program("zenity", `echo ${folder}/own.png`);
  const { app, page } = await signedIn();
  await listen(page, "emojiSelect");
  const chosen = async () => (await heard(page, "emojiSelect")).map(([choice]) => choice);

  await page.evaluate(() => ipcInvoke("invoke_window_manager", { showEmotionPicker: [{ x: 300, y: 200 }] }));
  const picker = await eventually(async () => {
    for (const page of app.pages()) if (await page.getByRole("tab", { name: "我的表情" }).count()) return page;
    throw new Error("No picker yet");
  });

  const faces = picker.getByRole("listbox", { name: "表情" });
  // Between two rows: what the tooltip says is what a click sends.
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

  await page.bringToFront();
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await eventually(async () => expect(app.pages()).not.toContain(picker));
});
