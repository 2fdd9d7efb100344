import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { WITH_RESERVE } from "./app.ts";
import { open, pageOf, stateOf } from "./childWindows.ts";
import { callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";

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

test("a new window has the main window's conversations without asking the engine for them", async () => {
  const { app, main } = await startWithReserve();
  const asked = () => callsOf(main, "conversation/getConversations");
  // Waits until the main window has finished its own requests.
  const before = await eventually(async () => {
    const known = await asked();
    await sleep(2000);
    expect(await asked()).toEqual(known);
    return known;
  });

  await open(main, "showHistoryWin");
  await knowsThePerson(await pageOf(app, "消息管理器"));
  expect(await asked()).toEqual(before);
});

test("the first window that opens knows the person too, although the main window does not respond by then", async () => {
  const { app, main, reserve } = await startWithReserve();
  main.evaluate("for (;;);").catch(() => {}); // blocks the page until the client ends
  await open(reserve, "showSettingWin");
  await knowsThePerson(await pageOf(app, "设置"));
  await app.quit();
});
