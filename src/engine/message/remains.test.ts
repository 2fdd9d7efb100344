import { mkdirSync, readdirSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import { openForReading } from "../data/database.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
afterAll(() => organisation.close());

const conversationId = "S:20000001_20000002" as ConversationId;
const film = { name: "film.bin", path: join(organisation.folder, "film.bin"), size: 80 * 1024 * 1024 };
const soon = (check: () => void) => vi.waitFor(check, { timeout: 60_000, interval: 1 });

async function killAndStart(client: Client): Promise<Client> {
  await client.stop();
  return organisation.signedIn("linxiaoyu");
}

function storedFilms(): string[] {
  const stored = openForReading(organisation.file);
  const ids = stored.rows<{ id: string }>`SELECT id FROM files WHERE name = ${film.name}`.map(({ id }) => id);
  stored.close();
  return ids;
}

test("a client killed during a transfer leaves no partial file, and sends it again", async () => {
  writeFileSync(film.path, "");
  truncateSync(film.path, film.size);
  let lin = await organisation.signedIn("linxiaoyu");
  const { messageId } = (await lin.ask("message/sendMessage", { conversationId, file: film })).data;
  await soon(() => expect(lin.heard("file/onUploadProgress")).not.toEqual([]));
  const isOfMessage = async (path: string) => (await lin.ask("utils/lookUpPath", { path })).data.isOfMessage;
  lin = await killAndStart(lin);
  await soon(() => expect(storedFilms()).toEqual([]));
  expect([await isOfMessage(film.path), await isOfMessage(organisation.file)]).toEqual([true, false]);

  await vi.waitFor(async () => expect((await lin.ask("message/resendMessage", { messageId })).code).toBe(0), 10_000);
  await soon(() => expect(lin.heard("message/sendEnd")).not.toEqual([]));
  const downloads = join(organisation.folder, "downloads");
  mkdirSync(downloads);
  const [fileId = ""] = storedFilms();
  lin.ask("message/downloadFile", {
    fileId,
    fileName: film.name,
    fileSize: film.size,
    saveFilePath: join(downloads, film.name),
  });
  await soon(() => expect(readdirSync(downloads)).not.toEqual([]));
  lin = await killAndStart(lin);
  expect(readdirSync(downloads).filter((name) => name !== film.name)).toEqual([]);
  expect(storedFilms()).toEqual([fileId]);
  expect(await isOfMessage(film.path)).toBe(true);
}, 120_000);
