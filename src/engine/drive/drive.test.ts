import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { NotaroDocItem } from "../../bridge/drive.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageRecord, TaskCardContent } from "../../bridge/message.ts";
import type { ArgsOf, Command } from "../../bridge/native.ts";
import { ContentType } from "../../common/codes/message.ts";
import { driveCardText } from "../../common/driveCard.ts";
import { inLanguage, type Locale } from "../../common/translator.ts";
import type { Writer } from "../data/database.ts";
import { type Organisation, openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { saveDocument } from "../testing/documents.ts";
import { newBrowser } from "../testing/webBrowser.ts";
import { askForDocument } from "./applications.ts";
import { addDocument, nameDocument, openDocument, overtakerOf, versionOf, versionsOf } from "./documents.ts";
import { addItem } from "./items.ts";
import { askPerson, hiddenDiscussions } from "./questions.ts";
import { documentsOf, itemsIn } from "./records.ts";
import { grant, LEVEL } from "./rights.ts";
import { remove, share } from "./sharing.ts";

const organisation = createOrganisation();
const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
/** 林晓雨 manages this space. 周若彤 has no access to it. */
const PROJECT = "s.sample1";
const OWN = `own.${LIN}`;
const TEXT = "只给看得到的人";
let lin: Client;
let chen: Client;
let zhou: Client;
let stored: Organisation;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
  chen = await organisation.signedIn("chenzhiyuan");
  zhou = await organisation.signedIn("zhouruotong");
  await chen.ask("conversation/createConversation", { userIds: [CHEN, ZHOU], conversationName: "" });
  stored = openOrganisation(organisation.file);
});
afterAll(async () => {
  stored.close();
  await organisation.close();
});

const chatOf = (...people: UserId[]) => `S:${people.sort().join("_")}` as ConversationId;

const received = (client: Client) => client.heard("message/receiveEnd").flatMap(({ messages }) => messages);

async function messageFor<Kind extends string>(client: Client, field: Kind, count = 1) {
  const found = () =>
    received(client).filter((message): message is MessageRecord & Record<Kind, never> => field in message);
  await vi.waitFor(() => expect(found()).toHaveLength(count));
  return found().at(-1)!;
}

/** A file that was sent to 陈志远 and then saved by its sender. */
async function savedFile(
  name: string,
  fatherId: string,
): Promise<{ messageId: MessageId; fileId: string; id: string }> {
  const path = join(organisation.folder, name);
  writeFileSync(path, TEXT);
  const file = { name, path, size: Buffer.byteLength(TEXT) };
  const { data } = await lin.ask("message/sendMessage", { conversationId: chatOf(LIN, CHEN), file });
  const { messageId } = data;
  const message = await vi.waitFor(() => {
    const arrived = received(chen).find((one) => one.messageId === messageId);
    expect(arrived).toMatchObject({ fileId: expect.stringMatching(/./) });
    return arrived as MessageRecord & { fileId: string };
  });
  const saved = await lin.ask("cabora/saveFileToCabora", { spaceId: "", fatherId, messageId, fileId: message.fileId });
  expect(saved).toMatchObject({ code: 0, message: "" });
  const { items = [] } = await lin.ask("cabora/fetchDirectory", { spaceId: "", directoryId: fatherId });
  return { messageId, fileId: message.fileId, id: items.find((item) => item.name === name)!.fileId };
}

/** Sends the card of 林晓雨's file. Others can know what stands on it too. */
async function sendFromDrive(by: Client, conversationId: ConversationId, id: string): Promise<MessageId> {
  const { data } = await lin.ask("cabora/fetchForwardInfo", { fileId: id });
  const { dfsStoreId, ...rest } = data;
  const sent = await by.ask("message/sendMessage", { conversationId, cabora: { ...rest, fileId: dfsStoreId } });
  expect(sent.code).toBe(0);
  return sent.data.messageId;
}

const fetchBytes = (client: Client, fileId: string, name: string) =>
  client.ask("message/downloadFile", {
    fileId,
    saveFilePath: join(client.dataDir, name),
  } as ArgsOf<"message/downloadFile">);

test("folders, documents and their versions name people in letters that their readers know", () => {
  const namesIn = (locale: Locale) =>
    inLanguage(locale, () => {
      const sheet = documentsOf(stored, LIN).find(({ docTitle }) => docTitle === "割接当晚联系人")!;
      const item = itemsIn(stored, PROJECT).find(({ docId }) => docId === sheet.docId);
      return [sheet.creatorName, item?.updateUserName, versionsOf(stored, sheet.docId)[0]?.authorName];
    });
  expect(namesIn("zh_CN")).toEqual(["陈志远", "陈志远", "陈志远"]);
  expect(namesIn("en_US")).toEqual(["Zhiyuan Chen", "Zhiyuan Chen", "Zhiyuan Chen"]);
});

