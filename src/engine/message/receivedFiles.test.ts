/*
 * Runs "message/removeReceivedFiles" through test clients and compares what remains on disk. In
 * the first test two accounts download into one folder, so a removal has to tell their files from
 * each other's and from files that nobody received. The second test covers pasted pictures, which
 * have no recorded owner and are spared only by a held name or an unsent message that contains
 * their path. Both tests share one organisation, which is closed after the last.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import type { FileContent, MessageRecord } from "../../bridge/message.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
afterAll(() => organisation.close());

test("signing out can delete the files that were received, and no others", async () => {
  const [lin, chen] = [await organisation.signedIn("linxiaoyu"), await organisation.signedIn("chenzhiyuan")];
  const shared = join(organisation.folder, "downloads/dezaziduze");
  const change = { operation: "modifyFileDownloadPath", fileDownloadPath: shared } as const;
  for (const client of [lin, chen]) await client.ask("profile/OperationGeneralSetting", change);
  mkdirSync(shared, { recursive: true });
  writeFileSync(join(shared, "my notes.txt"), "mine");

  // Sends a file from one client, downloads it with the other and returns the path it was saved
  // under. The folder is where the sender's original lies.
  const exchange = async (from: Client, to: Client, name: string, folder = organisation.folder) => {
    const path = join(folder, name);
    writeFileSync(path, name);
    const file = { name, path, size: name.length };
    const conversationId = "S:20000001_20000002" as ConversationId;
    const { data } = await from.ask("message/sendMessage", { conversationId, file });
    const isThis = ({ messageId }: MessageRecord) => messageId === data.messageId;
    const arrived = () => to.heard("message/receiveEnd").flatMap(({ messages }) => messages.filter(isThis));
    // The download needs the fileId from the receiver's own record, so the message must have
    // arrived first.
    await vi.waitFor(() => expect(arrived()).toHaveLength(1), 10_000);
    const { fileId } = arrived()[0] as FileContent;
    const asked = { fileId, messageId: data.messageId, fileName: name, fileSize: name.length };
    return (await to.ask("message/downloadFile", asked)).data.fileLocalPath;
  };
  await exchange(chen, lin, "to lin.txt");
  await exchange(lin, chen, "to chen.txt");
  // The original already occupies this name in the shared folder, so chen's download becomes "sent
  // from here(1).txt".
  await exchange(lin, chen, "sent from here.txt", shared);
  const filledIn = await exchange(chen, lin, "form.txt");
  // Nine bytes replace the eight of "form.txt", so the state noted at the download no longer
  // matches and the file is reported as left.
  writeFileSync(filledIn, "filled in");

  expect((await lin.ask("message/removeReceivedFiles", { heldPictures: [] })).data).toEqual({ left: [filledIn] });
  const others = ["my notes.txt", "sent from here(1).txt", "sent from here.txt", "to chen.txt"];
  expect(readdirSync(shared).sort()).toEqual(["form.txt", ...others]);
  // The edited form was received by lin, so chen's removal neither deletes nor reports it.
  expect((await chen.ask("message/removeReceivedFiles", { heldPictures: [] })).data).toEqual({ left: [] });
  expect(readdirSync(shared).sort()).toEqual(["form.txt", "my notes.txt", "sent from here.txt"]);
}, 60_000);

test("signing out can also delete pasted pictures, except those in drafts and unsent messages", async () => {
  const lin = await organisation.signedIn("zhouruotong");
  const folder = join(lin.dataDir, "screen_shot");
  const paths = ["sent", "draft", "unsent"].map((name) => join(folder, name, "图.png"));
  for (const path of paths) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, "");
  }
  const stored = openOrganisation(organisation.file);
  stored.commit((change) => {
    // Merged into message 1 by json_patch, which keeps its other fields. Together with the failed
    // state, this path is what protects the third picture.
    const content = JSON.stringify({ path: paths[2] });
    change.run`UPDATE messages SET state = 'failed', content = json_patch(content, ${content}) WHERE number = 1`;
  });
  stored.close();
  await lin.ask("message/removeReceivedFiles", { heldPictures: ["draft"] });
  expect(readdirSync(folder).sort()).toEqual(["draft", "unsent"]);
});
