import { expect, test } from "vitest";
import { organisationIn } from "./app.ts";
import { field, messages } from "./chatting.ts";
import { ask } from "./engine.ts";
import { button, signIn, startAtLogin } from "./signIn.ts";
import { signedIn } from "./situations.ts";

test("whoever wants to be asked is asked, and both can write after the yes", async () => {
  const { app, page } = await signedIn();
  const { app: other, page: his } = await startAtLogin({ organisation: organisationIn(app.dataDir) });
  await signIn(his, "yuqinghe");
  await page.getByRole("combobox", { name: "搜索" }).fill("俞清和");
  await page.getByRole("option", { name: "俞清和" }).first().click();
  const prompt = page.getByRole("dialog", { name: "提示" });
  await prompt.getByText("对方通过你的申请后，才可以开始聊天").waitFor();
  await button(page, "申请聊天").click();

  const text = page.getByLabel("申请内容");
  expect(await text.inputValue()).toMatch(/^你好，我是青禾研究院的林晓雨/);
  await text.fill("想请您看一下迁移方案。");
  await ask(page, "debug/disturb", { command: "message/sendChatPermissionsApply", code: 1, times: 1 });
  await button(page, "确定").click();
  await page.getByText("申请失败").waitFor();
  expect(await text.inputValue()).toBe("想请您看一下迁移方案。");
  await button(page, "确定").click();
  await page.getByText("申请已发送").waitFor();
  await text.waitFor({ state: "detached" });

  await his.getByRole("option", { name: "聊天申请" }).click();
  const card = messages(his).filter({ hasText: "想请您看一下迁移方案。" });
  await card.waitFor();
  await card.getByRole("button", { name: "通过" }).click();
  await card.getByRole("button", { name: "进入会话" }).click();
  await his.getByRole("heading", { name: "林晓雨" }).waitFor();
  await field(his).fill("发过来吧");
  await his.keyboard.press("Enter");

  await page.keyboard.press("Escape");
  await page.getByRole("option", { name: "俞清和" }).click();
  await messages(page).filter({ hasText: "发过来吧" }).waitFor();
  await other.quit();
});
