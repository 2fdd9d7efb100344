/*
 * Tests how the client remembers where a person has the file of a message, and whether what lies
 * there later still counts as that file. Two clients of one test organisation exchange real files
 * on disk; the tests then edit, replace, move or delete them and ask which path the client
 * answers, an empty string meaning that it has none. The last tests cover uploads: a file that
 * changes on the way, and a folder with links. Clients, conversation and folders are shared by all
 * tests, so file names differ between tests where a leftover would disturb, and whoever signs a
 * client out must sign it in again.
 */
import { execFileSync } from "node:child_process";
import {
  appendFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ConversationId, MessageId } from "../../bridge/ids.ts";
import { openInstallation } from "../data/installation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { noteEmptyPlaces } from "./filePlaces.ts";

const organisation = createOrganisation();
const conversationId = "S:20000001_20000002" as ConversationId;
const downloads = join(organisation.folder, "downloads");
let lin: Client;
let chen: Client;

// Both clients download into the same folder inside the organisation's own, so a test can also
// send a file from "downloads" and thereby hit the place of a received one.
beforeAll(async () => {
  [lin, chen] = [await organisation.signedIn("linxiaoyu"), await organisation.signedIn("chenzhiyuan")];
  const change = { operation: "modifyFileDownloadPath", fileDownloadPath: downloads } as const;
  for (const client of [lin, chen]) await client.ask("profile/OperationGeneralSetting", change);
});
afterAll(() => organisation.close());

/**
 * Tries again every 5 ms, so that short states such as a running upload are caught, and gives up
 * after 30 seconds.
 */
const soon = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 30_000, interval: 5 });

/**
 * Empty as long as this client does not have the message, or has it without a file id. Tests use
 * that both to wait for an upload and to show that nothing has arrived.
 */
async function fileIn(by: Client, messageId: MessageId): Promise<string> {
  const [message] = (await by.ask("message/getMessages", { messageIds: [messageId] })).data.messages;
  return message && "fileId" in message ? message.fileId : "";
}

/**
 * Overwrites a file of that name in the folder, then waits until the upload has given the message
 * its file id. The length of the text serves as size in bytes, which holds for ASCII only.
 */
async function sendMessage(by: Client, folder: string, name: string, text: string) {
  mkdirSync(join(organisation.folder, folder), { recursive: true });
  const path = join(organisation.folder, folder, name);
  writeFileSync(path, text);
  const { data } = await by.ask("message/sendMessage", { conversationId, file: { name, path, size: text.length } });
  return soon(async () => {
    const fileId = await fileIn(by, data.messageId);
    expect(fileId).not.toBe("");
    return { messageId: data.messageId, fileId };
  });
}

/** Answers the id of the file. */
const send = async (...message: Parameters<typeof sendMessage>) => (await sendMessage(...message)).fileId;

/**
 * Downloads the file if need be and answers its path, whereas `present` only asks for what is
 * there already.
 */
const fetched = async (by: Client, fileId: string, asSent = false) =>
  (await by.ask("message/downloadFile", { fileId, fileName: "", fileSize: 0, asSent })).data.fileLocalPath;
const present = async (by: Client, fileId: string, asSent = false) =>
  (await by.ask("message/getCachedFile", { fileCacheType: "file", fileId, asSent })).data.fileLocalPath;

/** As most programs save: the edited file takes the place of the former one. */
function saveOver(path: string, text: string): void {
  // The new file is complete before it gets the name, so the place is never empty. It changes both
  // the state (size and time) and the identity (inode and birth time) that are noted for the
  // place.
  writeFileSync(`${path}.part`, text);
  renameSync(`${path}.part`, path);
}

/** Answers the id that the message has for the file. */
async function sendFromDrive(name: string, text: string): Promise<string> {
  const own = "own.20000001";
  const saving = { spaceId: own, fatherId: own, ...(await sendMessage(lin, "drive", name, text)) };
  expect((await lin.ask("cabora/saveFileToCabora", saving)).code).toBe(0);
  const { items } = await lin.ask("cabora/fetchDirectory", { spaceId: own, directoryId: own });
  const { data } = await lin.ask("cabora/fetchForwardInfo", {
    fileId: items!.find((item) => item.name === name)!.fileId,
  });
  // The drive knows the file by one id and the message by another: the drive's `fileId` only
  // serves to look it up, and `dfsStoreId` goes into the message as its `fileId`.
  const { dfsStoreId: fileId, ...rest } = data;
  expect((await lin.ask("message/sendMessage", { conversationId, cabora: { ...rest, fileId } })).code).toBe(0);
  return fileId;
}

