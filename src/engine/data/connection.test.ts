/*
 * Takes the organisation's file away from running clients, by a lock, a move or an older copy in
 * its place, and checks what they still do and how they recover. Clients are driven through the
 * same requests and events that pages use, while the tests act on the file directly behind their
 * backs. Recovery comes from a clock inside each client that looks once a second, so the tests
 * poll for its results. What finally counts is read back through a client or through a separate
 * read-only connection.
 */
import { copyFileSync, existsSync, renameSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { UNREACHABLE } from "../answers.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { openForReading } from "./database.ts";
import { isSound } from "./mending.ts";

const conversationId = "S:20000001_20000002" as ConversationId;

/** Each function causes a trouble and returns one that ends it. */
const troubles = {
  // BEGIN IMMEDIATE takes the write lock without changing anything, and with a write-ahead log
  // readers are not held up by it. Closing the connection rolls the transaction back and so frees
  // the lock. The timeout lets this connection wait for a client that is just writing.
  locked(file: string) {
    const other = new DatabaseSync(file, { timeout: 30_000 });
    other.exec("BEGIN IMMEDIATE");
    return () => other.close();
  },
  "moved away"(file: string) {
    // Only the main file is moved: the client keeps it open under its new name, and the log stays
    // at the old path. Moving it back restores the same inode, by which the client recognises its
    // own file.
    renameSync(file, `${file}.away`);
    return () => renameSync(`${file}.away`, file);
  },
};

test.each(Object.entries(troubles))(
  "while the organisation's file is %s, it can be read, not written, and works again by itself",
  { timeout: 60_000 },
  async (_, cause) => {
    const organisation = createOrganisation();
    onTestFinished(organisation.close);
    const lin = await organisation.signedIn("linxiaoyu");
    const say = async (content: string) =>
      (await lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] })).code;
    const said = async () => {
      const newest = { conversationId, count: 5, firstMessageId: "0", isNew: false } as const;
      // Picks the texts out of the whole answer, whatever its structure, in the order in which
      // they stand there: the newest comes first.
      return JSON.stringify(await lin.ask("message/getConversationMessages", newest)).match(/第\d条/g);
    };
    const told = () => lin.heard("network/change").map(({ isNetworkReachable }) => isNetworkReachable);
    await say("第1条");

    const bringBack = cause(organisation.file);
    // Two refusals in a row, yet the next check expects a single false: only a change of the state
    // is announced.
    expect([await say("第2条"), await say("第3条")]).toEqual([UNREACHABLE, UNREACHABLE]);
    expect([told(), await said()]).toEqual([[false], ["第1条"]]);
    const group = { userIds: ["20000002", "20000003"] as UserId[], conversationName: "" };
    expect((await lin.ask("conversation/createConversation", group)).message).toBe("网络不可用，请稍后再试");

    bringBack();
    // Nothing is sent in between, so the true has to come from the client's own attempts to
    // reconnect.
    await expect.poll(told, { timeout: 30_000 }).toEqual([false, true]);
    await say("第4条");
    // The second and third messages are missing for good: a refused message is not kept and stored
    // later.
    expect(await said()).toEqual(["第4条", "第1条"]);
  },
);

const replacements = {
  "put there after a while": async (file: string) => {
    renameSync(file, `${file}.away`);
    // Once the file is gone, the client moves its log into the file it still has open and cuts the
    // log to zero bytes. The copy arrives only after that.
    await expect.poll(() => statSync(`${file}-wal`).size, { timeout: 10_000 }).toBe(0);
    copyFileSync(`${file}.backup`, file);
  },
  "put there at once": async (file: string) => {
    renameSync(file, `${file}.away`);
    // Here nothing waits for the log, so the copy lands beside one that was written for the file
    // just moved away.
    copyFileSync(`${file}.backup`, file);
  },
  "renamed over it": async (file: string) => renameSync(`${file}.backup`, file),
};

