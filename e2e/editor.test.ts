import { copyFileSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { LIN, TOGETHER, tell, ZHOU } from "./chatting.ts";
import { hasKeys } from "./childWindows.ts";
import { listWindows } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { press } from "./input.ts";
import { program } from "./programs.ts";
import { signedIn } from "./situations.ts";
import {
  boxOf,
  bubbles,
  compose,
  handToBox,
  lastTexts,
  open,
  paste,
  peopleList,
  pickFace,
  rowOf,
  SCREENSHOT,
  textIn,
} from "./writing.ts";

test("copied content is pasted whole in other chats and as text in other programs", async () => {
  const { page } = await signedIn();
  const box = await open(page, "陈志远");
  await page.keyboard.type("字");
  await pickFace(page);
  await paste(page, SCREENSHOT);
  await eventually(async () => expect(await box.locator("img").count()).toBe(2));
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+x");
  await rowOf(page, "周若彤").click();
  // the browser has forgotten the steps of the other chat
  await page.waitForFunction(() => !document.queryCommandEnabled("undo"));
  await box.click();
  await page.keyboard.press("Control+v");
  await eventually(async () => expect(await box.locator("img").count()).toBe(2));
  expect((await box.innerText()).trim()).toContain("字");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await bubbles(page).nth(-2).locator("img").count()).toBe(1));
  await eventually(async () => expect(await bubbles(page).nth(-1).locator("img").count()).toBe(1));

  // Copied faces stay faces. The message's picture may still be loading.
  const said = bubbles(page)
    .filter({ has: page.getByAltText("[微笑]") })
    .last();
  await said.evaluate((bubble) => getSelection()!.selectAllChildren(bubble));
  await page.keyboard.press("Control+c");
  await box.click();
  await page.keyboard.press("Control+v");
  await box.getByAltText("[微笑]").waitFor();
  await page.keyboard.press("Control+z");

  // In between, something is copied outside of the text box.
  await page.evaluate(() => ipcInvoke("write_clipboard", "别处的 [微笑]"));
  await boxOf(page).click();
  await page.keyboard.press("Control+v");
  await eventually(async () => expect(await textIn(page)).toBe("别处的 [微笑]"));
  await paste(page, { text: "A\u00a0B\r\nC", html: "<table><td><b>A&nbsp;B</b><td>C</table>", ...SCREENSHOT });
  await eventually(async () => expect(await box.innerText()).toContain("A B"));
  expect(await box.locator("img, b, table").count()).toBe(0);
});

test("an attachment in the text box can be cut and pasted by its menu", async () => {
  const { app, page } = await signedIn();
  const box = await open(page, "陈志远");
  await page.keyboard.type("字");
  await pickFace(page);
  const face = box.getByAltText("[微笑]");
  await face.click({ button: "right" });
  await choose(app, "剪切");
  await face.waitFor({ state: "detached" });
  expect(await textIn(page)).toBe("字");
  await box.click({ button: "right" });
  await choose(app, "粘贴");
  await face.waitFor();
});

test("pasted lines that begin with a slash become files only if all of them exist", async () => {
  const { app, page } = await signedIn();
  const box = await open(page, "陈志远");
  const folder = join(app.dataDir, "资料");
  mkdirSync(folder);
  writeFileSync(join(folder, "说明.txt"), "a".repeat(2048));
  await paste(page, { text: `${folder}\n/没有` });
  await eventually(async () => expect(await textIn(page)).toContain("/没有"));
  await page.keyboard.press("Control+z");
  await paste(page, { text: folder });
  await eventually(async () => expect(await textIn(page)).toMatch(/^\s*资料\s*2\.0 K$/));

  await box.getByText("资料").click();
  await page.keyboard.press("Control+c");
  await page.keyboard.press("End");
  // A hidden text box accepts nothing.
  await tab(page, "通讯录").click();
  await box.waitFor({ state: "hidden" });
  await tell(page, "pasteMsg");
  await tab(page, "消息").click();
  await tell(page, "pasteMsg");
  await eventually(async () => expect(await box.getByText("资料").count()).toBe(2));
  await page.keyboard.press("Enter");
  await eventually(async () => expect((await lastTexts(page, 2)).join()).toMatch(/资料.*,.*资料/s));
});

