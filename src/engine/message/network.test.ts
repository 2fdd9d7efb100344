/*
 * Checks that a message carries the network status of its first sender. Chen sends a picture with
 * status 1, and Lin, whose own status is 2, receives and forwards it. Both copies have to show 1.
 * The last step checks where Chen's client puts the picture when it is downloaded.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import type { PictureContent } from "../../bridge/message.ts";
import { openOrganisation } from "../data/organisation.ts";
import { policy } from "../profile/policies.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const conversationId = "S:20000001_20000002" as ConversationId;
afterAll(() => organisation.close());

test("a message keeps the network from which it was sent, also when it is forwarded", async () => {
  const [lin, chen] = [await organisation.signedIn("linxiaoyu"), await organisation.signedIn("chenzhiyuan")];
  const stored = openOrganisation(organisation.file);
  stored.commit((change) => change.run`UPDATE policies SET value = '1' WHERE key = 'netStatus'`);
  // Lin reports the very address that the policy holds, and this gives her status 2 below.
  const ipport = { inner: policy(stored, "inner") };
  stored.close();
  await lin.ask("profile/getAgency", { useIPPort: true, ipport });
  expect((await lin.ask("restricted/getNetStatus")).data.netStatus).toBe(2);

  const path = join(organisation.folder, "图.png");
  writeFileSync(path, "pixels");
  const sent = await chen.ask("message/sendMessage", { conversationId, image: { path, width: 1, height: 1 } });
  // Until the event arrives, reading `messages` of undefined throws, and `waitFor` tries again for
  // up to 10 seconds.
  const received = await vi.waitFor(() => lin.heard("message/receiveEnd")[0]!.messages[0]!, 10_000);
  const passedOn = await lin.ask("message/forwardMessage", { targetConversationId: conversationId, ...sent.data });
  // If forwarding took the status of the person who forwards, the second value would be 2.
  expect([received.netStatus, passedOn.data.messages[0]?.netStatus]).toEqual([1, 1]);

  // The sender's own file is in a folder that pages cannot read.
  const asked = { fileCacheType: "image", imageUrl: (received as PictureContent).url } as const;
  expect((await chen.ask("message/downloadFile", asked)).data.fileLocalPath).toContain(chen.dataDir);
}, 60_000);