test("people see the spaces that they may open, with their level of access", async () => {
  const { items } = await lin.ask("cabora/fetchSpaces");
  expect(items?.map(({ name, auth }) => [name, auth])).toEqual([
    ["我的空间", 3],
    ["平台迁移专项", 3],
    ["信息化部", 2],
    ["院办公室发文", 1],
    ["人力资源制度", 4],
  ]);
});

test.each([
  ["where one manages", PROJECT, 0, 0],
  ["where one edits", "s.sample2", 0, 0],
  ["where one downloads", "s.sample3", 0, 1],
  ["where one looks", "s.sample4", 0, 1],
  ["in a space of others", "s.sample5", 1, 1],
  ["in somebody's own space", `own.${CHEN}`, 1, 1],
  ["in a folder that is not there", "x_d", 1, 1],
])("%s: the level of access decides who may read and create folders", async (_, place, listed, made) => {
  const read = await lin.ask("cabora/fetchDirectory", { spaceId: place, directoryId: place });
  const { code, item } = await lin.ask("cabora/createDir", { spaceId: place, fatherId: place, name: "新的" });
  expect([read.code, code, item?.name]).toEqual([listed, made, made === 0 ? "新的" : undefined]);
});

test("saving a chat's file needs no second copy of its data, and it stays when the message is deleted", async () => {
  const { item } = await lin.ask("cabora/createDir", { spaceId: OWN, fatherId: OWN, name: "资料" });
  const { messageId, fileId, id } = await savedFile("合同.txt", item!.fileId);
  expect(BigInt(messageId)).toBeGreaterThan(BigInt(Number.MAX_SAFE_INTEGER));
  expect(stored.rows`SELECT 1 FROM files WHERE name = '合同.txt'`).toHaveLength(1);

  // Saving the same file again works. A deleted message and another person's file are refused with a reason.
  const again = { spaceId: "", fatherId: item!.fileId, messageId, fileId };
  expect((await lin.ask("cabora/saveFileToCabora", again)).code).toBe(0);
  expect((await zhou.ask("cabora/saveFileToCabora", { ...again, fatherId: `own.${ZHOU}` })).message).toBe("消息不存在");
  expect((await lin.ask("cabora/saveFileToCabora", { ...again, fileId: "other" })).message).toBe("文件不存在");
  await lin.ask("message/revokeMessage", { messageId: messageId as MessageId });
  const { items } = await lin.ask("cabora/fetchDirectory", { spaceId: OWN, directoryId: item!.fileId });
  expect(items?.map(({ name }) => name)).toEqual(["合同.txt", "合同(1).txt"]);
  const { code, data } = await fetchBytes(lin, id, "own.txt");
  expect([code, readFileSync(data.fileLocalPath, "utf8")]).toEqual([0, TEXT]);
});

test("a file can be opened by all who got its message, until that is recalled; a copied card gives no access", async () => {
  const { id } = await savedFile("薪酬.txt", OWN);
  const [document] = (await lin.ask("cabora/searchNotaro", { category: 0, key: "述职" })).docItems!;
  const { title, url, shareCode, docId } = { ...document!, title: document!.docTitle };
  const notaro = { documentType: 0, documentId: docId, shareCode, mainid: "", mainidDesc: "" };
  const send = async (by: Client, conversationId: ConversationId) => {
    const card = { title, url, description: "", imageUrl: "", notaro: JSON.stringify(notaro) };
    const { data } = await by.ask("message/sendMessage", { conversationId, notaro: card });
    return [await sendFromDrive(by, conversationId, id), data.messageId];
  };
  const sent = await send(lin, chatOf(LIN, ZHOU));
  expect((await zhou.ask("cabora/checkCaboraFilePermission", { storeId: id })).data.isPermissionOk).toBe(true);
  expect(openDocument(stored, ZHOU, docId)).toMatchObject({ level: 4 });
  expect(() => saveDocument(stored, ZHOU, docId, { text: "", readAs: 1 })).toThrow("没有编辑权限");
  expect(openDocument(stored, CHEN, docId)).toBeUndefined();

  for (const messageId of sent) expect((await lin.ask("message/revokeMessage", { messageId })).code).toBe(0);
  await send(chen, chatOf(CHEN, ZHOU));
  const { messageId } = await messageFor(zhou, "cabora", 2);
  await messageFor(zhou, "notaro", 2);

  const own = { spaceId: "", fatherId: `own.${ZHOU}` };
  const attempts: [Command, object, object][] = [
    ["cabora/checkCaboraFilePermission", { storeId: id }, { server_code: -9012, data: { isPermissionOk: false } }],
    ["cabora/fetchForwardInfo", { fileId: id }, { code: 1, data: {} }],
    ["cabora/saveFileToCabora", { ...own, messageId, fileId: id }, { code: 1, message: "没有访问权限" }],
    ["message/downloadFile", { fileId: id, saveFilePath: join(zhou.dataDir, "a") }, { code: 9 }],
    ["message/downloadFile", { fileId: id, messageId }, { code: 9 }],
    ["message/downloadFile", { fileCacheType: "image", imageUrl: id }, { code: 9 }],
    ["message/getCachedFile", { fileId: id }, { data: { fileLocalPath: "" } }],
    ["cabora/saveDocToCabora", { ...own, docId, shareCode }, { code: -9044 }],
    [
      "cabora/parseClipboradMessage",
      { clipboradMessage: driveCardText({ documents: [docId], files: [id] }) },
      { message: '{"documents":[],"files":[]}' },
    ],
  ];
  for (const [command, args, answer] of attempts) {
    expect([command, await zhou.ask(command, args as never)]).toEqual([
      command,
      expect.objectContaining(toMatch(answer)),
    ]);
  }
  expect(openDocument(stored, ZHOU, docId)).toBeUndefined();
  expect(() => saveDocument(stored, ZHOU, docId, { text: "", readAs: 1 })).toThrow();
  // Nothing that she was sent contains the place where the file is stored.
  const { file } = stored.row<{ file: string }>`SELECT file FROM drive_items WHERE id = ${id}`!;
  expect(JSON.stringify(received(zhou))).not.toContain(file);
});

