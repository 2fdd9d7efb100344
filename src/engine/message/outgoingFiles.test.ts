/*
 * Checks that the client uses a path from the organisation's file only if it noted that path for
 * the same conversation when the person sent it. The tests send files through ordinary commands,
 * then change the stored messages over a second connection, as another program could, and look at
 * what the client still sends, shows or opens. They share one organisation, but each signs in a
 * different person.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation, startClient } from "../testing/client.ts";

const organisation = createOrganisation();
afterAll(() => organisation.close());

const conversationId = "S:20000001_20000002" as ConversationId;
const PATIENCE = { timeout: 10_000 };
const inFolder = (name: string) => join(organisation.folder, name);

/**
 * Sends a picture that does not exist yet and waits until this has failed. Only the latest failure
 * is compared, so calls for one client have to run one after another.
 */
async function sendMissing(client: Client, path: string): Promise<MessageId> {
  const { data } = await client.ask("message/sendMessage", { conversationId, image: { path, width: 3, height: 2 } });
  await vi.waitFor(
    () => expect(client.heard("message/sendFailed").at(-1)?.messages[0]?.messageId).toBe(data.messageId),
    PATIENCE,
  );
  return data.messageId;
}

test("sending a failed message again uses only the file that the person had chosen", async () => {
  const lin = await organisation.signedIn("linxiaoyu");
  const again = async (messageId: MessageId) => (await lin.ask("message/resendMessage", { messageId })).code;
  const own = await sendMissing(lin, inFolder("own.png"));
  const forged = await sendMissing(lin, inFolder("forged.png"));
  // The files appear only after both messages have failed. From now on a missing file can no
  // longer be the reason for a refusal.
  for (const name of ["own.png", "secret.txt"]) writeFileSync(inFolder(name), name);
  const stored = openOrganisation(organisation.file);
  // The client has noted forged.png for this message, but the stored path now names secret.txt.
  stored.commit(
    (change) => change.run`
      UPDATE messages SET content = json_set(content, '$.path', ${inFolder("secret.txt")}) WHERE id = ${forged}`,
  );
  expect(await again(forged)).not.toBe(0);
  expect(await again(own)).toBe(0);
  // The comparison gives 0 for the forged message and 1 for the own one, so the forged one comes
  // first.
  const states = () => stored.rows`SELECT state FROM messages WHERE id IN (${own}, ${forged}) ORDER BY id = ${own}`;
  await vi.waitFor(() => expect(states()).toEqual([{ state: "failed" }, { state: "sent" }]), PATIENCE);
  stored.close();
});

test("of messages in one's own name, only files that were sent from here to the same chat can be opened or copied", async () => {
  const ruotong = await organisation.signedIn("zhouruotong");
  const [own, elsewhere, secret] = [inFolder("own.txt"), inFolder("elsewhere.txt"), inFolder("secret.txt")];
  for (const path of [own, elsewhere]) writeFileSync(path, "text");
  const userIds = ["20000001", "20000002"] as UserId[];
  const group = await ruotong.ask("conversation/createConversation", { userIds, conversationName: "合同" });
  const send = async (path: string, to: ConversationId) => {
    const file = { name: "合同.pdf", path, size: 4 };
    return (await ruotong.ask("message/sendMessage", { conversationId: to, file })).data.messageId;
  };
  const chat = "S:20000001_20000003" as ConversationId;
  // Three messages with the same file go to the chat, and a fourth with another file goes to the
  // group. The order of `ids` is the order of the expected paths below.
  const ids = [await send(own, chat), await send(own, chat), await send(own, chat)];
  ids.push(await send(elsewhere, group.data.conversationId));
  const found = async () => (await ruotong.ask("message/getMessages", { messageIds: ids })).data.messages;
  const states = async () => (await found()).map(({ sendStatus }) => sendStatus);
  await vi.waitFor(async () => expect(await states()).toEqual(ids.map(() => "sendOk")), PATIENCE);

  const stored = openOrganisation(organisation.file);
  // The url and the file id are emptied too, so that the path is all that names the file.
  const forge = (id: MessageId, state: string, path: string) =>
    stored.commit(
      (change) => change.run`
        UPDATE messages SET state = ${state}, content = json_set(content, '$.path', ${path}, '$.url', '', '$.fileId', '')
        WHERE id = ${id}`,
    );
  // This path was never sent from here. The next one was, but only to the group, so it must not
  // count in this chat.
  forge(ids[1]!, "failed", secret);
  forge(ids[2]!, "sent", elsewhere);
  stored.close();
  const paths = (await found()).map((message) => "path" in message && message.path);
  // The untouched messages keep their paths, and both forged ones lose theirs, whatever their
  // state says.
  expect(paths).toEqual([own, "", "", elsewhere]);
  const mayOpen = async (path: string) => (await ruotong.ask("utils/lookUpPath", { path })).data.isOfMessage;
  expect([await mayOpen(own), await mayOpen(secret)]).toEqual([true, false]);
});

