/** Helpers for calls between clients with windows and colleagues without. */
import type { Page } from "playwright-core";
import type { CallParams } from "../src/bridge/callWindows.ts";
import type { Invitation } from "../src/bridge/commands/calls.ts";
import type { Client } from "../src/engine/testing/client.ts";
import type { App } from "./app.ts";
import { open } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { pageWith } from "./invitations.ts";

export const callWindow = (app: App): Promise<Page> => pageWith(app, "main.call-window");

export const button = (call: Page, name: string) =>
  call.getByRole("main").getByRole("toolbar").getByRole("button", { name, exact: true });

/**
 * Waits until the page has closed. It exists for a moment longer than its window, and the next test step could take it
 * for that of the next call.
 */
export const hangUp = (call: Page) => Promise.all([call.waitForEvent("close"), button(call, "挂断").click()]);

/** Opens a call in the same way as the pages of the client. */
export async function call(app: App, params: CallParams): Promise<Page> {
  const id = await open(app.mainPage(), "showVoipWin", { params });
  await app.mainPage().evaluate((id) => ipcSend("setVoipWinId", id), id);
  return callWindow(app);
}

/** The last invitation to a call that this colleague has received. */
export function invitationOf(colleague: Client): Promise<Invitation> {
  return eventually(() => JSON.parse(colleague.heard("voip/invite").at(-1)!.data!));
}

export async function answer(colleague: Client, isOpenVideo = false): Promise<string> {
  const { roomId } = await invitationOf(colleague);
  await ask(colleague, "voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo });
  return roomId;
}

/** Waits until the duration of the call shows this many seconds or a little more, because a busy machine skips some. */
export async function talksFor(seconds: number, call: Page): Promise<void> {
  await eventually(async () => {
    const [, minutes, rest] = /(\d\d):(\d\d)/.exec(await call.getByRole("main").innerText()) ?? [];
    if (!(Number(minutes) * 60 + Number(rest) >= seconds)) throw new Error(`${minutes}:${rest}`);
  });
}