test("files copied in a file manager are pasted as files, pictures as pictures", async () => {
  const { app, page } = await signedIn();
  const box = await open(page, "陈志远");
  const files = [join(app.dataDir, "方案.docx"), join(app.dataDir, "图.png")];
  writeFileSync(files[0]!, "方案");
  copyFileSync("static/image/contact/icon_default.png", files[1]!);
  const { x, y } = (await box.boundingBox())!;
  const devtools = await page.context().newCDPSession(page);
  // The browser gives the page the same data for pasted and for dropped files: names without paths.
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await devtools.send("Input.dispatchDragEvent", { type, x: x + 40, y: y + 10, data });
  }
  await box.getByText("方案.docx").waitFor();
  expect(await box.locator("img").count()).toBe(1);
  // Drops onto an element of the text that the pointer has only just reached.
  const card = (await box.getByText("方案.docx").boundingBox())!;
  const note = join(app.dataDir, "notes of today.txt");
  writeFileSync(note, "1");
  for (const type of ["dragEnter", "drop"] as const) {
    const one = { items: [], files: [note], dragOperationsMask: 1 };
    await devtools.send("Input.dispatchDragEvent", { type, x: card.x + 4, y: card.y + 4, data: one });
  }
  // A long name is divided into two parts before its ending, so line breaks are ignored.
  await eventually(async () => expect((await textIn(page)).replaceAll("\n", "")).toContain("notes of today.txt"));
  await page.keyboard.press("Enter");
  await eventually(async () =>
    expect(await callsOf(page, "message/sendMessage")).toMatchObject([
      { file: { path: note } },
      { file: { path: files[0], size: 6 } },
      { image: {} },
    ]),
  );
});

test("a small picture keeps its proportions, and an unreadable one is refused with the reason", async () => {
  const { app, page } = await signedIn();
  const box = await open(page, "陈志远");
  const [drawn, broken] = [join(app.dataDir, "线.png"), join(app.dataDir, "坏.png")];
  await sharp({ create: { width: 80, height: 40, channels: 3, background: "white" } }).toFile(drawn);
  writeFileSync(broken, "no picture");
  program("zenity", `echo "${drawn}//${broken}"`);
  await page.getByRole("button", { name: "图片", exact: true }).click();
  const picture = box.getByRole("img");
  await eventually(async () => expect(await picture.boundingBox()).toMatchObject({ width: 80, height: 40 }));
  await page.keyboard.press("Enter");
  await page.getByText("图片无法读取，请重新选择，或作为文件发送").waitFor();
  await bubbles(page).last().locator("img").waitFor();
  await eventually(async () => expect(await textIn(page)).toBe("[图片]"));
});

test("quoting a message mentions its sender, and a recalled message can be edited with its faces and mentions", async () => {
  const { page } = await signedIn();
  const box = await open(page, "平台迁移专项组");
  const conversationId = (await rowOf(page, "平台迁移专项组").getAttribute("id")) as ConversationId;
  const { data } = await ask(page, "message/getConversationMessages", {
    conversationId,
    firstMessageId: "0",
    isNew: false,
  });
  const said = data.messages.find((message) => "richMessage" in message && message.sender !== "20000001")!;
  await handToBox(page, said.messageId, "quotation");
  await eventually(async () =>
    expect(await textIn(page)).toMatch(new RegExp(`^“.+”\\n+------\\n+@${said.senderName}`, "s")),
  );
  await page.keyboard.press("Control+z");
  expect(await textIn(page)).toBe("");

  const texts = [
    { type: "text", content: "<b>改" },
    { type: "emotion", content: "[微笑]" },
    { type: "atUser", content: "0" },
    { type: "atUser", content: said.sender },
  ] as const;
  const own = await ask(page, "message/sendMessage", { conversationId, texts: [...texts] });
  await ask(page, "message/revokeMessage", own.data);
  await handToBox(page, own.data.messageId, "draft");
  await box.getByAltText("[微笑]").waitFor();
  expect(await textIn(page)).toContain(`<b>改@所有人 @${said.senderName}`);
});

