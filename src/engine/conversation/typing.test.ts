/*
 * Lets one client report typing and then fall silent or sign out, and checks that the other client
 * hears one beginning and one end.
 */
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const conversationId = "S:20000001_20000002" as ConversationId;

test.each<[string, (writer: Client) => unknown]>([
  ["goes in the middle of a sentence", (writer) => writer.ask("profile/logout")],
  ["leaves it at half a sentence", () => {}],
])("somebody who %s is no longer shown as typing", async (_, end) => {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const lin = await organisation.signedIn("linxiaoyu");
  const chen = await organisation.signedIn("chenzhiyuan");

  await chen.ask("conversation/setTypingConversationStatus", { conversationId, conversationTypingStatus: 2 });
  await end(chen);
  const told = () => lin.heard("conversation/memberTypingStatusDidChange").map(({ typeStatus }) => typeStatus);
  // The whole list is compared, so a repeated end would fail too. The silent case ends only after
  // the five seconds without a report, hence the long timeout.
  await expect.poll(told, { timeout: 20_000 }).toEqual([1, 0]);
});