test.each([
  ["a chat", () => send(lin, "a", "Vertrag.docx", "as sent")],
  ["the drive", () => sendFromDrive("Angebot.docx", "as sent")],
])(
  "a file from %s opens with one's own changes, without a second copy, and is passed on as it was sent",
  async (_, from) => {
    const id = await from();
    const place = await fetched(chen, id);
    // Twice, because the first save already replaces the noted file: the second must be accepted
    // as well, though nothing of the first download is left.
    for (const text of ["changed once", "changed again"]) {
      saveOver(place, text);
      expect([await present(chen, id), await present(chen, id, true)]).toEqual([place, ""]);
      expect(await fetched(chen, id)).toBe(place);
    }
    expect(readFileSync(await fetched(chen, id, true), "utf8")).toBe("as sent");

    // Finding the place empty starts a wait of two seconds before it is noted as such. The file is
    // back by then, so a later save over it still counts as the person's own change.
    const tidied = join(organisation.folder, "tidied.docx");
    renameSync(place, tidied);
    expect(await present(chen, id)).toBe("");
    renameSync(tidied, place);
    expect(await present(chen, id)).toBe(place);
    saveOver(place, "changed after all");
    expect(await present(chen, id)).toBe(place);
  },
);

// The three texts have 3, 6 and 9 bytes, so their states differ whatever the clock says. Sending
// the third version takes the path from the second, but not from the received file, whose state is
// known as received.
test("a received file that is sent back with changes stays in its place; of versions sent later each card has its own", async () => {
  const received = await send(lin, "a", "Entwurf.docx", "one");
  const place = await fetched(chen, received);
  const [second, third] = [
    await send(chen, "downloads", "Entwurf.docx", "second"),
    await send(chen, "downloads", "Entwurf.docx", "the third"),
  ];
  const places = [received, second, third].map((id) => present(chen, id));
  expect(await Promise.all(places)).toEqual([place, "", place]);
});

test("a file that was moved away or deleted is missing, whatever has its name later", async () => {
  const [first, second] = [await send(lin, "a", "Auftrag.pdf", "one"), await send(lin, "b", "Auftrag.pdf", "two")];
  const place = await fetched(chen, first);
  // With the name free again, the second download gets the same path, and noting it removes the
  // entry of the first.
  renameSync(place, join(organisation.folder, "job.pdf"));
  expect(await fetched(chen, second)).toBe(place);
  expect([await present(chen, first), await present(chen, second)]).toEqual(["", place]);

  renameSync(place, join(organisation.folder, "other job.pdf"));
  const installation = openInstallation(chen.dataDir, "NORMAL");
  // Returns only after the two seconds in which a program might still be saving, so the place is
  // noted as empty before the next file is written. That file has three bytes like "two": its size
  // alone would not tell them apart.
  await noteEmptyPlaces(installation);
  installation.close();
  writeFileSync(place, "six"); // by another program
  expect(await present(chen, second)).toBe("");
});

test("a file that another program puts in the place of a deleted one is not taken for it, even if nobody has looked", async () => {
  const id = await send(lin, "e", "Angebot.pdf", "as sent");
  const place = await fetched(chen, id);
  for (const save of [appendFileSync, saveOver]) save(place, ", and more");
  // Longer than the two seconds, so that a place wrongly noted as empty because of the saves would
  // show here.
  await sleep(4000);
  expect(await present(chen, id)).toBe(place);
  rmSync(place);
  const installation = openInstallation(chen.dataDir, "NORMAL");
  // Reads the database directly, since asking the client for the file would itself start the
  // noting. Here the watch on the folder has to notice the deletion and bring the next look
  // forward; otherwise looks are ten minutes apart.
  const isNoted = () => installation.row`SELECT 1 FROM local_files WHERE path = ${place} AND was_empty = 1`;
  await soon(() => expect(isNoted()).toBeDefined());
  installation.close();
  writeFileSync(place, "another offer");
  expect(await present(chen, id)).toBe("");
});

test("a look at the card while a program saves, and has the place empty, takes nobody's changes away", async () => {
  const id = await send(lin, "d", "Protokoll.txt", "as sent");
  const place = await fetched(chen, id);
  renameSync(place, `${place}~`);
  expect(await present(chen, id)).toBe("");
  // Within the two seconds, so the place is not noted as empty and the new file passes for the
  // edited one, although neither state nor identity match.
  writeFileSync(place, "changed");
  rmSync(`${place}~`);
  expect(await present(chen, id)).toBe(place);
});

