/** One document that is open in several tabs of a person's own browser. */
import { expect, onTestFinished, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { saveDocument, versionOf } from "../src/engine/drive/documents.ts";
import { createOrganisation, PASSWORD } from "../src/engine/testing/client.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { heading, openBrowser } from "./outsideBrowser.ts";

const CHEN = "20000002" as UserId;
const RESTORED = "已恢复上次没有保存的内容";

async function openTabs(key: string) {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const lin = await organisation.signedIn("linxiaoyu");
  const [item] = (await lin.ask("cabora/searchNotaro", { category: 0, key })).docItems!;
  const { docId: id, url: address } = item!;
  const { url } = (await lin.ask("profile/replaceAdminIpOrDomain", { url: address, isForOutside: true })).data;
  const browser = await openBrowser(url);
  await eventually(() => browser.shows(heading("登录")));
  await browser.run(`{
    const form = document.forms[0];
    Object.assign(form.account, { value: "linxiaoyu" });
    Object.assign(form.password, { value: "${PASSWORD}" });
    form.submit();
  }`);
  await eventually(() => browser.shows(`Boolean(document.querySelector("#title"))`));
  const stored = openOrganisation(organisation.file);
  onTestFinished(() => stored.close());

  async function newTab() {
    const page = await browser.newTab(url);
    const shows = (selector: string, text: string) =>
      eventually(() =>
        page.shows(`((part) => (part.value ?? part.textContent).includes(${JSON.stringify(text)}))(
          document.querySelector(${JSON.stringify(selector)}))`),
      );
    return {
      ...page,
      shows,
      /** Goes there and puts the cursor to the beginning. */
      async goTo() {
        await page.comeToFront();
        await eventually(() => page.shows("document.hasFocus()"));
        await page.run(`document.querySelector("form textarea, form input").focus()`);
        await page.run(`document.activeElement.setSelectionRange(0, 0)`);
      },
      text: () => page.run(`document.querySelector("textarea").value`),
      hasKept: () =>
        eventually(async () => {
          const kept = stored.rows<{ text: string }>`SELECT text FROM unsaved_texts`;
          expect(kept).toContainEqual({ text: await page.run(`document.querySelector("textarea").value`) });
        }),
    };
  }
  return { stored, id, newTab, tabs: await Promise.all([newTab(), newTab(), newTab()]) };
}

test("unsaved text follows its writer from tab to tab, and none is lost of who writes at once in an older one", async () => {
  const { stored, id, newTab, tabs } = await openTabs("迁移计划");
  const [first, second, third] = tabs;
  for (const tab of tabs) await tab.shows("textarea", "一、目标");
  await second.goTo();
  await press(..."two");
  await second.hasKept();
  await third.goTo();
  await third.shows("#notice", RESTORED);
  await third.shows("textarea", "two");
  await third.run("document.activeElement.setSelectionRange(0, 0)");
  await press(..."three ");
  await third.hasKept();
  // A colleague saves. The text is still there, also in the tab where it was begun.
  const { version } = stored.row<{ version: number }>`SELECT version FROM documents WHERE id = ${id}`!;
  saveDocument(stored, CHEN, id, { text: "新的计划", readAs: version });
  await second.goTo();
  await second.shows("textarea", "three two");
  await second.shows("#notice", "此后保存的版本可在历史版本中查看");

  // Here the answer comes too late: the person writes already.
  await first.run(`{
    const ask = fetch;
    window.fetch = (address, options) => (String(address).includes("/state") ? new Promise(() => {}) : ask(address, options));
  }`);
  await first.goTo();
  await press(..."one ");
  await first.hasKept();
  expect(await first.text()).toMatch(/^one (?!three)/);
  await press("Control+s");
  await first.shows("#notice", "已保存");
  const saved = stored.row<{ version: number }>`SELECT version FROM documents WHERE id = ${id}`!;
  expect(versionOf(stored, id, saved.version)?.text).toMatch(/^one /);
  for (const tab of tabs) await tab.close();
  const last = await newTab();
  await last.shows("textarea", "three two");
  await last.shows("#notice", RESTORED);
});

test("nothing changes the text under somebody who is in the middle of a word, or selects", async () => {
  const { stored, id, tabs } = await openTabs("迁移计划");
  const [first, second] = tabs;
  const save = (text: string) => saveDocument(stored, CHEN, id, { text, readAs: 1 });
  await first.shows("textarea", "一、目标");
  await second.shows("textarea", "一、目标");
  await first.goTo();
  await eventually(async () => {
    await first.compose("ni");
    expect(await first.text()).toMatch(/^ni/);
  });
  save("甲");
  const looksAgain = async (name: string) => {
    stored.commit((change) => change.run`UPDATE documents SET title = ${name} WHERE id = ${id}`);
    await first.shows("#title", name);
  };
  await looksAgain("第一次");
  expect(await first.text()).toMatch(/^ni/);
  await first.compose("");
  await first.shows("textarea", "甲");

  await press("Control+a");
  save("乙");
  await looksAgain("第二次");
  expect(await first.text()).toBe("甲");
  await press("ArrowLeft");
  await first.shows("textarea", "乙");
  expect(await first.run(`document.activeElement === document.querySelector("textarea")`)).toBe(true);
});
