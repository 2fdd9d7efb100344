import { expect, test } from "vitest";
import en_US from "../i18n/files/lang/en_US.json" with { type: "json" };
import zh_CN from "../i18n/files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "../i18n/files/lang/zh_HK.json" with { type: "json" };
import { customizationConfig } from "../src/common/customizationConfig.ts";
import { startApp } from "./app.ts";
import { eventually } from "./eventually.ts";

test("the start page speaks one language", async () => {
  const page = (await startApp()).mainPage();
  const tables = { en_US, zh_HK, zh_CN };
  for (const language of ["en_US", "zh_HK", "zh_CN"] as const) {
    const table = tables[language];
    const known = Object.values(table).map((text) =>
      text.replace("{a}", customizationConfig[language].appTypeWithCorp),
    );
    const url = `/index.html?lang=${language}&system=zh_CN`;
    await page.evaluate((url) => void ipcInvoke("invoke_current_window", { loadURL: url }), url);
    await eventually(async () => expect(await page.locator("h1").allInnerTexts()).toContain(table.设置服务器));
    const titles = await page
      .locator("[title]")
      .evaluateAll((all) => all.map((element) => element.getAttribute("title")));
    const texts = [...(await page.locator("body").innerText()).split("\n"), ...titles];
    const others = texts.filter((text) => text && !known.includes(text));
    expect(others).toEqual([]);
    expect(texts).toContain(table.关闭);
  }
});
