/** Places, files and documents of the drive, as people pick them: for a chat's file, the text box and the settings. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openChat, TOGETHER } from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { startAs } from "./signIn.ts";
import { textIn } from "./writing.ts";

const FILE = "割接清单.txt";

async function look(page: Page, name: string): Promise<void> {
  if (!process.env.LOOK) return;
  await page.waitForTimeout(700);
  await page.screenshot({ path: `${process.env.LOOK}/${name}.png` });
}

test("a chat's file is saved into a new folder, and sent from there", async () => {
  const { app, page } = await startAs("linxiaoyu", { args: ["--drive"] });
  onTestFinished(async () => void (await app.quit()));
  await tab(page, "Cabora").waitFor();

  const folder = mkdtempSync(join(tmpdir(), "kelvo-drive-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, FILE);
  writeFileSync(path, "核对过");
  await openChat(page, TOGETHER);
  await ask(page, "message/sendMessage", { conversationId: TOGETHER, file: { name: FILE, path, size: 9 } });
  await page.getByRole("log").getByText(FILE).last().click({ button: "right" });
  await choose(app, "保存到Cabora");

  // By keys alone: into the first space, and into a folder that is made there.
  const saving = page.getByRole("dialog", { name: "选择存放位置" });
  const rows = saving.getByRole("option");
  await rows.first().waitFor();
  await look(page, "spaces");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await saving.getByRole("button", { name: "新建文件夹" }).press("Enter");
  await saving.getByRole("textbox", { name: "新建文件夹" }).fill("割接<img src=x>");
  await look(page, "naming");
  await page.keyboard.press("Enter");
  await rows.filter({ hasText: "割接<img src=x>" }).waitFor();
  await look(page, "made");
  await page.keyboard.press("Enter");
  await saving.getByText("没有更多的文件").waitFor();
  await saving.getByRole("button", { name: "保存" }).press("Enter");
  await page.getByText("保存成功").waitFor();
  await saving.waitFor({ state: "detached" });

  await page.getByRole("toolbar").getByRole("button", { name: "更多" }).first().click();
  await choose(app, "Cabora文件");
  const picking = page.getByRole("dialog", { name: "选择Cabora文件" });
  await picking.getByRole("option").first().dblclick();
  await picking.getByRole("option").filter({ hasText: "割接<img" }).dblclick();
  await picking.getByRole("option").filter({ hasText: FILE }).click();
  await look(page, "file");
  await picking.getByRole("button", { name: "确定" }).click();
  await eventually(async () => expect(await textIn(page)).toContain(FILE));

  await page.getByRole("toolbar").getByRole("button", { name: "Notaro" }).click();
  const documents = page.getByRole("dialog", { name: "Notaro" });
  await documents.getByRole("option").first().waitFor();
  await look(page, "documents");
  await page.keyboard.type("联系人");
  await eventually(async () => expect(await documents.getByRole("option").count()).toBe(1));
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await textIn(page)).toContain("割接当晚联系人"));
  await look(page, "box");
});

test("the settings say where new documents go", async () => {
  const { app, page } = await startAs("linxiaoyu", { args: ["--drive"] });
  onTestFinished(async () => void (await app.quit()));
  await tab(page, "Cabora").waitFor();
  await open(page, "showSettingWin");
  await theWindow("设置");
  const settings = await pageOf(app, "设置");
  await settings.getByRole("tab", { name: "文档/文件管理" }).click();
  const field = settings.getByRole("textbox", { name: "Notaro存储" });
  await eventually(async () => expect(await field.inputValue()).toBe("Cabora:我的空间"));
  await look(settings, "settings");
});
