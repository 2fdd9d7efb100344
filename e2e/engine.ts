import type { Page } from "playwright-core";
import type { ArgsOf, Command, ResultOf } from "../src/bridge/native.ts";
import type * as Helpers from "../src/bridge/pageHelpers.ts";
import type { WindowMessages } from "../src/bridge/windowMessages.ts";
import type { Client } from "../src/engine/testing/client.ts";

/** Functions that each page of the client has in its global scope. */
declare global {
  var ipcInvoke: typeof Helpers.ipcInvoke;
  var ipcInvokeSync: typeof Helpers.ipcInvokeSync;
  var ipcOn: typeof Helpers.ipcOn;
  var ipcOnce: typeof Helpers.ipcOnce;
  var ipcRemoveListener: typeof Helpers.ipcRemoveListener;
  var ipcSend: typeof Helpers.ipcSend;
}

/** A page of a client, or a colleague's client without windows. */
export type Asker = Page | Client;

/** Sends a command to the engine. In a page it takes the same way as the page's own commands. */
export function ask<Name extends Command>(asker: Asker, command: Name, args?: ArgsOf<Name>): Promise<ResultOf<Name>> {
  if ("ask" in asker) return asker.ask(command, args);
  return asker.evaluate(
    ([command, args]) =>
      new Promise<never>((resolve) => {
        const reply = `ipc-channel-main-2-renderer_${crypto.randomUUID()}` as const;
        ipcOnce(reply, (result) => resolve(result as never));
        ipcSend("ipc-channel-renderer-2-main", reply, command as never, args as never, 0);
      }),
    [command, args] as const,
  );
}

/** The arguments of all calls of this command so far. */
export const callsOf = async (page: Page, command: string) =>
  (await ask(page, "debug/listCalls", { command })).data.calls.map(({ args }) => args);

/** Records from now on the messages that the page gets under this name. `heard` returns them. */
export function listen(page: Page, name: keyof WindowMessages): Promise<void> {
  return page.evaluate((name) => {
    const messages: unknown[][] = [];
    Reflect.set(globalThis, `heard ${name}`, messages);
    ipcOn(name, (...args) => messages.push(args));
  }, name);
}

export function heard(page: Page, name: keyof WindowMessages): Promise<unknown[][]> {
  return page.evaluate((name) => Reflect.get(globalThis, `heard ${name}`), name);
}