test("@ and the sound of a name find people; Enter inserts the highlighted one and does not send", async () => {
  const { page } = await signedIn();
  await open(page, "平台迁移专项组");
  const people = peopleList(page);
  await page.keyboard.type("@", { delay: 20 });
  await people.getByText(/^所有人\(\d+\)$/).waitFor();
  await page.keyboard.type("xwb", { delay: 20 });
  await eventually(async () =>
    expect(await people.getByRole("option").allInnerTexts()).toEqual([expect.stringContaining("许文博")]),
  );
  await page.keyboard.press("Enter");
  expect(await people.count()).toBe(0);
  await page.keyboard.type("请看");
  expect(await textIn(page)).toMatch(/^@许文博.*请看$/);
  await page.keyboard.press("Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toMatch(/^@许文博.*请看$/));
  await page.keyboard.type("a@ ", { delay: 20 });
  expect(await people.count()).toBe(0);
});

test("names can be typed before the list of people has loaded, and Escape closes only the list", async () => {
  const { page } = await signedIn();
  const box = await open(page, "平台迁移专项组");
  const conversationId = (await rowOf(page, "平台迁移专项组").getAttribute("id")) as ConversationId;
  await ask(page, "debug/disturb", { command: "profile/getGroupMembersDisplayInfo", delayMs: 500 });
  await page.keyboard.type("@xwb\n请看");
  await box.getByText("@许文博").waitFor();
  expect(await textIn(page)).toMatch(/^@许文博.*请看$/);
  await page.keyboard.press("Enter");

  // An address names nobody. What was ended with Enter does not run into what comes next.
  await open(page, "陈志远");
  await open(page, "平台迁移专项组");
  await page.keyboard.type("mail a@b.com\nthanks");
  await eventually(async () => expect(await textIn(page)).toMatch(/^mail a@b.com\n+thanks$/));
  await page.keyboard.press("Enter");

  await page.keyboard.type("@");
  await peopleList(page).waitFor();
  await page.keyboard.press("ArrowDown");
  const chosen = () => peopleList(page).getByRole("option", { selected: true }).innerText();
  const second = await chosen();
  await ask(page, "message/sendMessage", { conversationId, texts: [{ type: "text", content: "新消息" }] });
  await rowOf(page, "平台迁移专项组").getByText("新消息").waitFor();
  expect(await chosen()).toBe(second);
  const everybody = peopleList(page).getByText(/^所有人/);
  const count = (await everybody.innerText()).replace(/\D/g, "");
  await ask(page, "conversation/removeConversationMembers", { conversationId, userIds: [ZHOU] });
  await everybody.getByText(`(${Number(count) - 1})`).waitFor();
  expect(await chosen()).toBe(second);

  // Enter does not call everybody in the place of somebody who has just left, also when others go after that.
  const { users } = (await ask(page, "profile/getGroupMembersDisplayInfo", { conversationId })).data;
  const left = users.find(({ name }) => second.startsWith(name))!;
  const next = users.find(({ userId }) => ![LIN, ZHOU, left.userId].includes(userId))!;
  for (const [at, { userId }] of [left, next].entries()) {
    await ask(page, "conversation/removeConversationMembers", { conversationId, userIds: [userId] });
    await everybody.getByText(`(${Number(count) - 2 - at})`).waitFor();
  }
  const before = await textIn(page);
  await page.keyboard.press("Enter");
  expect(await textIn(page)).toBe(before);

  await page.keyboard.press("Escape");
  await peopleList(page).waitFor({ state: "detached" });
  await page.getByRole("button", { name: "表情", exact: true }).click();
  const faces = page.getByRole("listbox", { name: "表情" });
  await faces.waitFor();
  await page.keyboard.press("Escape");
  await faces.waitFor({ state: "hidden" });
  await ask(page, "debug/listCalls");
  expect(await page.evaluate(() => document.hasFocus() && document.visibilityState)).toBe("visible");
});

test("in groups with other companies, only administrators can mention everybody", async () => {
  const { page } = await signedIn();
  await rowOf(page, "外部聊天").click();
  await open(page, "年报视觉设计");
  await page.keyboard.type("@");
  await peopleList(page)
    .getByText(/^所有人/)
    .waitFor();
  const conversationId = (await rowOf(page, "年报视觉设计").getAttribute("id")) as ConversationId;
  const newAdminId = (await ask(page, "profile/getGroupMembersDisplayInfo", { conversationId })).data.users[1]!.userId;
  expect((await ask(page, "conversation/changeConversationMaster", { conversationId, newAdminId })).code).toBe(0);
  await eventually(async () => {
    await page.keyboard.press("Backspace");
    await page.keyboard.type("@");
    await peopleList(page).getByRole("option").first().waitFor();
    expect(
      await peopleList(page)
        .getByText(/^所有人/)
        .count(),
    ).toBe(0);
  });
});

test("during the composition of Chinese, Enter does not send and the draft is not changed", async () => {
  const { page } = await signedIn();
  const box = await open(page, "陈志远");
  const stored = () => page.evaluate((id) => localStorage.getItem(`20000001:${id}`), TOGETHER);
  await page.keyboard.type("好");
  const kept = await stored();
  const word = await compose(page, "ni hao");
  await word.press("Enter");
  await word.press("Escape");
  expect(await box.innerText()).toContain("好ni hao");
  expect(await stored()).toBe(kept);
  await word.finish("你好");
  await eventually(async () => expect(await stored()).toContain("好你好"));
  expect(await callsOf(page, "message/sendMessage")).toEqual([]);
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["好你好"]));

  await open(page, "平台迁移专项组");
  await page.keyboard.type("@");
  const everybody = peopleList(page).getByText(/^所有人/);
  await everybody.waitFor();
  const name = await compose(page, "xu");
  await name.press("Enter");
  expect(await everybody.count()).toBe(1);
  await name.finish("许");
  await everybody.waitFor({ state: "detached" });
  await page.keyboard.press("Enter");
  // The input method is used directly behind and directly before an embedded element.
  await (await compose(page, "qing")).finish("请");
  await page.keyboard.press("Home");
  await (await compose(page, "wei")).finish("喂");
  await page.keyboard.type("，");
  await page.keyboard.press("Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toMatch(/^喂，@许文博.*请$/));
  expect(await listWindows()).toHaveLength(1);
});

