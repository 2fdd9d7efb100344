/** Other programs can write the organisation's file. Their ids lead to nothing else, and spoil nothing for others. */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { type Change, openOrganisation } from "../data/organisation.ts";
import { createOrganisation } from "../testing/client.ts";
import { writeUnchecked } from "../testing/malformed.ts";
import { addFile } from "./files.ts";

/**
 * Lin is the person who asks, Chen the one whose rows are written to the file directly.
 */
const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
const TOGETHER = `S:${LIN}_${CHEN}` as ConversationId;
const organisation = createOrganisation();
/**
 * A second handle on the same file, for writing rows that the client's commands would not produce.
 */
const file = openOrganisation(organisation.file);
afterAll(() => {
  file.close();
  return organisation.close();
});

test("files and portraits whose id or type is a path are not written anywhere, and block no others", async () => {
  const lin = await organisation.signedIn("linxiaoyu");
  const home = join(lin.dataDir, "home");
  mkdirSync(home);
  const bytes = Buffer.from("bytes");
  // From `people/20000001/files`, three steps up reach the data folder, so this id would name the
  // `home` folder made above.
  const out = "../../../home";
  file.commit((change: Change) => {
    addFile(change, "a.txt", bytes, out);
    // Same name and bytes as the row before but an ordinary id, so only the id can explain a
    // different outcome.
    addFile(change, "a.txt", bytes, "usual!=!=:");
    change.run`INSERT INTO pictures (address, type, bytes) VALUES ('picture:out', 'png/../../home/b.txt', ${bytes})`;
    change.run`UPDATE people SET avatar = 'picture:out' WHERE id = ${CHEN}`;
  });
  const fetched = (imageUrl: string) =>
    lin.ask("message/downloadFile", { fileCacheType: "image", imageUrl, needThumbnail: false });
  expect((await fetched(out)).code).not.toBe(0);
  const place = (await fetched("usual!=!=:")).data.fileLocalPath;
  expect(place).toBe(join(lin.dataDir, "people", LIN, "files", "usual!=!=:", "a.txt"));

  // Now a file does exist where `out` would lead. The cache lookup has to answer with an empty
  // path all the same.
  writeFileSync(join(home, "a.txt"), "mine");
  const files = [out, "usual!=!=:"].map((imageUrl) => ({
    fileCacheType: "image" as const,
    imageUrl,
    needThumbnail: false,
  }));
  const cached = await lin.ask("message/getCachedFile", { files });
  expect(cached.data.files?.map(({ path }) => path)).toEqual(["", place]);
  // The portrait with the odd type belongs to Chen, whose profile must still be answered.
  expect((await lin.ask("profile/getUser", { userId: CHEN })).code).toBe(0);
  expect(existsSync(join(home, "b.txt"))).toBe(false);
});

test("a card whose texts name functions of the engine cannot replace those", async () => {
  const lin = await organisation.signedIn("linxiaoyu");
  // Followed as property paths, these keys lead from the card to `Object.keys` and from its button
  // list to `Array.prototype.map`.
  const wording = { "constructor.keys": { text: "x" }, "buttons.constructor.prototype.map": { text: "x" } };
  const stored = JSON.stringify({ contentType: 525, title: "x", buttons: [{ name: "y" }], menus: [], wording });
  const id = writeUnchecked(file, { conversationId: TOGETHER, sender: CHEN, stored });
  // Read twice, because a function replaced during the first reading might only fail in the
  // second.
  for (let time = 0; time < 2; time++) {
    const { code, data } = await lin.ask("message/getMessages", { messageIds: [id] });
    expect([code, JSON.stringify(data).includes(id)]).toEqual([0, true]);
  }
});