test("nobody else decides which file is sent, shown in a record or kept as a favourite", async () => {
  const wenbo = await organisation.signedIn("xuwenbo");
  const [own, secret] = [inFolder("plan.txt"), inFolder("key.txt")];
  for (const path of [own, secret]) writeFileSync(path, path);
  const chat = "S:20000001_20000005" as ConversationId;
  const file = { name: "plan.txt", path: own, size: 4 };
  const send = async () => (await wenbo.ask("message/sendMessage", { conversationId: chat, file })).data.messageId;
  const stateOf = async (messageId: MessageId) =>
    (await wenbo.ask("message/getMessages", { messageIds: [messageId] })).data.messages[0]?.sendStatus;
  const messageId = await send();
  await vi.waitFor(async () => expect(await stateOf(messageId)).toBe("sendOk"), PATIENCE);
  await wenbo.ask("conversation/collectMessages", { messageIds: [messageId] });

  const stored = openOrganisation(organisation.file);
  onTestFinished(stored.close);
  stored.commit((change) => {
    change.run`UPDATE favourites SET messages = json_set(messages, '$[0].path', ${secret}, '$[0].fileId', '')`;
    // An entry of a record that names the other file and has neither id nor url.
    const inside = JSON.stringify({ type: 3, name: "plan.txt", path: secret, fileId: "", url: "" });
    // Turns the message that was sent into a record with this entry. The name has to survive
    // below, while the path has to come back empty.
    change.run`
      UPDATE messages SET kind = 4, content = json_object('contentType', 4, 'forwardMessage',
        json_object('title', 'a', 'count', 1, 'isShareHistory', json('false'), 'messages', json_array(json(${inside}))))
      WHERE id = ${messageId}`;
  });
  const { data } = await wenbo.ask("message/getMessages", { messageIds: [messageId] });
  expect(data.messages).toMatchObject([{ forwardMessage: { messages: [{ name: "plan.txt", path: "" }] } }]);
  const kept = await wenbo.ask("conversation/fetchCollections", { time: 0 });
  expect(kept.data.collections).toMatchObject([{ messages: [{ name: "plan.txt", path: "" }] }]);

  // Waits up to 30 seconds for a lock, as the client writes to the same file.
  const other = new DatabaseSync(organisation.file, { timeout: 30_000 });
  // The trigger runs as part of the insert, so whoever reads the stored message finds the swapped
  // path. The client has noted only plan.txt for this chat, and sending has to fail.
  other.exec(`CREATE TRIGGER swap AFTER INSERT ON messages WHEN new.state = 'sending' BEGIN
    UPDATE messages SET content = json_set(content, '$.path', '${secret}') WHERE id = new.id; END`);
  // The organisation is shared, so a trigger left behind would also change what the next test
  // sends.
  onTestFinished(() => {
    other.exec("DROP TRIGGER swap");
    other.close();
  });
  const swapped = await send();
  await vi.waitFor(async () => expect(await stateOf(swapped)).toBe("sendFail"), PATIENCE);
});

test("messages that had failed before an update can be sent again", async () => {
  const before = await organisation.signedIn("chenzhiyuan");
  const old = await sendMissing(before, inFolder("old.png"));
  const broken = await sendMissing(before, inFolder("broken.png"));
  const stored = openOrganisation(organisation.file);
  // This content is not valid JSON. `noteEarlierFiles` has to pass over it, because an error there
  // would keep the client from starting.
  stored.commit((change) => change.run`UPDATE messages SET content = '{' WHERE id = ${broken}`);
  const updatedDir = mkdtempSync(inFolder("updated-"));
  const workOn = (file: string, work: string) => {
    const store = new DatabaseSync(file);
    store.exec(work);
    store.close();
  };
  const copy = join(updatedDir, "engine.db");
  // `VACUUM INTO` writes a complete copy of the database, although the first client still has it
  // open.
  workOn(join(before.dataDir, "engine.db"), `VACUUM INTO '${copy}'`);
  // Brings the copy into the state before the update: no path is noted, and the fact that makes
  // `noteEarlierFiles` run is set.
  workOn(copy, "DELETE FROM outgoing_files; INSERT INTO facts VALUES ('', 'hasUnnotedFiles', 'true')");

  // The start itself is part of the test, as the broken message is still there. It also notes
  // old.png from the failed message.
  const updated = await startClient(updatedDir, organisation.file);
  onTestFinished(updated.stop);
  stored.commit((change) => change.run`DELETE FROM messages WHERE id = ${broken}`);
  stored.close();
  await updated.signIn("chenzhiyuan");
  // The file exists now, so sending again depends only on whether its path was noted at the start.
  writeFileSync(inFolder("old.png"), "old");
  expect(await updated.ask("message/resendMessage", { messageId: old })).toMatchObject({ code: 0 });
});