test("the text box never loses its cursor while messages are sent: an input method would drop the next letter", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  // The browser tells of no cursor that is back within the same event.
  await page.evaluate(() => {
    const remove = Selection.prototype.removeAllRanges;
    Selection.prototype.removeAllRanges = function () {
      document.documentElement.dataset.lost = "cursor";
      remove.call(this);
    };
  });
  for (const word of ["会议", "几点"]) {
    await (await compose(page, "pinyin")).finish(word);
    await page.keyboard.press("Enter");
    await eventually(async () => expect(await lastTexts(page, 1)).toEqual([word]));
  }
  await page.keyboard.type("b");
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.type("a");
  expect(await textIn(page)).toBe("ab");
  expect(await page.locator("html").getAttribute("data-lost")).toBeNull();
});

test("composed words keep their order beside mentions, faces and files", async () => {
  const { page } = await signedIn();
  const box = await open(page, "平台迁移专项组");
  const say = async (...words: string[]) => {
    for (const word of words) await (await compose(page, "pinyin")).finish(word);
  };
  const sent = async (text: RegExp) => {
    await page.keyboard.press("Enter");
    await eventually(async () => expect((await lastTexts(page, 1))[0]?.replaceAll("\ufeff", "")).toMatch(text));
  };
  const mention = async () => {
    await page.keyboard.type("@xu");
    await peopleList(page).waitFor();
    await page.keyboard.press("Enter");
  };

  await mention();
  await say("今天", "大家", "一起");
  await sent(/^@许文博\s*今天大家一起$/);

  const conversationId = TOGETHER;
  const answered = await ask(page, "message/sendMessage", {
    conversationId,
    texts: [{ type: "text", content: "原话" }],
  });
  await handToBox(page, answered.data.messageId, "quotation");
  await box.getByText("------").waitFor();
  await mention();
  await say("好的", "马上", "修改");
  await sent(/------\s*@许文博\s*好的马上修改$/);

  // between two of them, and with text behind
  await pickFace(page);
  await pickFace(page);
  await page.keyboard.press("ArrowLeft");
  await say("一", "二", "三");
  expect(await textAndFaces(box)).toBe("*一二三*");
  await page.keyboard.press("Home");
  await say("四", "五");
  await page.keyboard.press("ArrowRight");
  await say("六", "七");
  expect(await textAndFaces(box)).toBe("四五*六七一二三*");
  await page.keyboard.press("End");
  await paste(page, SCREENSHOT);
  await eventually(async () => expect(await textAndFaces(box)).toBe("四五*六七一二三**"));
  await say("八", "九");
  expect(await textAndFaces(box)).toBe("四五*六七一二三**八九");
});

