/** Repeats what two colleagues do all day. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../../e2e/app.ts";
import { field, listOf, messages, TOGETHER } from "../../e2e/chatting.ts";
import { open } from "../../e2e/childWindows.ts";
import { tab } from "../../e2e/frame.ts";
import { click, press } from "../../e2e/input.ts";
import { paste, pickFace, SCREENSHOT } from "../../e2e/writing.ts";
import type { ConversationId } from "../../src/bridge/ids.ts";
import { WindowType } from "../../src/common/windowConfig.ts";
import type { Client } from "../../src/engine/testing/client.ts";

export interface Scene {
  app: App;
  page: Page;
  colleague: Client;
  /** The number of the round, so that each round differs a little. */
  round: number;
  /** Waits as long as a person would, or shorter in a quick run. */
  pause(ms: number): Promise<void>;
}

const LONG_CHAT = "R:11000000000000000000" as ConversationId;
const PROJECT = "R:10000000000000000000" as ConversationId;
/** A chat in which nobody writes, so that it always looks the same. */
const QUIET_CHAT = "R:11000000000000000001" as ConversationId;

/**
 * Only options whose id begins with R: or S: count as chats; any other option on the page is left
 * out.
 */
const rows = (page: Page) => page.locator("[role=option]:is([id^='R:'], [id^='S:'])");

/**
 * The chat must be in the list and hold at least one message, because the last step waits for one
 * to be visible.
 */
async function openChat(page: Page, id: ConversationId): Promise<void> {
  await page.locator(`[role=option][id="${id}"]`).click();
  await messages(page).first().waitFor();
}

/**
 * Three messages arrive with a pause after each. In rounds 4, 8, 12 and so on, each is revoked
 * after its pause, so the page first has time to show it.
 */
async function hear({ colleague, round, pause }: Scene, conversationId: ConversationId): Promise<void> {
  for (const content of [`第 ${round} 轮的数据已经更新`, `见 https://oa.qinghe.example/${round}`, "收到请回复"]) {
    const sent = await colleague.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] });
    // A refusal comes back as a code, so it is turned into an error here. The caller's loop
    // reports that and goes on with the next activity.
    if (sent.code !== 0) throw new Error(`The colleague cannot write: ${sent.code}`);
    await pause(700);
    if (round % 4 === 0) await colleague.ask("message/revokeMessage", { messageId: sent.data.messageId });
  }
}

async function write({ page, pause }: Scene, text: string): Promise<void> {
  await field(page).click();
  // Each letter is a separate input: the 19 letters of "ok, round 7 is fine" take about 2.3
  // seconds at normal speed.
  for (const letter of text) {
    await page.keyboard.type(letter);
    await pause(120);
  }
}

async function openAndClose({ page, pause }: Scene, operation: string, kind: WindowType): Promise<void> {
  await open(page, operation);
  await pause(1500);
  // The function runs inside the page and cannot see variables of this process, so the kind is
  // handed over as an argument.
  await page.evaluate((kind) => ipcInvoke("invoke_window_manager", { closeWin: [kind] }), kind);
}

export const DOINGS: Record<string, (scene: Scene) => Promise<void>> = {
  async talk(scene) {
    const { page, round } = scene;
    await openChat(page, TOGETHER);
    await hear(scene, TOGETHER);
    await write(scene, `ok, round ${round} is fine`);
    await pickFace(page);
    await page.keyboard.press("Enter");
    if (round % 5 === 0) {
      await paste(page, SCREENSHOT);
      // Enter must wait until the picture is in the field, or the message could go out without it.
      await field(page).locator("img").waitFor();
      await page.keyboard.press("Enter");
    }
  },

  // Leaves unsent text in one chat, lets messages arrive there while another chat is open, then
  // returns, types on and sends.
  async draft(scene) {
    await openChat(scene.page, PROJECT);
    await write(scene, "later @");
    await scene.page.keyboard.press("Escape");
    await openChat(scene.page, TOGETHER);
    await hear(scene, PROJECT);
    await openChat(scene.page, PROJECT);
    await write(scene, " done");
    await scene.page.keyboard.press("Enter");
  },

  async switch({ page, round, pause }) {
    for (let turn = 0; turn < 6; turn++) {
      // The start moves on by one each round and wraps at the end: with 10 rows, round 7 clicks 7,
      // 8, 9, 0, 1, 2. Rows are counted anew each turn.
      await rows(page)
        .nth((round + turn) % (await rows(page).count()))
        .click();
      await pause(900);
    }
    await rows(page).first().hover();
    // The wheel acts on whatever is under the mouse, hence the hover before it. The huge distance
    // brings the list back to its top.
    await page.mouse.wheel(0, -100_000);
  },

  async readBack({ page, pause }) {
    await openChat(page, LONG_CHAT);
    await listOf(page).hover();
    // Six steps go back 5400 pixels in all; the last returns to the newest messages.
    for (const pixels of [-900, -900, -900, -900, -900, -900, 100_000]) {
      await page.mouse.wheel(0, pixels);
      await pause(400);
    }
  },

  async windows(scene) {
    if (scene.round % 2) await openAndClose(scene, "showAboutWin", WindowType.about);
    else await openAndClose(scene, "showNetworkSettingWin", WindowType.networkSetting);
  },

  async menu({ page, pause }) {
    const row = (await rows(page).first().boundingBox())!;
    const { x, y } = await page.evaluate(() => ({ x: screenX, y: screenY }));
    // The row's position is relative to the page, but this click takes a point on the screen, so
    // the window's own position is added.
    await click({ x: x + row.x + 100, y: y + row.y + 20 }, 3);
    await pause(1000);
    // Haste does not shorten this wait: at haste 10 the pause above lasts 100 ms, and Escape still
    // comes no sooner than 400 ms after the click.
    await sleep(300);
    await press("Escape");
  },

  async tabs({ page, pause }) {
    await tab(page, "通讯录").click();
    await pause(1000);
    // The other activities click in the list of chats, so this one has to end on its tab.
    await tab(page, "消息").click();
  },
};

/** Shows the same page before each measurement, because the figures depend on it. */
export async function comeToRest(page: Page): Promise<void> {
  await openChat(page, QUIET_CHAT);
  await field(page).click();
}
