import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { writeUnchecked } from "../src/engine/testing/malformed.ts";
import { organisationIn } from "./app.ts";
import { CHEN } from "./chatting.ts";
import { webPages } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { listeningBrowser } from "./programs.ts";
import { signedIn, withoutServer } from "./situations.ts";

const conversationId = "S:20000001_20000002" as ConversationId;
const DOCUMENT = "https://im.qinghe.example/cgi-bin/doc/1";
const LONGER_THAN_A_DOUBLE_CLICK_MS = 600;

test("each link of a message opens once, outside or inside the client, or the reason is shown", async () => {
  const openedText = listeningBrowser('case "$1" in cabora:*) exit 1;; esac');
  const opened = () => openedText().split("\n");
  const { app, page } = await signedIn();
  await page.locator(`[role=option][id="${conversationId}"]`).click();

  const links = {
    "www.a.com/?x=$(id)&y": "http://www.a.com/?x=$(id)&y",
    "me@a.com": "mailto:me@a.com",
    "https://other.example/cgi-bin/doc/1": "https://other.example/cgi-bin/doc/1",
  };
  const content = [...Object.keys(links), DOCUMENT, "cabora://doc/1"].join("\n");
  await ask(page, "message/sendMessage", { conversationId, texts: [{ type: "text", content }] });
  const link = (text: string) => page.getByRole("log").locator(".span_link_msg").getByText(text, { exact: true });
  for (const [text, address] of Object.entries(links)) {
    await link(text).evaluate((link: HTMLElement) => {
      link.click();
      link.click();
    });
    await eventually(() => expect(opened()).toContain(address));
    await sleep(LONGER_THAN_A_DOUBLE_CLICK_MS);
  }
  await link(DOCUMENT).click();
  await eventually(async () => expect(await webPages(app)).toEqual([`${DOCUMENT}?fromCabora=true`]));
  await sleep(LONGER_THAN_A_DOUBLE_CLICK_MS);
  await link("cabora://doc/1").click();
  await page.getByText("无法打开此链接").waitFor();

  // The line of an event leads to a page of the organisation, which needs its sign-in.
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const event = {
    contentType: 1011,
    controlType: 1,
    controlContent: "已开启水印。",
    linkText: "https://help.example/",
  };
  writeUnchecked(organisation, { conversationId, sender: CHEN, stored: JSON.stringify(event) });
  organisation.close();
  await page.getByRole("log").getByRole("button", { name: "了解更多" }).click();
  await eventually(async () => expect(await webPages(app)).toContain("https://help.example/"));
  expect(opened()).toEqual(Object.values(links));
});

test("even unfiltered markup would run no script and load nothing", async () => {
  const { page } = await withoutServer();
  await page.evaluate(() => {
    const refused: string[] = [];
    Reflect.set(globalThis, "refused", refused);
    addEventListener("securitypolicyviolation", ({ effectiveDirective }) => refused.push(effectiveDirective));
    const markup = `<img src="https://evil.example/x.png" onerror="document.title = 'run'">
      <script>document.title = "run"</script><script src="https://evil.example/x.js"></script>
      <iframe src="https://evil.example/"></iframe>`;
    document.body.append(document.createRange().createContextualFragment(markup));
  });
  const refused = () => page.evaluate(() => (Reflect.get(globalThis, "refused") as string[]).toSorted());
  await eventually(async () =>
    expect(await refused()).toEqual(["frame-src", "img-src", "script-src-attr", "script-src-elem", "script-src-elem"]),
  );
  expect(await page.title()).toBe("Kelvo");
});