test("keys for bold text change nothing", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await hasKeys(page);
  await press(..."one", "Control+b", ..."two", "Control+i", ..."three", "Control+a", "Control+b");
  await eventually(async () => expect(await textIn(page)).toBe("onetwothree"));
  await press("Control+z", "Control+y", "Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toBe("onetwothree"));
});

test("after a click on the messages, typed text goes to the text box and scrolling keys to the messages", async () => {
  const { page } = await signedIn();
  const box = await open(page, "陈志远");
  await hasKeys(page);
  const hasBoxKeys = () =>
    eventually(async () => expect(await box.evaluate((box) => box.matches(":focus"))).toBe(true));
  // Other messages may be added above the text box, so only the distance to the end shows whether the view has moved.
  const toEnd = () =>
    page
      .getByRole("log")
      .evaluate(({ scrollHeight, clientHeight, scrollTop }) => scrollHeight - clientHeight - scrollTop);
  await press("a");
  const said = bubbles(page).filter({ hasText: "Great, see you there." }).last();
  await said.click();
  await hasBoxKeys();
  // An input method starts only in a field that already has the focus.
  await (await compose(page, "ni hao")).finish("你好");
  expect(await textIn(page)).toBe("a你好");

  await said.click();
  await hasBoxKeys();
  await eventually(async () => expect(await toEnd()).toBeLessThan(2));
  await press("PageUp");
  await eventually(async () => expect(await toEnd()).toBeGreaterThan(100));
  await press("Control+c");
  await hasBoxKeys();
  await press("b", "Control+v");
  await eventually(async () => expect(await textIn(page)).toBe("a你好bGreat, see you there."));
  await said.click();
  await hasBoxKeys();
  await press("Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toBe("a你好bGreat, see you there."));
});

test("arrow and delete keys treat characters and attachments as a whole, and the chosen key sends", async () => {
  const { page } = await signedIn();
  const box = await open(page, "陈志远");
  const text = () => textIn(page);
  await page.keyboard.insertText("家👨‍👩‍👧‍👦🤔");
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Backspace");
  expect(await text()).toBe("家");
  await page.keyboard.press("Control+z");
  expect(await text()).not.toBe("家");
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Delete");

  await pickFace(page);
  await page.keyboard.type("后");
  for (const key of ["ArrowLeft", "ArrowLeft"]) await page.keyboard.press(key);
  await page.keyboard.type("前");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.type("中");
  expect(await text()).toBe("前中后");
  expect(await box.evaluate((element) => element.querySelector("p")!.childNodes.length)).toBe(3);

  // Deleting a word removes whole elements, and undo restores them.
  const count = () => box.locator("img").count();
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("Control+Backspace");
  expect([await text(), await count()]).toEqual(["前中后", 0]);
  await page.keyboard.press("Control+z");
  expect([await text(), await count()]).toEqual(["前中后", 1]);
  await page.keyboard.press("ArrowRight");

  await page.keyboard.press("Shift+Enter");
  await page.keyboard.press("Tab");
  await page.keyboard.type("二");
  expect(await text()).toMatch(/^前中\n+ {2}二后$/);
  await box.click({ clickCount: 3 });
  await page.keyboard.press("Backspace");
  expect([await text(), await box.locator("img").count()]).toEqual(["", 0]);

  // In an empty text box the arrow keys change the conversation.
  const openId = () => page.getByRole("option", { selected: true }).getAttribute("id");
  await page.keyboard.press("ArrowDown");
  await eventually(async () => expect(await openId()).not.toBe(TOGETHER));
  await page.keyboard.press("ArrowUp");
  await eventually(async () => expect(await openId()).toBe(TOGETHER));

  await tell(page, "changedSendMsgKey", "2");
  await page.keyboard.press("Control+a");
  await page.keyboard.type("一");
  await page.keyboard.press("Enter");
  expect(await text()).toBe("一");
  await page.keyboard.type("二");
  await page.keyboard.press("Control+Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toMatch(/^一\n+二$/));
});

/** Each picture stands as "*". */
const textAndFaces = (box: Locator) =>
  box.evaluate((box) => {
    const copy = box.cloneNode(true) as HTMLElement;
    for (const picture of copy.querySelectorAll("img")) picture.replaceWith("*");
    return copy.textContent?.replaceAll("\ufeff", "");
  });
