import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ThirdParty } from "../src/bridge/signIn.ts";
import { startAgain } from "./app.ts";
import { listWindows, typedInto } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { click, hold, press } from "./input.ts";
import { listeningBrowser } from "./programs.ts";
import { button, chooseMethod, frameOf, PASSWORD } from "./signIn.ts";
import { atSignIn } from "./situations.ts";
import { traces } from "./traces.ts";
import { site } from "./webSite.ts";

const REFUSED = "登录授权已失效，请重新登录";
const linkWith = (code: string) => `dezaziduze://login?code=${code}&state=1`;
const signInWith = (code: string) => ({ loginType: "third_app_auth_code", code });

const atSignInWith = (provider: Partial<ThirdParty>) =>
  atSignIn({
    change: (organisation) =>
      organisation.commit((change) => {
        change.run`UPDATE policies SET value = json_patch(value, ${JSON.stringify(provider)}) WHERE key = 'thirdParty'`;
      }),
  });

/**
 * Clicks the link that fills the provider's page until it has been followed. The page takes no clicks before it has
 * been painted.
 */
async function followLink(page: Page): Promise<void> {
  const provider = page.locator("section[aria-busy=false]");
  await provider.waitFor();
  const [window] = await listWindows();
  const { x, y, width } = window!.bounds;
  await eventually(async () => {
    await click({ x: x + width / 2, y: y + 130 });
    expect(await provider.count()).toBe(0);
  });
}

test("an identity provider's page signs somebody in by keyboard, although there is also a program", async () => {
  const { app, page } = await atSignInWith({ thirdPartyLoginScheme: "authenticator://login" });
  await ask(page, "debug/OpenDebugMode", { open_debug: true });
  await button(page, "更多登录方式").click();
  await button(page, "统一认证登录").focus();
  await hold("Enter"); // this key must not have an effect on the next page
  expect(await button(page, "返回").count()).toBe(0);
  const ours = await typedInto();
  const pageHasKeys = () => eventually(async () => expect(await typedInto()).not.toBe(ours));
  await press("Enter");
  await pageHasKeys();
  await press("F6");
  await eventually(async () => expect(await typedInto()).toBe(ours));
  await press("Tab", "Enter");
  await page.locator("button:focus").getByText("统一认证登录").waitFor();
  await press("Enter");
  await pageHasKeys();
  await press(..."linxiaoyu", "Shift+2", "i", "d", "Tab", ...PASSWORD, "Enter");
  await frameOf(page, "林晓雨").waitFor();
  const [signIn] = await callsOf(page, "profile/login");
  await app.quit();
  expect(signIn).toHaveProperty("code");
  const { code } = signIn as { code: string };
  expect(traces(app).includes(code)).toBe(false);
});

test("a provider that offers only a program is refused with a message", async () => {
  const { page } = await atSignInWith({ thirdPartyLoginH5Url: "", thirdPartyLoginScheme: "authenticator://login" });
  await button(page, "更多登录方式").click();
  await button(page, "统一认证登录").click();
  await button(page, "统一认证登录").click();
  await page.getByText("暂不支持第三方应用登录，请切换登录方式").waitFor();
});

test("only the provider's top page can return to the client, once, and a refused sign-in is shown", async () => {
  const pages = {
    "/": `<iframe src="/advertisement" onload="setTimeout(lead, 100)"></iframe>
      <script>function lead() { document.cookie = "known=yes"; location.href = "${linkWith("script")}" }</script>`,
    "/advertisement": `<script>location.href = "${linkWith("stolen")}"</script>`,
  };
  const { origin } = await site(pages);
  const { page } = await atSignInWith({ thirdPartyLoginH5Url: `${origin}/` });
  await chooseMethod(page, "统一认证登录");
  await button(page, "统一认证登录").click();
  await page.getByText(REFUSED).waitFor();
  // Data that the page has stored was removed with it.
  pages["/"] = `<a style="position:fixed;inset:0"></a>
    <script>document.querySelector("a").href = "${linkWith("link")}".replace("link", "link" + document.cookie)</script>`;
  await button(page, "统一认证登录").click();
  await followLink(page);
  await page.getByText(REFUSED).waitFor();
  expect(await callsOf(page, "profile/login")).toEqual([signInWith("script"), signInWith("link")]);
  await button(page, "统一认证登录").click();
  await button(page, "返回").click();
  await button(page, "统一认证登录").waitFor();
  expect((await ask(page, "profile/IsCurrentUserLogin")).data.result).toBe(false);
});

test("a link from the system's browser signs in only somebody who waits for it, and only once", async () => {
  const opened = listeningBrowser();
  const address = "https://id.example/start";
  const { app, page } = await atSignInWith({ thirdPartyLoginH5Url: "", thirdPartyLoginScheme: `${address}?for=lin` });
  const follow = (code: string) => startAgain(app, linkWith(code));
  await follow("before");
  await chooseMethod(page, "统一认证登录");
  await follow("unasked");
  await button(page, "统一认证登录").click();
  await eventually(async () => expect(opened()).toBe(address));
  await follow("first");
  await page.getByText(REFUSED).waitFor();
  await follow("second");

  await button(page, "统一认证登录").click();
  await chooseMethod(page, "帐号登录");
  await chooseMethod(page, "统一认证登录");
  await follow("left");
  await button(page, "统一认证登录").click();
  const isLoaded = page.waitForEvent("load");
  await page.evaluate(() => void ipcInvoke("invoke_current_window", "reload"));
  await isLoaded;
  // The way that was tried last is offered again.
  await button(page, "统一认证登录").waitFor();
  await follow("reloaded");
  await button(page, "统一认证登录").click();
  await follow("last");
  await page.getByText(REFUSED).waitFor();
  expect(await callsOf(page, "profile/login")).toEqual([signInWith("first"), signInWith("last")]);
});
