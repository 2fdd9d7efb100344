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

/** Many organisations do: everything has to be quick with a watermark over it too. */
export function markMessages(organisation: Organisation): void {
  organisation.commit((change) => change.run`UPDATE policies SET value = 'true' WHERE key = 'IsOpenRoomWaterMark'`);
}

/**
 * An untouched file in which linxiaoyu has 5,000 conversations: one of 50,000 messages, one of 3,000 members. In the
 * others so many `lines` were said.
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

/** The first rows come long before the others. */
export async function waitForWholeList(page: Page): Promise<void> {
  await page.waitForFunction((count) => {
    const row = document.querySelector("[role=option]");
    return row && row.closest(".el-scrollbar__wrap")!.scrollHeight >= count * row.clientHeight * 0.9;
  }, CONVERSATIONS);
}
