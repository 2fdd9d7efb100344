/** Documents in a person's own browser, also in several tabs at once. */
import { expect, onTestFinished, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { addDocument, versionOf } from "../src/engine/drive/documents.ts";
import { grant, LEVEL, ownSpaceOf } from "../src/engine/drive/rights.ts";
import { createOrganisation, PASSWORD } from "../src/engine/testing/client.ts";
import { saveDocument } from "../src/engine/testing/documents.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { heading, openBrowser } from "./outsideBrowser.ts";

const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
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

  async function newTab(address = url) {
    const page = await browser.newTab(address);
    // Its script is there.
    const hasLooked = `performance.getEntriesByType("resource").some(({ name }) => name.includes("/disk/state"))`;
    await eventually(() => page.shows(hasLooked));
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
        // A new tab has the keys in its bar for addresses.
        await eventually(async () => {
          const [x, y] = JSON.parse(
            await page.run(`(({ x, y }) => JSON.stringify([screenX + x + 9, screenY + outerHeight - innerHeight + y + 9]))(
              document.querySelector("form textarea, form input").getBoundingClientRect())`),
          );
          await click({ x, y });
          await page.shows(`document.hasFocus() && document.activeElement.matches("form textarea, form input")`);
        });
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
  return { organisation, lin, stored, id, url, newTab, tabs: await Promise.all([newTab(), newTab(), newTab()]) };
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
    window.ask = fetch;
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
  // What was saved stays in sight of whoever comes back to it.
  await first.run("window.fetch = ask");
  for (const tab of [second, first, second, first]) await tab.goTo();
  expect(await first.text()).toMatch(/^one /);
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

test("a page says what a colleague has replaced until the next saving, and a failure until something succeeds", async () => {
  const { organisation, lin, stored, id, url, newTab, tabs } = await openTabs("迁移计划");
  const [page] = tabs;
  await page.shows("textarea", "一、目标");
  await page.goTo();
  await press("a", "Control+s");
  await page.shows("#notice", "已保存");
  saveDocument(stored, CHEN, id, { text: "甲", readAs: 1 });
  const replaced = "陈志远保存时没有看到这里原来的内容";
  await page.shows("#notice", replaced);
  await press("b");
  await page.hasKept();
  await page.shows("#notice", replaced);
  await press("Control+s");
  await page.shows("#notice", "已保存");

  // Readers have no button for saving, but the same place for what the page says.
  const place = { space: ownSpaceOf(CHEN), folder: ownSpaceOf(CHEN) };
  const read = stored.commit((change) => {
    const id = addDocument(change, CHEN, place, { type: 0, title: "只读", text: "乙" }, 1);
    grant(change, id, LIN, LEVEL.look);
    return id;
  });
  await organisation.signedIn("zhouruotong");
  await lin.ask("application/terminate");
  await lin.stop();
  const reading = await newTab(new URL(`/cgi-bin/doc/word?docid=${read}`, url).href);
  await reading.shows("pre", "乙");
  const send = `document.querySelector("[data-do=send]").click()`;
  await reading.run(send);
  await reading.shows("#notice:not(details *)", "请先在客户端登录");
  await organisation.signedIn("linxiaoyu");
  await reading.run(send);
  await eventually(async () => expect(await reading.run(`document.querySelector("#notice").textContent`)).toBe(""));
});

test("what somebody writes to ask for rights, or chooses for others, stays when the page loads itself anew", async () => {
  const { stored, url, newTab } = await openTabs("迁移计划");
  const add = (owner: UserId, title: string) =>
    stored.commit((change) => {
      const place = { space: ownSpaceOf(owner), folder: ownSpaceOf(owner) };
      return addDocument(change, owner, place, { type: 0, title, text: "乙" }, 1);
    });
  const id = add(CHEN, "只读");
  stored.commit((change) => grant(change, id, LIN, LEVEL.look));
  const { code } = stored.row<{ code: string }>`SELECT share_code AS code FROM documents WHERE id = ${id}`!;
  const reading = await newTab(new URL(`/cgi-bin/doc/word?docid=${id}&scode=${code}`, url).href);
  await reading.shows("pre", "乙");
  await reading.run(`document.querySelector("summary").click()`);
  await reading.goTo();
  await press("Control+a", ..."because");
  await reading.shows("#asking textarea", "because");
  stored.commit((change) => change.run`DELETE FROM drive_rights WHERE place = ${id}`);
  await reading.shows("textarea:focus:not(details *)", "because"); // without the document the form stands by itself
  await press(..." of");
  await reading.shows("#asking textarea", "because of");

  add(LIN, "多余");
  const list = await newTab(new URL(`/cgi-bin/disk/index?place=${ownSpaceOf(LIN)}`, url).href);
  await list.shows("ul", "多余");
  await list.run(`{
    document.querySelector("#level").value = "${LEVEL.edit}";
    window.confirm = () => true;
    document.querySelector("[data-do=remove][data-name=多余]").click();
  }`);
  await eventually(async () => expect(await list.run("document.body.textContent")).not.toContain("多余"));
  await list.shows("#level", String(LEVEL.edit));
  // Whoever chooses something there keeps the keys when a colleague adds something above.
  await list.run(`document.querySelector("[data-do=copied]").focus()`);
  add(LIN, "阿");
  await list.shows("li:first-child strong", "阿");
  expect(await list.run(`document.activeElement.matches("li:nth-child(2) [data-do=copied]")`)).toBe(true);
});

test("a table grows in both directions, and Enter leads to the cell below without saving", async () => {
  const { stored, id, tabs } = await openTabs("割接当晚联系人");
  const [page] = tabs;
  await page.shows("table input", "姓名");
  await page.goTo();
  await page.run(`document.querySelector("tr:first-child td:last-child input").focus()`);
  const { versions } = stored.row<{ versions: number }>`
    SELECT count(*) AS versions FROM document_versions WHERE document = ${id}`!;
  const columns = Number(await page.run(`document.querySelector("tr").cells.length`));
  await press("x", "Enter", "y");
  await page.shows(`tr:nth-child(2) td:nth-child(${columns}) input`, "y");
  expect(await page.run(`document.querySelector("tr").cells.length`)).toBe(columns + 1);
  // Whoever corrects a column writes over what stands there.
  await page.run(`document.querySelector("tr:nth-child(2) input").select()`);
  await press("a", "Enter", "b", "Enter", "c");
  const firstCells = `[...document.querySelectorAll("tr td:first-child input")].slice(1, 4).map(({ value }) => value).join()`;
  await eventually(async () => expect(await page.run(firstCells)).toBe("a,b,c"));
  await page.run(`document.querySelector("form#document button").click()`);
  await page.shows("#notice", "已保存");
  expect(stored.row`SELECT count(*) AS versions FROM document_versions WHERE document = ${id}`).toEqual({
    versions: versions + 1,
  });
});

test("the latest documents are up to date, and only those are ticked that somebody has ticked", async () => {
  const { lin, url, newTab } = await openTabs("迁移计划");
  const list = await newTab(new URL("/cgi-bin/doc/index", url).href);
  await list.shows("h1", "最近打开的文档");
  await list.run(`document.querySelectorAll("input[name=document]")[1].click()`);
  await list.run(`document.querySelectorAll(".list a")[2].click()`);
  await list.shows("#saved", "最后保存");
  await list.run("history.back()");
  await list.shows("h1", "最近打开的文档");
  expect(await list.run(`document.querySelectorAll("input:checked").length`)).toBe(0);

  // The page's script comes after its content.
  await eventually(async () => {
    await list.run(`document.querySelector("[data-do=send]").click()`);
    await expect
      .poll(() => list.run(`document.querySelector("#notice").textContent`), { timeout: 1000 })
      .toBe("请先选择文档");
  });
  await list.run(`document.querySelector("input[name=document]").click()`);
  const chosen = await list.run(`document.querySelector("input:checked").value`);
  await lin.ask("cabora/createNotaro");
  await list.shows(".list a", "未命名文档");
  expect(await list.run(`[...document.querySelectorAll("input:checked")].map(({ value }) => value).join()`)).toBe(
    chosen,
  );
});
