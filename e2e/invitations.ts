/** Helpers for calls between a client with windows and colleagues without. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { VoipMember } from "../src/bridge/commands/calls.ts";
import type { UserId } from "../src/bridge/ids.ts";
import type { Organisation } from "../src/engine/data/organisation.ts";
import type { Client } from "../src/engine/testing/client.ts";
import type { App } from "./app.ts";
import { CHEN, LIN, TOGETHER } from "./chatting.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";

/** A name for Chen with markup that would run a script if it were not escaped. */
export const HOSTILE = `<img src=x onerror="document.title='broken'">`;
export const withHostileName = {
  change: (organisation: Organisation) =>
    organisation.commit((change) => change.run`UPDATE people SET name = ${HOSTILE} WHERE id = ${CHEN}`),
};

/** Starts a call and returns its room. */
export async function call(
  by: Client,
  { isVideo = false, userIds = [LIN, CHEN], conversationId = TOGETHER } = {},
): Promise<string> {
  const asked = { conversationId, userIds, voipType: isVideo ? 1 : 0, roomId: 0 } as const;
  const { code, roomId } = await by.ask("voip/createVoipRoom", asked);
  if (!roomId) throw new Error(`Nobody is called: ${code}`);
  return roomId;
}

/**
 * Somebody rings and gives up at once, while the client is about to open the window for that. The window asks once more
 * whether it still rings, and closes.
 */
export async function ringInVain(app: App, ring: () => unknown, giveUp: (roomId: string) => unknown): Promise<void> {
  const page = app.mainPage();
  // Windows in reserve show nothing yet. They come and go at times of their own.
  const showing = async () => {
    const entries = app.pages().map((page) => page.evaluate(() => "windowEntry" in sessionStorage).catch(() => false));
    return (await Promise.all(entries)).filter(Boolean).length;
  };
  const windows = await showing();
  const before = (await callsOf(page, "voip/getCurrentRoom")).length;
  const questions = async () => (await callsOf(page, "voip/getCurrentRoom")).slice(before);
  await ask(page, "debug/disturb", { command: "profile/getUser", delayMs: 2000 });
  await ring();
  await expect.poll(questions).toHaveLength(1);
  const [{ roomId }] = (await questions()) as [{ roomId: string }];
  await giveUp(roomId);
  await expect.poll(questions).toEqual([{ roomId }, { roomId }]);
  await expect.poll(showing).toBe(windows);
}

/** The window of an incoming call. */
export const invitationIn = (app: App): Promise<Page> => pageWith(app, "[role=alertdialog]");
export const hasInvitation = async (app: App) => (await pagesWith(app, "[role=alertdialog]")).length > 0;

export function pageWith(app: App, selector: string): Promise<Page> {
  return eventually(async () => {
    const [page] = await pagesWith(app, selector);
    if (!page) throw new Error(`No window shows ${selector}`);
    return page;
  });
}

async function pagesWith(app: App, selector: string): Promise<Page[]> {
  const shown = (page: Page) =>
    page
      .locator(selector)
      .isVisible()
      .catch(() => false); // the window may have closed
  const pages = app.pages();
  const isShown = await Promise.all(pages.map(shown));
  return pages.filter((_, at) => isShown[at]);
}

/** Waits until a member of the room has these properties in this colleague's client. */
export function memberIn(room: string, by: Client, userId: UserId, wanted: Partial<VoipMember>): Promise<void> {
  return eventually(async () => {
    const { memberList } = await by.ask("voip/getCurrentRoom", { roomId: room });
    const member = memberList?.find((member) => member.userId === userId);
    for (const [field, value] of Object.entries(wanted)) {
      if (!member || Reflect.get(member, field) !== value) throw new Error(`${userId} is ${JSON.stringify(member)}`);
    }
  });
}
