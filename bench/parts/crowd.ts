import { copyFileSync, existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { addChats } from "../../scripts/makeChats.ts";
import { addCrowd } from "../../scripts/makeOrganisation.ts";
import { type Organisation, openOrganisation } from "../../src/engine/data/organisation.ts";

const CONVERSATIONS = 5000;
const MESSAGES = 50_000;

const folder = mkdtempSync(join(tmpdir(), "kelvo-crowd-"));
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
let copies = 0;

/** Turns on the watermark, because many organisations use one and everything has to be quick with it too. */
export function markMessages(organisation: Organisation): void {
  organisation.commit((change) => change.run`UPDATE policies SET value = 'true' WHERE key = 'IsOpenRoomWaterMark'`);
}

/**
 * The path of a new organisation's file in which linxiaoyu has 5,000 conversations: one with 50,000 messages, one with
 * 3,000 members, and `lines` messages in each of the others.
 */
export async function crowdedOrganisation(people = 5000, lines?: number): Promise<string> {
  const model = join(folder, `${people}-${lines}.db`);
  if (!existsSync(model)) {
    const organisation = openOrganisation(model);
    await addCrowd(organisation, people);
    addChats(organisation, "linxiaoyu", { conversations: CONVERSATIONS, messages: MESSAGES, lines });
    markMessages(organisation);
    organisation.close();
  }
  const file = join(folder, `copy-${++copies}.db`);
  copyFileSync(model, file);
  return file;
}

/** Waits for all rows. The first ones appear long before the others. */
export async function waitForWholeList(page: Page): Promise<void> {
  await page.waitForFunction((count) => {
    const row = document.querySelector("[role=option]");
    return row && row.closest(".scroller")!.scrollHeight >= count * row.clientHeight * 0.9;
  }, CONVERSATIONS);
}
