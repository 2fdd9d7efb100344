import { mkdtempSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationId, MessageId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation, startClient } from "../testing/client.ts";

const organisation = createOrganisation();
afterAll(() => organisation.close());

const conversationId = "S:20000001_20000002" as ConversationId;
const PATIENCE = { timeout: 10_000 };
const inFolder = (name: string) => join(organisation.folder, name);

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
  for (const name of ["own.png", "secret.txt"]) writeFileSync(inFolder(name), name);
  const stored = openOrganisation(organisation.file);
  stored.commit(
    (change) => change.run`
      UPDATE messages SET content = json_set(content, '$.path', ${inFolder("secret.txt")}) WHERE id = ${forged}`,
  );
  expect(await again(forged)).not.toBe(0);
  expect(await again(own)).toBe(0);
  const states = () => stored.rows`SELECT state FROM messages WHERE id IN (${own}, ${forged}) ORDER BY id = ${own}`;
  await vi.waitFor(() => expect(states()).toEqual([{ state: "failed" }, { state: "sent" }]), PATIENCE);
  stored.close();
});

test("messages that had failed before an update can be sent again", async () => {
  const before = await organisation.signedIn("chenzhiyuan");
  const old = await sendMissing(before, inFolder("old.png"));
  const broken = await sendMissing(before, inFolder("broken.png"));
  const stored = openOrganisation(organisation.file);
  stored.commit((change) => change.run`UPDATE messages SET content = '{' WHERE id = ${broken}`);
  const updatedDir = mkdtempSync(inFolder("updated-"));
  const workOn = (file: string, work: string) => {
    const store = new DatabaseSync(file);
    store.exec(work);
    store.close();
  };
  const copy = join(updatedDir, "engine.db");
  workOn(join(before.dataDir, "engine.db"), `VACUUM INTO '${copy}'`);
  workOn(copy, "DELETE FROM outgoing_files; INSERT INTO facts VALUES ('', 'hasUnnotedFiles', 'true')");

  const updated = await startClient(updatedDir, organisation.file);
  onTestFinished(updated.stop);
  stored.commit((change) => change.run`DELETE FROM messages WHERE id = ${broken}`);
  stored.close();
  await updated.signIn("chenzhiyuan");
  writeFileSync(inFolder("old.png"), "old");
  expect(await updated.ask("message/resendMessage", { messageId: old })).toMatchObject({ code: 0 });
});
