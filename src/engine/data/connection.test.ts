import { renameSync } from "node:fs";
import { DatabaseSync } from "node:sqlite";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { UNREACHABLE } from "../answers.ts";
import { createOrganisation } from "../testing/client.ts";

const conversationId = "S:20000001_20000002" as ConversationId;

/** Each gives the way to bring it back. */
const troubles = {
  locked(file: string) {
    const other = new DatabaseSync(file, { timeout: 30_000 });
    other.exec("BEGIN IMMEDIATE");
    return () => other.close();
  },
  "moved away"(file: string) {
    renameSync(file, `${file}.away`);
    return () => renameSync(`${file}.away`, file);
  },
};

test.each(Object.entries(troubles))(
  "an organisation's file that is %s is a lost connection: it can be read, takes nothing, and comes back unasked",
  { timeout: 60_000 },
  async (_, cause) => {
    const organisation = createOrganisation();
    onTestFinished(organisation.close);
    const lin = await organisation.signedIn("linxiaoyu");
    const say = async (content: string) =>
      (await lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] })).code;
    const said = async () => {
      const newest = { conversationId, count: 5, firstMessageId: "0", isNew: false } as const;
      return JSON.stringify(await lin.ask("message/getConversationMessages", newest)).match(/第\d条/g);
    };
    const told = () => lin.heard("network/change").map(({ isNetworkReachable }) => isNetworkReachable);
    await say("第1条");

    const bringBack = cause(organisation.file);
    expect([await say("第2条"), await say("第3条")]).toEqual([UNREACHABLE, UNREACHABLE]);
    expect([told(), await said()]).toEqual([[false], ["第1条"]]);
    const group = { userIds: ["20000002", "20000003"] as UserId[], conversationName: "" };
    expect((await lin.ask("conversation/createConversation", group)).message).toBe("网络不可用，请稍后再试");

    bringBack();
    await expect.poll(told, { timeout: 30_000 }).toEqual([false, true]);
    await say("第4条");
    expect(await said()).toEqual(["第4条", "第1条"]);
  },
);

test("somebody can sign out without a connection, and the next start does not sign them in", async () => {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const lin = await organisation.signedIn("linxiaoyu");
  const bringBack = troubles["moved away"](organisation.file);
  expect((await lin.ask("profile/logout")).code).toBe(0);
  bringBack();
  expect((await lin.ask("profile/login", { loginType: "auto" })).code).not.toBe(0);
});
