/*
 * Checks that stored words come back as the text of a voice message, and which sound files a page
 * may have by their path. One signed-in client serves all the tests, and files are written
 * straight into or beside its data folder.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { roomOf } from "../conversation/rooms.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { post } from "./posting.ts";
import { contentWritten } from "./written.ts";

const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
const organisation = createOrganisation();
let lin: Client;
beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
});
afterAll(() => organisation.close());

test("a sample voice message can be turned into text, another one cannot", async () => {
  // Opened directly, so that messages from the other person can be posted without signing that
  // person in.
  const file = openOrganisation(organisation.file);
  const room = roomOf("S:20000001_20000002" as ConversationId, LIN);
  // The first message is written with its words. The second names a file that has no words stored
  // beside it, so its conversion must be refused.
  const ids = file.commit((change) =>
    [
      contentWritten(change, "!voice 会议室改到 B302，带上电脑", []),
      { contentType: ContentType.VOICE, voiceTime: 1, url: "a", fileId: "a" } as const,
    ].map((content) => post(change, { room, sender: CHEN, content, session: undefined })),
  );
  file.close();
  const answers = await Promise.all(ids.map((serverId) => lin.ask("conversation/convertVoice2Text", { serverId })));
  expect(answers).toMatchObject([{ code: 0, data: { result: "会议室改到 B302，带上电脑" } }, { code: 1 }]);
});

// Each row gives a title, a path relative to the client's data folder, the content and the
// expected code. The first and last rows have the same bytes, so only the place of the file makes
// the difference.
test.each([
  ["a sound", "people/a.wav", "RIFF\0\0\0\0WAVEfmt ", 0],
  ["what no browser plays", "people/a.amr", "#!AMR\n............", 1],
  ["a file of somebody else", "../a.wav", "RIFF\0\0\0\0WAVEfmt ", 1],
])("pages can get %s: %s", async (_, name, content, code) => {
  const path = join(lin.dataDir, name);
  // The folder must exist before the file is written, and the file before the command resolves its
  // real path.
  mkdirSync(join(lin.dataDir, "people"), { recursive: true });
  writeFileSync(path, content);
  expect(await lin.ask("message/decodeVoice", { saveFilePath: path })).toMatchObject({ code });
});
