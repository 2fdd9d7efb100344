/** Messages with invalid content do not break a chat for other people. */
import { expect, onTestFinished, test } from "vitest";
import { ContentType } from "../src/common/codes/message.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { damagedContents, oddContents, writeUnchecked } from "../src/engine/testing/malformed.ts";
import { organisationIn } from "./app.ts";
import { CHEN, createGroup, field, listOf, messages, openChat, readUpTo } from "./chatting.ts";
import { signedIn } from "./situations.ts";

const textOf = (text: string) => JSON.stringify({ contentType: ContentType.TEXT, richMessage: [{ text }] });
const damaged = [...damagedContents, ["a million letters", textOf("字".repeat(1_000_000))]] as const;

test("messages that cannot be shown are rows that say so, and the chat still works", async () => {
  const { app, page } = await signedIn();
  const [chat, other] = [await createGroup(page, "留言"), await createGroup(page, "别处")];
  await openChat(page, chat);
  const organisation = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(organisation.close);
  const write = (stored: string) => writeUnchecked(organisation, { conversationId: chat, sender: CHEN, stored });
  const written = [...damaged, ...oddContents].map(([what, stored]) => ({
    what,
    id: write(stored),
    next: write(textOf(`其后：${what}`)),
  }));

  async function everythingStands() {
    const { what } = written.at(-1)!;
    await messages(page).getByText(`其后：${what}`, { exact: true }).waitFor();
    const words = await readUpTo(page, written[0]!.id);
    expect([...words.keys()]).toEqual(expect.arrayContaining(written.flatMap(({ id, next }) => [id, next])));
    for (const { what, id } of written.slice(0, damaged.length))
      expect([what, words.get(id)]).toEqual([what, expect.stringContaining("[此消息无法显示]")]);
    for (const { what, next } of written) expect(words.get(next)).toContain(what);
    expect(await listOf(page).evaluate((view) => view.scrollWidth - view.clientWidth)).toBe(0);
  }
  await everythingStands();
  await openChat(page, other);
  await field(page).fill("在别处");
  await openChat(page, chat);
  await page.getByRole("button", { name: "回到最新位置" }).click();
  await everythingStands();

  await field(page).fill("还在");
  await page.keyboard.press("Enter");
  await messages(page).getByText("还在", { exact: true }).waitFor();
});
