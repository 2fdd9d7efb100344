import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ThirdParty } from "../src/bridge/signIn.ts";
import { listWindows } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { click, press } from "./input.ts";
import { button, chooseMethod, frameOf, PASSWORD } from "./signIn.ts";
import { atSignIn } from "./situations.ts";
import { site } from "./webSite.ts";

/** Into the provider's page, once it has come. */
async function clickPage(page: Page): Promise<void> {
  await page.locator("section[aria-busy=false]").waitFor();
  const [window] = await listWindows();
  const { x, y, width } = window!.bounds;
  await click({ x: x + width / 2, y: y + 130 });
}

test("an identity provider's page signs somebody in", async () => {
  const { page } = await atSignIn();
  await chooseMethod(page, "统一认证登录");
  await button(page, "统一认证登录").click();
  await clickPage(page);
  await press("Control+a", ..."linxiaoyu", "Shift+2", "i", "d", "Tab", ...PASSWORD, "Enter");
  await frameOf(page, "林晓雨").waitFor();
});

test("only the page itself leads back, once, and its person is told when that was not enough", async () => {
  const { origin } = await site({
    "/": `<iframe src="/advertisement"></iframe><a style="position:fixed;inset:0" href="dezaziduze://login?code=abc&state=1">`,
    "/advertisement": `<script>location.href = "dezaziduze://login?code=stolen"</script>`,
  });
  const provider: Partial<ThirdParty> = { thirdPartyLoginH5Url: `${origin}/` };
  const { page } = await atSignIn({
    change: (organisation) =>
      organisation.commit((change) => {
        change.run`UPDATE policies SET value = json_patch(value, ${JSON.stringify(provider)}) WHERE key = 'thirdParty'`;
      }),
  });
  await chooseMethod(page, "统一认证登录");
  await button(page, "统一认证登录").click();
  await clickPage(page);
  await page.getByText("登录授权已失效，请重新登录").waitFor();
  expect(await callsOf(page, "profile/login")).toEqual([{ loginType: "third_app_auth_code", code: "abc" }]);
  await button(page, "统一认证登录").click();
  await button(page, "返回").click();
  await button(page, "统一认证登录").waitFor();
  expect((await ask(page, "profile/IsCurrentUserLogin")).data.result).toBe(false);
});
