import { expect, test } from "vitest";
import { SIGN_IN_SIZE } from "../src/common/layout.ts";
import { startApp, startClient } from "./app.ts";
import { askToClose, focusedWindow, isQuitKeyBound, listWindows } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { program } from "./programs.ts";
import { withoutServer } from "./situations.ts";

test("the client shows its window and ends with it", async () => {
  const app = await startApp();
  await app.mainPage().getByRole("heading", { name: "设置服务器" }).waitFor();
  const [window, ...others] = await listWindows();
  expect(window?.title).toBe("Kelvo");
  expect(others).toEqual([]);

  await askToClose(window!.id);
  expect(await app.ended()).toBe(0);
});

test("Ctrl+Q ends the client also as the first key that somebody presses", async () => {
  const client = await startClient();
  await eventually(async () => {
    const [window] = await listWindows();
    expect([await focusedWindow(), await isQuitKeyBound(window!.id)]).toEqual([window!.id, true]);
  });
  await press("Control+q");
  expect(await client.ended()).toBe(0);
});

test("a browser that has its window before the host listens is taken over all the same", async () => {
  const holdUpHost = "kill -STOP $PPID; (sleep 4; kill -CONT $PPID) &";
  const KELVO_BROWSER = program("browser", `${holdUpHost} exec ${process.env.KELVO_BROWSER ?? "chromium"} "$@"`);
  await withoutServer({ env: { KELVO_BROWSER } });
  await eventually(async () => expect(await listWindows()).toMatchObject([{ title: "Kelvo", bounds: SIGN_IN_SIZE }]));
});
