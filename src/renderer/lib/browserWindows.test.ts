/*
 * Runs `openBrowser` against an in-memory page bridge and made-up engine answers, and checks where
 * each address ends up. Requests for windows, requests for the system's browser and messages to
 * the person are collected in arrays that are renewed before each test. The memory of recent
 * clicks and the own workbench live in the tested module and outlast a test, so the tests use
 * different addresses and undo the workbench they set.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import { engineAnswers } from "../../bridge/testing/engineAnswers.ts";
import type { BrowserWinData } from "../../bridge/windowParams.ts";
import type { WorkbenchTag } from "../../bridge/workbench.ts";
import { BrowserFromType, TOO_MANY_BROWSER_WINDOWS } from "../../common/browserWindows.ts";
import { type AppContext, appHelper } from "./appHelper.ts";
import { openBrowser, setOwnWorkbench } from "./browserWindows.ts";
import { Event } from "./event.ts";

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("./log.ts");

let windows: WorkbenchTag[];
/** Addresses opened in the system's browser. */
let outside: unknown[];
let told: unknown[];
/**
 * What the bridge answers to a request for a window. It is read at the time of the request, so a
 * test can change it after the setup.
 */
let id: number;

beforeEach(() => {
  [windows, outside, told, id] = [[], [], [], 7];
  const $dialog = { show: async ({ message }: { message: string }) => void told.push(message) };
  const $toast: AppContext["$toast"] = ({ tips }) => void told.push(tips);
  appHelper.init({ $toast, $dialog } as unknown as AppContext);
  engineAnswers({
    "workbench/checkOAuth": ({ url }) => ({ data: { needOAuth: url.includes("inner"), redirectUrl: `${url}#in` } }),
    "profile/replaceAdminIpOrDomain": ({ url }) => ({ data: { url } }),
  });
  installPageHelpers(
    openMemoryChannel({
      request(name, [asked]) {
        if (name === "open_external") return void outside.push(asked);
        const [{ params }] = (asked as { showBrowserWin: [{ params: { browserWinData: BrowserWinData } }] })
          .showBrowserWin;
        windows.push(params.browserWinData.tag!);
        return { showBrowserWin: id };
      },
    }),
  );
});

test("a link that is clicked twice quickly opens once, later again in its own tab", async () => {
  // Must come before the first call, because both the timer that forgets a click and the
  // `Date.now()` in the tab's id have to be faked.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const page = { url: "https://a.example/", title: "周报" };
  expect([await openBrowser(page), await openBrowser(page)]).toEqual([7, undefined]);
  // Exactly the limit: the timer fires and the key is forgotten. The clock moves too, so the
  // second id ends in a number 700 higher.
  vi.advanceTimersByTime(700);
  await openBrowser(page);
  expect(windows).toMatchObject([{ name: "周报", homeUrl: page.url }, { homeUrl: page.url }]);
  expect(new Set(windows.map(({ tagId }) => tagId)).size).toBe(2);
});

test("a page opened by another one gets a tab beside it, one from elsewhere a window", async () => {
  const tabs: unknown[] = [];
  const hear = ({ tag }: { tag: WorkbenchTag }) => tabs.push(tag.homeUrl);
  Event.$on("openTag", hear);
  // With `isShown` left out, the workbench also counts as shown, which the page with
  // `checkBrowserRoute` needs to become a tab.
  setOwnWorkbench("default");
  onTestFinished(() => {
    Event.$off("openTag", hear);
    setOwnWorkbench(undefined);
  });
  await openBrowser({ url: "https://b.example/1", from: BrowserFromType.webview });
  await openBrowser({ url: "https://b.example/2", checkBrowserRoute: true });
  await openBrowser({ url: "https://b.example/3" });
  expect(tabs).toEqual(["https://b.example/1", "https://b.example/2"]);
  expect(windows.map(({ homeUrl }) => homeUrl)).toEqual(["https://b.example/3"]);
});

test("some addresses open outside the client, unless they need its sign-in", async () => {
  await openBrowser({ url: "zipapp://c.example" });
  await openBrowser({ url: "https://c.example/?target=out&default=chrome" });
  // The made-up engine asks for a sign-in because the address contains "inner". The changed
  // address, ending in `#in`, therefore opens inside despite `target=out`.
  await openBrowser({ url: "https://inner.example/?target=out" });
  expect(told).toEqual(["请在移动端打开"]);
  expect(outside).toEqual([{ url: "https://c.example/?target=out&default=chrome", browser: "chrome" }]);
  expect(windows.map(({ homeUrl }) => homeUrl)).toEqual(["https://inner.example/?target=out#in"]);
});

test("opening too many windows shows a message", async () => {
  id = TOO_MANY_BROWSER_WINDOWS;
  await openBrowser({ url: "https://d.example/" });
  expect(told).toEqual(["最多只能打开3个独立窗口"]);
});
