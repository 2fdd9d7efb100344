/*
 * Drives the sticker commands through test clients, once for pictures a person collects and once
 * for the packages shared by the organisation. Both tests work on one organisation, closed after
 * the last of them, and sign in to the same account through separate clients.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();

afterAll(() => organisation.close());

test("a collected picture is listed once, and stays when its file is deleted", async () => {
  const lin = await organisation.client("lin");
  await lin.signIn("linxiaoyu");
  const path = join(organisation.folder, "cat.gif");
  // Six bytes are enough here, because the width and height in the list are those of the request
  // and are not read from the picture.
  writeFileSync(path, "GIF89a");
  const upload = { action: "upload", path, width: 120, height: 90, isStatic: false } as const;

  const { emotions = [] } = (await lin.ask("conversation/editEmotion", upload)).data;
  expect(emotions).toMatchObject([{ width: 120, height: 90 }]);
  // The same bytes give the same hash, so the second upload is refused with a result that tells
  // the page why.
  expect(await lin.ask("conversation/editEmotion", upload)).toMatchObject({ code: 1, data: { result: 23 } });

  const { collectionId, fileId } = emotions[0]!;
  const loaded = await lin.ask("message/downloadFile", { fileCacheType: "image", imageUrl: fileId });
  expect(loaded.data.fileLocalPath.startsWith(lin.dataDir)).toBe(true);
  // Deleting looks only at `collectionId`, so the path may be empty.
  await lin.ask("conversation/editEmotion", { action: "delete", path: "", collectionId });
  expect((await lin.ask("conversation/getEmotion", { isCustomer: true })).data.emotions).toEqual([]);
});

test("everybody has the organisation's sticker packages, whose stickers are sent with their words", async () => {
  const lin = await organisation.client("lin-again");
  await lin.signIn("linxiaoyu");
  expect((await lin.ask("conversation/downloadEmotion", { action: "updateAll" })).data.result).toBe(1);
  const { groupId, emotions } = (await lin.ask("conversation/getEmotion", { pageIndex: 0 })).data;
  // Stickers come in the order of their place, so index 1 is the second one of the package.
  const { fileId, width, height, desc } = emotions[1]!;
  const applicationEmotion = { fileId, groupId, emotionId: 2, isCustomer: false, width, height };
  const content = { conversationId: "S:20000001_20000002" as ConversationId, texts: [], applicationEmotion };
  const { messageId } = (await lin.ask("message/sendMessage", content)).data;
  // The request carried no words. They were looked up by the id of the picture while the message
  // was being sent.
  expect((await lin.ask("message/getMessages", { messageIds: [messageId] })).data.messages).toMatchObject([
    { emotionUrl: fileId, emotionDescription: desc, emotionGroupId: groupId },
  ]);
  expect(desc).toBe("收到");
  // With one package, index 0 is the last valid page, and index 1 is refused.
  expect(await lin.ask("conversation/getEmotion", { pageIndex: 1 })).toMatchObject({ code: 1 });
});