test.each(Object.entries(replacements))(
  "an older copy of the organisation's file, %s, is only written after each client has restarted",
  async (_, replace) => {
    const organisation = createOrganisation();
    onTestFinished(organisation.close);
    const { file } = organisation;
    const [lin, chen] = [await organisation.signedIn("linxiaoyu"), await organisation.signedIn("chenzhiyuan")];
    const say = (client: Client, content: string) =>
      client.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] });
    // The copy is made before the messages below, so it lacks all of them. 200 messages of 300
    // characters with three bytes each come to 180,000 bytes of text, which pass through the log
    // after the copy was made.
    copyFileSync(file, `${file}.backup`);
    for (let count = 0; count < 200; count++) await say(lin, "话".repeat(300));

    await replace(file);
    for (const client of [lin, chen]) {
      await expect.poll(() => client.heard("storage/organisationReplaced").length, { timeout: 15_000 }).toBe(1);
      // Being told of the replacement does not make the client usable: the inode at the path
      // differs from the one it opened, so each change is refused before its work begins.
      expect((await say(client, "还没有")).code).toBe(UNREACHABLE);
    }

    // The clients restart one after the other. While the first already writes to the copy, the
    // second still has the former file open, and its stopping must not cost the copy this message.
    await lin.stop();
    const { messageId } = (await say(await organisation.signedIn("linxiaoyu"), "又有了")).data;
    await chen.stop();
    const other = await organisation.signedIn("chenzhiyuan");
    const newest = { conversationId, count: 1, firstMessageId: "0", isNew: false } as const;
    expect((await other.ask("message/getConversationMessages", newest)).data.messages).toMatchObject([{ messageId }]);
    const stored = openForReading(file);
    onTestFinished(stored.close);
    expect(isSound(stored)).toBe(true);
  },
  60_000,
);

test("a file that failed for a lost connection stays failed and can be sent again", async () => {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const lin = await organisation.signedIn("linxiaoyu");
  const path = join(organisation.folder, "大.bin");
  // 50 MiB, or 52,428,800 bytes, so that the sending is still under way when the organisation's
  // file disappears.
  const size = 50 * 1024 * 1024;
  writeFileSync(path, Buffer.alloc(size));
  const { data } = await lin.ask("message/sendMessage", { conversationId, file: { name: "大.bin", size, path } });
  const { messageId } = data;
  await new Promise((done) => setTimeout(done, 80)); // its thread is about to open the file
  const status = async () =>
    (await lin.ask("message/getMessages", { messageIds: [messageId] })).data.messages[0]?.sendStatus;

  const bringBack = troubles["moved away"](organisation.file);
  await expect.poll(() => lin.heard("message/sendFailed").length, { timeout: 20_000 }).toBe(1);
  expect(await status()).toBe("sendFail");
  // SQLite creates a missing database when it is opened for writing. An empty file at this path
  // would stand in the way of the real one.
  expect(existsSync(organisation.file)).toBe(false);

  bringBack();
  const stored = openForReading(organisation.file);
  onTestFinished(stored.close);
  // Read through a connection of its own, so it shows what has been stored and not what the client
  // merely remembers. The failure could not be written while the file was away and has to be
  // stored afterwards.
  const state = () => stored.row<{ state: string }>`SELECT state FROM messages WHERE id = ${messageId}`?.state;
  await expect.poll(state, { timeout: 10_000 }).toBe("failed");
  expect((await lin.ask("message/resendMessage", { messageId })).code).toBe(0);
  await expect.poll(status, { timeout: 20_000 }).toBe("sendOk");
});

test("somebody can sign out without a connection, and the next start does not sign them in", async () => {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const lin = await organisation.signedIn("linxiaoyu");
  const bringBack = troubles["moved away"](organisation.file);
  // The answer is a success although nothing can be written to the organisation's file at this
  // moment.
  expect((await lin.ask("profile/logout")).code).toBe(0);
  bringBack();
  expect((await lin.ask("profile/login", { loginType: "auto" })).code).not.toBe(0);
});