test("a downloaded file is recognised on another disk", async () => {
  const id = await send(lin, "c", "Formular.csv", "name;");
  const place = await fetched(chen, id);
  const copy = join(organisation.folder, "copy.csv");
  // The copy keeps size and modification time but gets another inode, as after a move to another
  // disk. The equal state is enough to recognise it, even in a place noted as empty.
  execFileSync("cp", ["--preserve=timestamps", place, copy]);
  rmSync(place);
  expect(await present(chen, id)).toBe("");
  renameSync(copy, place);
  expect(await present(chen, id)).toBe(place);
});

test("a sent file that was edited since is opened as edited and saved as it was sent", async () => {
  const id = await send(lin, "work", "Flyer.pdf", "as sent");
  const own = join(organisation.folder, "work/Flyer.pdf");
  expect([await present(lin, id), await present(lin, id, true)]).toEqual([own, own]);
  // The first save changes the same file, the second puts another in its place. Either way the
  // original stays the one to open, but no longer counts as what was sent.
  for (const save of [appendFileSync, saveOver]) {
    save(own, ", and more");
    expect([await present(lin, id), await present(lin, id, true)]).toEqual([own, ""]);
  }
  const copy = await fetched(lin, id, true);
  expect(readFileSync(copy, "utf8")).toBe("as sent");
  expect([await present(lin, id), await present(lin, id, true)]).toEqual([own, copy]);
});

// Places are noted for each owner, so the same client answers nothing to the second person and
// finds the original again for the first. Later tests need linxiaoyu signed in, too.
test("the next person who signs in gets a copy of a sent file, not the original", async () => {
  const id = await send(lin, "own", "minutes.docx", "mine");
  await lin.ask("profile/logout");
  await lin.signIn("zhouruotong");
  expect(await present(lin, id)).toBe("");
  await lin.ask("profile/logout");
  await lin.signIn("linxiaoyu");
  expect(await present(lin, id)).toBe(join(organisation.folder, "own/minutes.docx"));
});

test.each([
  ["grows", (path: string) => appendFileSync(path, "the rest")],
  ["is saved again with the same length", (path: string) => writeFileSync(path, "new", { flag: "r+" })],
])("a file that %s while it is sent reaches nobody and can be sent again", async (_, change) => {
  const path = join(organisation.folder, "exported.pdf");
  writeFileSync(path, "");
  // Large enough that the upload is still running when the first progress is heard and the file is
  // changed. Extending an empty file saves writing 60 MB.
  truncateSync(path, 60 * 1024 * 1024);
  const file = { name: "exported.pdf", path, size: 60 * 1024 * 1024 };
  const { messageId } = (await lin.ask("message/sendMessage", { conversationId, file })).data;
  await soon(() => expect(lin.heard("file/onUploadProgress").at(-1)).toMatchObject({ messageId }));
  change(path);
  await soon(() => expect(lin.heard("message/sendFailed").at(-1)?.messages).toMatchObject([{ messageId }]));
  expect(await fileIn(chen, messageId)).toBe("");

  await lin.ask("message/resendMessage", { messageId });
  await soon(async () => expect(await fileIn(chen, messageId)).not.toBe(""));
});

test("a folder is sent without its symbolic links, and only the sender is told how many there were", async () => {
  const path = join(organisation.folder, "Druck");
  mkdirSync(join(path, "Bilder"), { recursive: true });
  writeFileSync(join(path, "Flyer.pdf"), "text");
  // One link lies in a subfolder, so the count of 2 shows that links are found at every depth
  // here.
  for (const name of ["a.png", "Bilder/b.png"])
    symlinkSync(join(organisation.folder, "work/Flyer.pdf"), join(path, name));
  const file = { name: "Druck", path, size: 4, isFolder: true };
  const { messageId } = (await lin.ask("message/sendMessage", { conversationId, file })).data;
  const told = (by: Client) =>
    by.heard("message/receiveEnd").flatMap(({ messages }) => messages.filter((one) => "controlContent" in one));
  await soon(() => expect(told(lin)).toMatchObject([{ controlContent: "“Druck”中有2个链接没有发送" }]));
  // Only once the folder has reached the other client does the empty list below mean anything;
  // before that it would be empty anyway.
  await soon(async () => expect(await fileIn(chen, messageId)).not.toBe(""));
  expect(told(chen)).toEqual([]);
});