const toMatch = ({ data, ...rest }: { data?: object }) => ({
  ...rest,
  ...(data && { data: expect.objectContaining(data) }),
});

test("somebody without access can ask, the owner decides once, and both cards show it", async () => {
  const { id } = await savedFile("报价.txt", OWN);
  await sendFromDrive(zhou, chatOf(CHEN, ZHOU), id);
  expect((await chen.ask("cabora/caboraFileApplyInfo", { storeId: id })).data.applyInitInfo.title).toBe("没有访问权限");
  for (const reason of ["要核对", "再问一次"]) {
    const { data } = await chen.ask("cabora/sendFileApplyPermission", { storeId: id, reason });
    expect([data.applyInitInfo.title, data.applyTipInfo.applyTips]).toEqual(["", "申请已发送"]);
  }
  // Another request stays open.
  await zhou.ask("cabora/sendFileApplyPermission", { storeId: id, reason: "我也要" });
  await messageFor(lin, "taskId", 2);
  const [request, other] = received(lin).filter((message) => "taskId" in message);
  if (!request || !("taskId" in request) || !other) throw new Error("no request");
  expect(request).toMatchObject({ conversationId: "Y:10081", contentType: 530, reason: "要核对", isFinish: false });

  const answer = { msgId: request.messageId, taskId: request.taskId, appInfo: request.clientId };
  const edit = request.menus.find(({ text }) => text === "可编辑")!.key;
  expect((await chen.ask("cabora/notaroShare", { ...answer, buttonKey: edit })).code).toBe(1);
  expect((await lin.ask("cabora/notaroShare", { ...answer, buttonKey: edit })).code).toBe(0);
  expect(await lin.ask("cabora/notaroShare", { ...answer, buttonKey: "reject" })).toMatchObject({
    code: 1,
    message: "此申请已处理",
  });

  const reply = await messageFor(chen, "row1");
  expect(reply).toMatchObject({
    contentType: 531,
    row1: "林晓雨同意了你的申请 可编辑",
    cabora: { storeId: id },
    fileId: id,
  });
  const { code, data } = await fetchBytes(chen, id, "granted.txt");
  expect([code, readFileSync(data.fileLocalPath, "utf8")]).toEqual([0, TEXT]);

  // Reads the messages again, as after a restart.
  const messageIds = [request.messageId, other.messageId];
  const { data: kept } = await lin.ask("message/getMessages", { messageIds });
  expect(kept.messages).toMatchObject([
    { isFinish: true, isReject: false, finishInfo: "已开通可编辑权限" },
    { isFinish: false, finishInfo: "" },
  ]);

  await lin.ask("profile/setPreferedLanguage", { lang: "en_US" });
  const { data: inEnglish } = await lin.ask("message/getMessages", { messageIds });
  await lin.ask("profile/setPreferedLanguage", { lang: "zh_CN" });
  expect(inEnglish.messages).toMatchObject([
    { finishInfo: "Approved: Can edit" },
    {
      title: "Ruotong Zhou",
      buttons: [{ name: "Decline" }, { name: "Approve" }],
      extraInfo: { detailItems: [{ key: "File" }, {}] },
    },
  ]);

  // A smaller copy of a picture, made while he still had access.
  const picture = { fileCacheType: "image", imageUrl: id, needThumbnail: true } as ArgsOf<"message/downloadFile">;
  const thumbnails = join(chen.dataDir, "people", CHEN, "thumbnails");
  mkdirSync(thumbnails, { recursive: true });
  writeFileSync(join(thumbnails, `${id}.webp`), TEXT);
  expect((await chen.ask("message/downloadFile", picture)).code).toBe(0);

  remove(stored, LIN, id);
  expect((await chen.ask("message/downloadFile", picture)).code).toBe(9);
  expect((await chen.ask("cabora/checkCaboraFilePermission", { storeId: id })).server_code).toBe(-9010);
  expect((await fetchBytes(chen, id, "gone.txt")).code).toBe(9);
});

