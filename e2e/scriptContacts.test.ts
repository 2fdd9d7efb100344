/** What pages have the client do with chats and people, as those see it who sit before it. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { messages } from "./chatting.ts";
import { open, pageOf } from "./childWindows.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";
import { site } from "./webSite.ts";

/** Its script calls by `call`, and what it tells the test comes back as `told`. */
async function openPage(script: string) {
  const bridge = `
    const call = (name, params) => new Promise((done) => MivoraJSBridge.invoke(name, params, done));
    const tell = (answer) => fetch("/told", { method: "POST", body: JSON.stringify(answer) });`;
  const shop = await site({
    "/": `<title>Shop</title><script>(async () => { ${bridge} ${script} })()</script>`,
    "/told": "",
  });
  const situation = await signedIn();
  const tag = { tagId: shop.origin, homeUrl: `${shop.origin}/`, name: "Shop" };
  await open(situation.page, "showBrowserWin", { params: { browserWinData: { tag } } });
  const window = await eventually(() => pageOf(situation.app, "Shop"));
  const told = () =>
    shop.asked.flatMap((asked) => (asked.startsWith("POST /told ") ? JSON.parse(asked.slice(11)) : []));
  return { ...situation, window, told, origin: shop.origin };
}

const answer = (window: Page, name: string) =>
  window.getByRole("dialog").getByRole("button", { name, exact: true }).click();

test("a page has a group made and sends a link there, once the person agrees", async () => {
  const { page, window, told, origin } = await openPage(`
    await tell(await call("openEnterpriseChat", { userIds: "nobody" }));
    const { errMsg, chatId } = await call("openEnterpriseChat", { userIds: "chenzhiyuan;shenjiashu", groupName: "采购" });
    await tell({ errMsg });
    call("openChatWithMsg", { chatId, msg: { desc: "三台" } });`);
  await expect.poll(told).toEqual([{ errMsg: "openEnterpriseChat:fail", error: 3 }]);
  const dialog = window.getByRole("dialog", { name: "创建群聊" });
  expect(await dialog.innerText()).toContain("3");
  await answer(window, "确定");
  await page.getByRole("heading", { name: "采购" }).waitFor();
  await expect.poll(told).toContainEqual({ errMsg: "openEnterpriseChat:ok" });

  await window.getByRole("dialog", { name: "发送给" }).getByText("[链接]Shop").waitFor();
  await answer(window, "确定");
  await messages(page).filter({ hasText: "三台" }).waitFor();
  expect(origin).toBeTruthy();
});
