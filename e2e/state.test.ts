import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { WITH_RESERVE } from "./app.ts";
import { open, pageOf, stateOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";

/** What the main window does by the clock or when it loses the focus, and what any page logs. */
const UNRELATED = /^(debug|statistic|setting)\/|active/i;

async function startWithReserve() {
  const { app, page: main } = await signedIn(WITH_RESERVE);
  const reserve = await eventually(() => {
    const page = app.pages().find((page) => page.url().endsWith("#/new"));
    if (!page) throw new Error("No window waits");
    return page;
  });
  await reserve.getByRole("toolbar").waitFor({ state: "attached" });
  await eventually(async () =>
    expect(await main.evaluate(() => ipcInvoke("get_global_attribute", "CHANNEL_DATA"))).toBeTruthy(),
  );
  return { app, main, reserve };
}

const knowsThePerson = (page: Page) =>
  eventually(async () =>
    expect(await stateOf(page)).toMatchObject({
      User: { currUserInfo: { userId: "20000001" } },
      Message: {
        conversations: expect.arrayContaining([expect.objectContaining({ conversationId: "S:20000001_20000002" })]),
      },
    }),
  );

test("a window knows the main window's state without asking the engine", async () => {
  const { app, main } = await startWithReserve();
  const calls = async () =>
    (await ask(main, "debug/listCalls")).data.calls.map(({ command }) => command).filter((one) => !UNRELATED.test(one));
  // Until the main window has everything that it asks for itself.
  const before = await eventually(async () => {
    const known = await calls();
    await sleep(2000);
    expect(await calls()).toEqual(known);
    return known;
  });

  await open(main, "showHistoryWin");
  await knowsThePerson(await pageOf(app, "消息管理器"));
  expect((await calls()).slice(before.length)).toEqual([]);
});

test("the very first window knows it too, although the main window hangs by then", async () => {
  const { app, main, reserve } = await startWithReserve();
  main.evaluate("for (;;);").catch(() => {}); // until the client ends
  await open(reserve, "showSettingWin");
  await knowsThePerson(await pageOf(app, "设置"));
  await app.quit();
});
