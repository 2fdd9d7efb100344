import { expect, onTestFinished, test } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import { createOrganisation } from "../testing/client.ts";

const conversationId = "S:20000001_20000002" as ConversationId;

test("whoever goes in the middle of a sentence is not typing any more", async () => {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const lin = await organisation.signedIn("linxiaoyu");
  const chen = await organisation.signedIn("chenzhiyuan");

  await chen.ask("conversation/setTypingConversationStatus", { conversationId, conversationTypingStatus: 2 });
  await chen.ask("profile/logout");
  await lin.news();
  expect(lin.heard("conversation/memberTypingStatusDidChange").map(({ typeStatus }) => typeStatus)).toEqual([1, 0]);
});
