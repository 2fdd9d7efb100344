import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Figure } from "../scripts/bench.ts";
import type { UserId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import type { RoomId } from "../src/engine/conversation/rooms.ts";
import { tellRoom } from "../src/engine/conversation/seats.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { openLongChat, typeLetters } from "./typing.ts";

const MESSAGES = 10_000;
const LASTS_MS = 10_000;

/**
 * The longest time from a key press to the painted letter while colleagues write 10,000 messages into the open chat.
 */
export default async function flood(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-flood-"));
  const { app, page } = await openLongChat(folder);
  await typeLetters(page, 30); // the first letters compile the page's code
  const organisation = openOrganisation(join(folder, "organisation.db"));

  let isOver = false;
  const written = writeMessages(organisation).then(async () => {
    const writtenAt = performance.now();
    await page.locator("[role=log] article").getByText(textOf(MESSAGES), { exact: true }).waitFor();
    isOver = true;
    return performance.now() - writtenAt;
  });
  const times: number[] = [];
  while (!isOver) times.push(...(await typeLetters(page, 10)).map(({ whole }) => whole));
  const behind = await written;

  organisation.close();
  await app.quit();
  rmSync(folder, { recursive: true, force: true });
  return [
    { figure: "longest", value: Math.max(...times), unit: "ms" },
    { figure: "behind", value: behind, unit: "ms" },
  ];
}

const textOf = (number: number) => `第 ${number} 条：机房的温度已经恢复正常，值班的同事辛苦了`;

export async function writeMessages(organisation: Organisation): Promise<void> {
  const { room } = organisation.row<{ room: RoomId }>`SELECT id AS room FROM rooms WHERE name = '五万条消息'`!;
  const people = organisation.rows<{ person: UserId }>`
    SELECT person FROM seats JOIN people ON people.id = person WHERE room = ${room} AND account <> 'linxiaoyu'`;
  const began = performance.now();
  for (let written = 0; written < MESSAGES; await sleep(5)) {
    const due = Math.min(MESSAGES, Math.floor(((performance.now() - began) / LASTS_MS) * MESSAGES));
    organisation.commit((change) => {
      while (written < due) {
        written += 1;
        const content = { contentType: ContentType.TEXT, richMessage: [{ text: textOf(written) }] };
        const sender = people[written % people.length]!.person;
        post(change, { room, sender, content, session: `of ${sender}` });
        tellRoom(change, room);
      }
    });
  }
}
