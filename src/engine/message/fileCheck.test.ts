import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ConversationId, MessageId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const conversationId = "S:20000001_20000002" as ConversationId;
const downloads = join(organisation.folder, "downloads");
const [BLOCKS, WARNS] = [2, 3];
const WORM = "a worm";
/** On a busy machine the check reads the longest text for more than a second. */
const LONG_TEXT_WITHIN_MS = 15_000;

let lin: Client;
let chen: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
  chen = await organisation.signedIn("chenzhiyuan");
  mkdirSync(downloads);
  await lin.ask("profile/OperationGeneralSetting", {
    operation: "modifyFileDownloadPath",
    fileDownloadPath: downloads,
  });
});
afterAll(() => organisation.close());

function setCheck(isOn: boolean): void {
  const hash = createHash("sha256").update(WORM).digest("hex");
  const file = openOrganisation(organisation.file);
  file.commit((change) => {
    change.run`INSERT OR REPLACE INTO switches VALUES ('isOpenFileCheck', ${String(isOn)})`;
    change.run`INSERT OR REPLACE INTO file_rules VALUES
      ('sha256', ${hash}, ${BLOCKS}, '蠕虫'), ('word', '绝密', ${BLOCKS}, ''), ('word', 'Budget', ${WARNS}, '预算')`;
  });
  file.close();
}

async function send(name: string, bytes: string | Uint8Array): Promise<MessageId> {
  const path = join(organisation.folder, name);
  writeFileSync(path, bytes);
  const file = { name, path, size: bytes.length };
  return (await chen.ask("message/sendMessage", { conversationId, file })).data.messageId;
}

/** The record of a message after sending has ended. */
const outcome = (id: MessageId, ends = 1) =>
  vi.waitFor(() => {
    const pushes = [...chen.heard("message/sendEnd"), ...chen.heard("message/sendFailed")];
    const found = pushes.flatMap(({ messages }) => messages).filter(({ messageId }) => messageId === id);
    expect(found).toHaveLength(ends);
    return found.at(-1);
  }, LONG_TEXT_WITHIN_MS);

const LONG = "．".repeat(400_000);

test.each<[what: string, name: string, bytes: string | Uint8Array, finding: object]>([
  ["a bad program", "a.bin", WORM, { checkFileResultType: BLOCKS, checkFileResultInfo: "蠕虫" }],
  ["a word in the name", "绝密.bin", "\0", { checkFileResultType: BLOCKS }],
  // The word begins in one part of the file and ends in the next.
  ["a word in the text", "b.txt", `${LONG.slice(0, 349525)}绝密${LONG}`, { checkFileResultType: BLOCKS }],
  ["a text of an older program", "c.txt", Buffer.from([0xbe, 0xf8, 0xc3, 0xdc]), { checkFileResultType: BLOCKS }],
  ["a warning", "d.txt", "BUDGET", { checkFileResultType: WARNS, checkFileResultInfo: "预算" }],
])("%s stops a file from being sent", async (_, name, bytes, finding) => {
  setCheck(true);
  const id = await send(name, bytes);
  expect(await outcome(id)).toMatchObject({ sendStatus: "sendFail", ...finding });
  expect((await lin.ask("message/getMessages", { messageIds: [id] })).data.messages).toEqual([]);
  expect(chen.heard("file/fileCheckState").filter(({ messageId }) => messageId === id)).toMatchObject([
    { isSend: 0, virusState: 0, dlpState: 0 },
    { isSend: 0 },
  ]);
  await chen.ask("message/resendMessage", { messageId: id });
  await outcome(id, 2);
  const [message] = (await chen.ask("message/getMessages", { messageIds: [id] })).data.messages;
  expect(message?.sendStatus).toBe(name === "d.txt" ? "sendOk" : "sendFail");
});

test("a file is checked again by the receiver, and a blocked one cannot be opened", async () => {
  setCheck(false);
  const [worm, budget, harmless] = [await send("worm", WORM), await send("数字", "budget"), await send("x", "x")];
  for (const id of [worm, budget, harmless]) expect(await outcome(id)).toMatchObject({ sendStatus: "sendOk" });
  setCheck(true);
  const load = async (id: MessageId, saveFilePath = "") => {
    const [message] = (await lin.ask("message/getMessages", { messageIds: [id] })).data.messages;
    if (message?.contentType !== 3) throw new Error("No file");
    const { fileId, name: fileName, size: fileSize } = message;
    return (await lin.ask("message/downloadFile", { messageId: id, fileId, fileName, fileSize, saveFilePath })).code;
  };
  const accept = async (id: MessageId) => (await lin.ask("message/downloadDependFile", { messageId: id })).code;
  expect([await load(harmless), await load(worm), await load(worm, join(downloads, "w")), await load(budget)]).toEqual([
    0, 1, 1, 1,
  ]);
  expect(readdirSync(downloads)).toEqual(["x"]);
  expect([await accept(worm), await accept(harmless), await accept(budget)]).toEqual([1, 1, 0]);
  expect(readdirSync(downloads).sort()).toEqual(["x", "数字"]);
  const states = lin.heard("file/fileCheckState").map(({ virusState, dlpState }) => [virusState, dlpState]);
  expect(states.filter(([virus]) => virus !== 0)).toEqual([
    [1, 1],
    [2, 1],
    [2, 1],
    [1, 3],
    [1, 1],
  ]);
});