test("if the person who was asked can no longer decide, access can be requested from somebody else", async () => {
  const space = "s.moved";
  const storeId = stored.commit((change) => {
    change.run`INSERT INTO drive_spaces VALUES (${space}, '交接', ${LIN}, 1, 9)`;
    change.run`INSERT INTO drive_rights (place, holder, level) VALUES (${space}, ${LIN}, 3)`;
    return addItem(change, LIN, { space, folder: space }, { kind: "file", name: "交接.txt" }, 1);
  });
  const askFor = async () => {
    const { title } = (await zhou.ask("cabora/caboraFileApplyInfo", { storeId })).data.applyInitInfo;
    await zhou.ask("cabora/sendFileApplyPermission", { storeId, reason: "接手" });
    return title;
  };
  const isRequest = expect.objectContaining({ contentType: 530, reason: "接手" });
  expect([await askFor(), await askFor()]).toEqual(["没有访问权限", ""]);
  await vi.waitFor(() => expect(received(lin)).toContainEqual(isRequest));
  stored.commit((change) => change.run`UPDATE drive_rights SET holder = ${CHEN} WHERE place = ${space}`);
  expect([await askFor(), await askFor()]).toEqual(["没有访问权限", ""]);
  await vi.waitFor(() => expect(received(chen)).toContainEqual(isRequest));
});

test("when two people save one document, the later one is told and no text is lost", async () => {
  const { items = [] } = await chen.ask("cabora/fetchDirectory", { spaceId: PROJECT, directoryId: PROJECT });
  const { docId: id } = items.find(({ name }) => name === "迁移计划")!;
  const { version: readAs } = openDocument(stored, CHEN, id)!;
  expect(saveDocument(stored, LIN, id, { text: "一", readAs }).overtaken).toEqual([]);
  expect(saveDocument(stored, CHEN, id, { text: "二", readAs }).overtaken).toMatchObject([{ author: LIN }]);
  const texts = versionsOf(stored, id).map(({ version }) => versionOf(stored, id, version)!.text);
  expect(texts).toEqual(["二", "一", expect.stringContaining("一、目标")]);

  const look = { people: [ZHOU], departments: [], level: 4 } as const;
  expect(() => share(stored, CHEN, items.find(({ docId }) => docId === id)!.fileId, look)).toThrow();
  share(stored, LIN, items.find(({ docId }) => docId === id)!.fileId, look);
  await vi.waitFor(() => expect(received(zhou)).toContainEqual(expect.objectContaining({ contentType: 520 })));
  expect(openDocument(stored, ZHOU, id)).toMatchObject({ text: "二", level: 4 });
  expect(() => saveDocument(stored, ZHOU, id, { text: "三", readAs: 3 })).toThrow("没有编辑权限");
  expect((await zhou.ask("cabora/fetchNotaroList", { category: 0 })).docItems).toMatchObject([{ docId: id }]);
});

