import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { type App, clickLast } from "./app.ts";
import { hasKeys } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { withoutServer } from "./situations.ts";

/** Opens the network settings and waits for their window. */
async function openSettings(app: App): Promise<Page> {
  await app.mainPage().evaluate(() => ipcInvoke("invoke_window_manager", { showNetworkSettingWin: [{}] }));
  const page = await eventually(async () => {
    for (const page of app.pages()) if (await page.getByRole("heading", { name: "网络设置" }).isVisible()) return page;
    throw new Error("No network settings are open");
  });
  await hasKeys(page);
  return page;
}

const ok = (page: Page) => page.getByRole("button", { name: "确定" });
const field = (page: Page, row: string, name: string) => page.getByRole("group", { name: row }).getByLabel(name);
const isClosed = (page: Page) => eventually(() => expect(page.isClosed()).toBe(true));

test("a server entered by hand is used once it answers and the person has confirmed it", async () => {
  const { app, page: main } = await withoutServer();
  await main.getByRole("button", { name: "网络设置" }).click();
  const page = await openSettings(app);
  const server = async () => {
    const { code, data } = await ask(main, "profile/getAdminServerConfig");
    return code === 0 ? [data.selectedSetting, data.externalAdminAddress, data.externalAdminPort] : undefined;
  };

  await field(page, "外网服务器", "地址").fill("im.elsewhere.example");
  await ok(page).click();
  await page.getByText("请输入正确的服务器地址或端口").waitFor();
  await field(page, "外网服务器", "端口").fill("443");
  await ok(page).click();
  await page.getByText("服务器连接失败，请重试").waitFor();
  const { data } = await ask(main, "debug/listCalls", { command: "profile/setLoginServerSelectedSetting" });
  expect(data.calls).toEqual([]);

  await field(page, "外网服务器", "地址").fill("im.qinghe.example");
  await press("Enter");
  const question = page.getByRole("dialog", { name: "确认登录此组织" });
  await question.getByText("青禾研究院").waitFor();
  await question.getByRole("button", { name: "取消" }).click();
  expect(await server()).toBeUndefined();

  await ok(page).click();
  await clickLast(question.getByRole("button", { name: "确定" }));
  await isClosed(page);
  expect(await server()).toEqual([1, "im.qinghe.example", 443]);
  await main.getByPlaceholder("密码").waitFor();
});

test("whoever has only looked at them writes on in the field below", async () => {
  const { app, page: main } = await withoutServer();
  await main.getByRole("button", { name: "网络设置" }).click();
  const page = await openSettings(app);
  await press("Escape");
  await isClosed(page);
  await hasKeys(main);
  await press("a", "b");
  await eventually(async () => expect(await main.getByPlaceholder("请输入组织机构域").inputValue()).toBe("ab"));
});

test("a server chosen from a menu leads on to the sign-in", async () => {
  const { app } = await withoutServer();
  const page = await openSettings(app);
  await field(page, "组织机构域", "组织机构域").fill("qinghe");
  await clickLast(ok(page));
  await isClosed(page);
  await app.mainPage().getByPlaceholder("密码").waitFor();
});

test("a proxy needs an address and a port, and typed values survive other choices and a restart", async () => {
  const { app } = await withoutServer();
  let page = await openSettings(app);
  const type = () => page.getByRole("combobox", { name: "代理类型" });
  const values = () =>
    Promise.all(
      [
        field(page, "IP地址", "地址"),
        field(page, "IP地址", "端口"),
        field(page, "用户名", "非必填"),
        field(page, "密码", "非必填"),
      ].map((input) => input.inputValue()),
    );
  await page.getByRole("tab", { name: "代理设置" }).click();
  await type().selectOption("HTTP代理");
  for (const [address, port] of [
    ["", ""],
    ["10.1.2.3", "99999"],
  ] as const) {
    await field(page, "IP地址", "地址").fill(address);
    await field(page, "IP地址", "端口").fill(port);
    await ok(page).click();
    await page.getByText("请输入正确的服务器地址或端口").waitFor();
  }
  await field(page, "IP地址", "地址").focus();
  await page.getByText("请输入正确的服务器地址或端口").waitFor({ state: "detached" });
  await field(page, "IP地址", "端口").fill("");
  await field(page, "IP地址", "端口").focus();
  await press("a", "3", "1", "b", "2", "8", ".");
  await field(page, "用户名", "非必填").fill("lin");
  await field(page, "密码", "非必填").fill("s3cret");
  const typed = ["10.1.2.3", "3128", "lin", "s3cret"];
  expect(await values()).toEqual(typed);

  await type().click();
  await press("Escape"); // closes only the list
  await type().selectOption("不使用代理");
  expect(await values()).toEqual(["", "", "", ""]);
  await type().selectOption("SOCKS 5代理");
  expect(await values()).toEqual(typed);

  await clickLast(ok(page));
  await isClosed(page);
  page = await openSettings(app);
  await page.getByRole("tab", { name: "代理设置" }).click();
  await eventually(async () => expect(await values()).toEqual(typed));
  expect(await type().inputValue()).toBe("sock5s");
});
