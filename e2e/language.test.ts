import { expect, test } from "vitest";
import en_US from "../i18n/files/lang/en_US.json" with { type: "json" };
import zh_CN from "../i18n/files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "../i18n/files/lang/zh_HK.json" with { type: "json" };
import { startApp } from "./app.ts";
import { eventually } from "./eventually.ts";

const VERSION = /^[\d.]*$/;

test("the start page speaks one language", async () => {
  const page = (await startApp()).mainPage();
  for (const [language, table] of Object.entries({ en_US, zh_HK, zh_CN })) {
    const url = `/index.html?lang=${language}&system=zh_CN`;
    await page.evaluate((url) => void ipcInvoke("invoke_current_window", { loadURL: url }), url);
    await eventually(async () => expect(await page.getByRole("status").allInnerTexts()).toContain(table.服务已就绪));
    const titles = await page
      .locator("[title]")
      .evaluateAll((all) => all.map((element) => element.getAttribute("title")));
    const texts = [...(await page.locator("body").innerText()).split("\n"), ...titles];
    const others = texts.filter((text) => !Object.values<unknown>(table).includes(text) && !VERSION.test(text ?? ""));
    expect(others).toEqual([]);
    expect(texts).toContain(table.关闭);
  }
});