test("whoever gets a document without its folder reaches it by the card", async () => {
  const { items = [] } = await lin.ask("cabora/fetchDirectory", { spaceId: OWN, directoryId: OWN });
  const { fileId } = items.find(({ name }) => name === "述职提纲")!;
  share(stored, LIN, fileId, { people: [ZHOU], departments: [], level: 4 });
  const card = await vi.waitFor(() => {
    const shared = received(zhou).flatMap((one) => ("cabora" in one && "destId" in one.cabora ? [one.cabora] : []));
    expect(shared.at(-1)).toMatchObject({ fileId });
    return shared.at(-1)!;
  });
  await zhou.ask("cabora/openCaboraEx", card);
  const { url } = zhou.heard("cabora/caboraOpenUrl").at(-1)!.data;
  const real = (await zhou.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const browser = newBrowser();
  await letIn(browser, zhou, real);
  expect((await browser.open(real)).text).toMatch(/<h1[^>]*>述职提纲.*今年做了什么/s);
});

test("a folder is sorted as people do it: folders first, numbers by their value, Chinese by its sound", async () => {
  const { item } = await lin.ask("cabora/createDir", { spaceId: OWN, fatherId: OWN, name: "顺序" });
  const folder = item!.fileId;
  const sorted = ["大文件夹", "文档", "项目 1", "项目 2", "项目 10"];
  for (const name of sorted.toSorted()) {
    await lin.ask("cabora/createDir", { spaceId: OWN, fatherId: folder, name });
  }
  stored.commit((change) => addItem(change, LIN, { space: OWN, folder }, { kind: "file", name: "a.txt" }, 0));
  const { items = [] } = await lin.ask("cabora/fetchDirectory", { spaceId: OWN, directoryId: folder });
  expect(items.map(({ name }) => name)).toEqual([...sorted, "a.txt"]);
});

test("access can be requested on a document's page, and the answer links back to it", async () => {
  const [{ docId: id, shareCode, url }] = (await lin.ask("cabora/searchNotaro", { category: 0, key: "述职" }))
    .docItems as [NotaroDocItem];
  expect(() => askForDocument(stored, CHEN, { id, shareCode: "guessed" }, "")).toThrow("文档已被删除");
  askForDocument(stored, CHEN, { id, shareCode }, "想参考一下");
  const isRequest = (message: MessageRecord) => message.contentType === ContentType.kDocPermissionApplyCard;
  await vi.waitFor(() => expect(received(lin).some(isRequest)).toBe(true));
  const request = received(lin).find(isRequest)! as MessageRecord & TaskCardContent;
  expect(request).toMatchObject({ vid: CHEN, title: "陈志远" });
  const answer = { msgId: request.messageId, taskId: request.taskId, appInfo: "", buttonKey: "approve" };
  expect((await lin.ask("cabora/notaroShare", answer)).code).toBe(0);
  await vi.waitFor(() =>
    expect(received(chen)).toContainEqual(expect.objectContaining({ conversationId: "Y:10082", doc_url: url })),
  );
  expect(openDocument(stored, CHEN, id)).toMatchObject({ level: 4 });
});

async function letIn(browser: ReturnType<typeof newBrowser>, client: Client, address: string): Promise<void> {
  const { data } = await client.ask("cabora/notaroSession");
  for (const name of ["sid", "skey", "vid"] as const) browser.jarOf(address).set(`ndoc_${name}`, data[name]);
}

test("the document session is valid for the drive's pages while the client is signed in", async () => {
  const [{ url }] = (await chen.ask("cabora/fetchNotaroList", { category: 0 })).docItems as [NotaroDocItem];
  const real = (await chen.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const browser = newBrowser();
  expect((await browser.open(real)).text).toContain("<h1>登录</h1>");
  await letIn(browser, chen, real);
  expect((await browser.open(real)).text).toContain("陈志远");
  const inDrive = async (place: string) => {
    const address = new URL("/cgi-bin/disk/index", real);
    address.searchParams.set("place", place);
    // Without the script, which gets a key of its own each time.
    return (await browser.open(address.href)).text.split("<script")[0];
  };
  expect(await inDrive(PROJECT)).toContain("演练记录");
  expect(await inDrive("")).not.toContain("财务与采购");
  expect(await inDrive("missing")).toContain("已被删除，或没有访问权限");
  for (const place of ["s.sample5", OWN]) expect(await inDrive(place)).toBe(await inDrive("missing"));
  // Nobody is somebody else by it, and no other site takes it.
  browser.jarOf(real).delete("visit");
  browser.jarOf(real).set("ndoc_vid", LIN);
  expect((await browser.open(real)).text).toContain("<h1>登录</h1>");
});

test("a folder's page offers files to people with access, if the safety check allows them", async () => {
  const [{ url }] = (await chen.ask("cabora/fetchNotaroList", { category: 0 })).docItems as [NotaroDocItem];
  const real = (await chen.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const browser = newBrowser();
  await letIn(browser, chen, real);
  await browser.open(real);
  const fetched = async (name: string) => {
    const { id } = stored.row<{ id: string }>`SELECT id FROM drive_items WHERE name = ${name}`!;
    const { status, text } = await browser.open(new URL(`/cgi-bin/disk/file?id=${id}`, real).href);
    return [status, /<h1>(.*)<\/h1>/.exec(text)?.[1] ?? text];
  };
  expect(await fetched("回退步骤.txt")).toEqual([200, "回退步骤\n"]);
  // An apostrophe would end the name.
  const named = "Tomas's notes.txt";
  const { id } = stored.row<{ id: string }>`SELECT id FROM drive_items WHERE name = '回退步骤.txt'`!;
  stored.commit((change) => change.run`UPDATE drive_items SET name = ${named} WHERE id = ${id}`);
  const cookie = [...browser.jarOf(real)].map((pair) => pair.join("=")).join("; ");
  const { headers } = await fetch(new URL(`/cgi-bin/disk/file?id=${id}`, real), { headers: { cookie } });
  const [, name = ""] = /^attachment; filename\*=UTF-8''([^']+)$/.exec(headers.get("content-disposition")!) ?? [];
  expect(decodeURIComponent(name)).toBe(named);
  stored.commit((change) => change.run`UPDATE drive_items SET name = '回退步骤.txt' WHERE id = ${id}`);
  // The file may only be viewed, not downloaded.
  expect(await fetched("休假办法.txt")).toEqual([403, "文件已被删除，或没有下载权限"]);
  stored.commit((change) => {
    change.run`INSERT OR REPLACE INTO switches VALUES ('isOpenFileCheck', 'true')`;
    change.run`INSERT INTO file_rules VALUES ('word', '回退', 2, '')`;
  });
  expect(await fetched("回退步骤.txt")).toEqual([403, "文件未通过安全检查"]);
  stored.commit((change) => change.run`UPDATE switches SET value = 'false' WHERE key = 'isOpenFileCheck'`);
});

test("unsaved text is kept for its writer, also when access is lost or the drive is switched off", async () => {
  const [{ docId: id, url }] = (await lin.ask("cabora/searchNotaro", { category: 0, key: "迁移计划" })).docItems as [
    NotaroDocItem,
  ];
  const real = (await chen.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const { data } = await chen.ask("cabora/notaroSession");
  const browser = newBrowser();
  for (const name of ["sid", "skey", "vid"] as const) browser.jarOf(real).set(`ndoc_${name}`, data[name]);
  const shown = async () => (await browser.open(real)).text;
  const change = (write: (change: Writer) => void) => stored.commit((change) => write(change));
  const version = String(openDocument(stored, CHEN, id)!.version);
  const written = "\n写到一半\n".padEnd(300_000, "字");
  expect(await shown()).not.toContain("已恢复");

  // A page of another site sends the same cookies.
  const form = { do: "keep", text: written, version };
  expect((await browser.open(real, { ...form, text: "" }, "http://127.0.0.9")).status).toBe(403);
  expect(await shown()).not.toContain("已恢复");
  expect((await browser.open(real, form)).status).toBe(204);
  expect(await shown()).toMatch(/<textarea [^>]+>\n\n写到一半\n字+<.*已恢复/s);
  expect(versionsOf(stored, id)).toHaveLength(Number(version));

  change(({ run }) => run`UPDATE drive_rights SET level = 4 WHERE place = ${PROJECT} AND holder = '170'`);
  expect(await shown()).toMatch(/只读.*你未保存的内容.*写到一半/s);
  expect(await browser.open(real, { ...form, do: "save" })).toMatchObject({ status: 409, text: "没有编辑权限" });
  change(({ run }) => run`DELETE FROM drive_rights WHERE place = ${PROJECT} AND holder = '170'`);
  expect(await shown()).toMatch(/没有访问权限.*你未保存的内容.*写到一半/s);
  expect(await shown()).not.toContain("一、目标");
  change(({ run }) => run`INSERT INTO drive_rights VALUES (${PROJECT}, '170', 2, 0)`);

  change(({ run }) => run`UPDATE switches SET value = 'false' WHERE key = 'isOpenCabora'`);
  expect(await shown()).toMatch(/本单位已停用云盘.*写到一半/s);
  expect(await browser.open(real, { ...form, do: "save" })).toMatchObject({ status: 409, text: "本单位已停用云盘" });
  expect((await browser.open(real, { ...form, text: "另一句" })).status).toBe(204);
  change(({ run }) => run`UPDATE switches SET value = 'true' WHERE key = 'isOpenCabora'`);

  expect(await shown()).toContain("另一句");
  // A page never hears of success when nothing is kept.
  change(({ run }) => run`DELETE FROM document_visits WHERE person = ${CHEN} AND document = ${id}`);
  expect((await browser.open(real, form)).status).toBe(409);
  expect(await shown()).toContain("另一句");
  // If somebody else saves meanwhile, both versions are kept.
  saveDocument(stored, LIN, id, { text: "新的计划", readAs: Number(version) });
  expect(await shown()).toMatch(/另一句.*此后保存的版本/s);
  expect((await browser.open(`${real}&version=${Number(version) + 1}`)).text).toMatch(/<pre>\n新的计划/);
  await newBrowser().open(real, { ...form, do: "save" });
  expect((await browser.open(real, { ...form, do: "save" })).status).toBe(200);
  expect(await shown()).not.toContain("已恢复");
  expect(versionOf(stored, id, Number(version) + 2)?.text).toBe(written);
});

test("whoever has a version open learns when the present one was written without knowing it", () => {
  const id = stored.commit((change) =>
    addDocument(change, LIN, { space: OWN, folder: OWN }, { type: 0, title: "顺序", text: "一" }, 1),
  );
  stored.commit((change) => grant(change, id, CHEN, LEVEL.edit));
  const save = (person: UserId, text: string, readAs: number) => saveDocument(stored, person, id, { text, readAs });
  const told = (...seen: number[]) => seen.map((version) => overtakerOf(stored, id, version));

  save(LIN, "一二", 1);
  expect(told(1, 2)).toEqual([undefined, undefined]);
  save(CHEN, "一三", 1);
  expect(told(1, 2, 3)).toEqual([undefined, "陈志远", undefined]);
  // Later versions lack it as well, until somebody puts it back.
  save(LIN, "一三四", 3);
  expect(told(2, 3)).toEqual(["陈志远", undefined]);
  save(LIN, "一二", 4);
  expect(told(2, 3, 4)).toEqual([undefined, undefined, undefined]);
  // Nothing is lost of a version that says the same as the one before it.
  save(LIN, "一二", 5);
  save(CHEN, "五", 5);
  expect(told(6)).toEqual([undefined]);
});

test("an open page gets the text of a newer version only, and none while the drive is switched off", async () => {
  const [{ docId: id, url }] = (await lin.ask("cabora/searchNotaro", { category: 0, key: "迁移计划" })).docItems as [
    NotaroDocItem,
  ];
  const real = (await lin.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const browser = newBrowser();
  await letIn(browser, lin, real);
  const { version } = openDocument(stored, LIN, id)!;
  const state = async (has: number) =>
    JSON.parse((await browser.open(new URL(`/cgi-bin/disk/state?docid=${id}&has=${has}`, real).href)).text);
  expect(await state(version)).not.toHaveProperty("newer");
  saveDocument(stored, CHEN, id, { text: "刚刚保存", readAs: version });
  const content = expect.stringContaining("刚刚保存");
  expect(await state(version)).toMatchObject({ name: "迁移计划", newer: { version: version + 1, parts: { content } } });
  stored.commit((change) => change.run`UPDATE switches SET value = 'false' WHERE key = 'isOpenCabora'`);
  const whileOff = await state(version);
  stored.commit((change) => change.run`UPDATE switches SET value = 'true' WHERE key = 'isOpenCabora'`);
  expect(whileOff).toEqual({ access: "off", discussions: "" });
});

test("new documents are created in the chosen folder, or in the own space if that is gone", async () => {
  const { item } = await lin.ask("cabora/createDir", { spaceId: OWN, fatherId: OWN, name: "文档" });
  const path = async () => (await lin.ask("cabora/getZoqDocDefaultStorePath")).data.path;
  expect(await path()).toBe("我的空间");
  const chosen = { folder_id: item!.fileId, folder_path: "Cabora:我的空间/文档" };
  expect((await zhou.ask("cabora/setZoqDocDefaultStorePath", chosen)).code).toBe(1);
  expect((await lin.ask("cabora/setZoqDocDefaultStorePath", chosen)).code).toBe(0);
  expect((await lin.ask("cabora/createNotaro")).code).toBe(0);
  const { items } = await lin.ask("cabora/fetchDirectory", { spaceId: OWN, directoryId: item!.fileId });
  expect(items).toMatchObject([{ name: "未命名文档", docUrl: lin.heard("cabora/caboraOpenUrl").at(-1)!.data.url }]);
  expect(await path()).toBe("我的空间/文档");

  const { docId } = items![0]!;
  nameDocument(stored, LIN, docId, " 预算\n2027 ");
  nameDocument(stored, LIN, docId, " ");
  expect(() => nameDocument(stored, ZHOU, docId, "别的")).toThrow("没有编辑权限");
  const { docItems } = await lin.ask("cabora/fetchNotaroList", { category: 0 });
  expect(docItems).toContainEqual(expect.objectContaining({ docId, docTitle: "预算 2027" }));
  // Two people may delete it at once.
  for (const _ of "12") remove(stored, LIN, item!.fileId);
  expect(await path()).toBe("我的空间");
});

test("questions of the drive's pages reach only the person's own client, and the first answer counts", async () => {
  const name = "cabora/kelvo_forwardDocumentsToKelvo";
  const { items = [] } = await chen.ask("cabora/fetchDirectory", { spaceId: PROJECT, directoryId: PROJECT });
  const { docId, name: title } = items.find((item) => item.docId)!;
  const chat = `S:${LIN}_${CHEN}`;
  const choose = (client: Client, at: number) =>
    client.ask(name, { selectedConversations: [chat], request_data: lin.heard(name)[at]! });
  const received = () =>
    chen.heard("message/receiveEnd").flatMap(({ messages }) => messages.filter((one) => "notaro" in one));

  askPerson(stored, LIN, name, {}, { kind: "send", documents: [docId] });
  await vi.waitFor(() => expect(lin.heard(name)).toHaveLength(1));
  expect(chen.heard(name)).toEqual([]);
  const away = "20000004" as UserId;
  expect(() => askPerson(stored, away, name, {}, { kind: "send", documents: [docId] })).toThrow("请先在客户端登录");
  await choose(chen, 0);
  await choose(lin, 0);
  await choose(lin, 0);
  await vi.waitFor(() => expect(received()).toMatchObject([{ title, sender: LIN }]));
  expect(lin.heard("cabora/kelvo_showToast")).toEqual([{ data: { message: "已发送" } }]);

  // A chat that refuses the file is named, and the others still get it.
  const closed = stored.row<{
    id: ConversationId;
  }>`SELECT room AS id FROM seats WHERE person = ${LIN} AND NOT is_member AND room GLOB 'R:*'`!.id;
  askPerson(stored, LIN, name, {}, { kind: "send", documents: [docId] });
  await vi.waitFor(() => expect(lin.heard(name)).toHaveLength(2));
  await lin.ask(name, { selectedConversations: [closed, chat], request_data: lin.heard(name)[1]! });
  await vi.waitFor(() => expect(received()).toHaveLength(2));
  expect(lin.heard("cabora/kelvo_showToast").at(-1)).toEqual({
    data: { message: "", missed: [{ conversationId: closed, reason: "你已不在该群聊中" }] },
  });

  const refused = { kind: "share", place: items[0]!.fileId, level: 3 } as const;
  askPerson(stored, CHEN, "cabora/kelvo_selectContactsForMVDrive", { disabledUserIds: [] }, refused);
  const asked = "cabora/kelvo_selectContactsForMVDrive";
  await vi.waitFor(() => expect(chen.heard(asked)).toHaveLength(1));
  const people = { selectedUserIds: [ZHOU], selectedDepartmentIds: [], request_data: chen.heard(asked)[0]! };
  await chen.ask(asked, people);
  expect(chen.heard("cabora/kelvo_showToast")).toEqual([{ data: { message: "没有访问权限" } }]);
});

test("a minimised discussion is offered on the document's page until it is opened again or ended", async () => {
  const { docItems } = await lin.ask("cabora/fetchNotaroList", { category: 0 });
  const { docId, url } = docItems!.find(({ creatorId }) => String(creatorId) === CHEN)!;
  const page = (await lin.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const browser = newBrowser();
  await letIn(browser, lin, page);
  expect((await browser.open(page)).text).toContain("和陈志远讨论");
  const press = (what: string, more = {}) => browser.open(page, { do: what, ...more });
  // The page still names him when somebody else has saved since.
  saveDocument(stored, LIN, docId, { text: "改了一处", readAs: 1 });
  await press("talk", { person: CHEN });
  await vi.waitFor(() => expect(lin.heard("cabora/kelvo_openDiscussWindow")).toHaveLength(1));
  expect(lin.heard("cabora/kelvo_openDiscussWindowWithUser")).toMatchObject([{ data: { docId, userId: CHEN } }]);
  const { conversationId } = lin.heard("cabora/kelvo_openDiscussWindow")[0]!.data;
  expect(conversationId).toBe(chatOf(LIN, CHEN));

  const offered = () => hiddenDiscussions(stored, LIN, docId);
  const discussion = { docId, conversationId, conversationName: "讨论" };
  const ends = [
    () => press("reopen", { conversation: conversationId }),
    () => press("close"),
    () => lin.ask("cabora/kelvo_onDiscussWindowClose", discussion),
  ];
  for (const end of ends) {
    await lin.ask("cabora/kelvo_onDiscussWindowHide", discussion);
    expect(offered()).toEqual([{ conversationId, name: "讨论" }]);
    await end();
    expect(offered()).toEqual([]);
  }
});

test("when the organisation switches the drive off, every client is told once and refused", async () => {
  const states = () => lin.heard("cabora/caboraStateChange").map(({ data }) => data.isOpen);
  expect(states()).toEqual([true]);
  const turn = (value: string) =>
    stored.commit((change) => {
      change.run`UPDATE switches SET value = ${value} WHERE key = 'isOpenCabora'`;
      change.announce("driveSwitched", {});
    });
  turn("false");
  await vi.waitFor(() => expect(states()).toEqual([true, false]));
  await lin.ask("cabora/syncCorpApp");
  expect(states()).toEqual([true, false]);
  expect(await lin.ask("cabora/fetchSpaces")).toMatchObject({ code: 1, message: "本单位已停用云盘" });
  // Commands needed by cards work although the drive is switched off.
  const forCards = ["cabora/checkCaboraFilePermission", "cabora/getCustomName", "cabora/notaroSession"] as const;
  for (const name of forCards) expect((await lin.ask(name, { storeId: "" } as never)).code).toBe(0);
  turn("true");
  await vi.waitFor(() => expect(states()).toEqual([true, false, true]));
});
