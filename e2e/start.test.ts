import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import { letIn, startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { SIGN_IN_SIZE } from "../src/common/layout.ts";
import { type AppOptions, startApp, startClient } from "./app.ts";
import { startBus } from "./bus.ts";
import { theWindow } from "./childWindows.ts";
import { askToClose, focusedWindow, listWindows, takeScreenshot } from "./desktop.ts";
import { connect } from "./display.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { program } from "./programs.ts";
import { conversationsShow } from "./signIn.ts";
import { dataOf, withoutServer } from "./situations.ts";
import { startTrayHost } from "./trayHost.ts";

test("the client shows its window, and ends when that is closed", async () => {
  const app = await startApp();
  await app.mainPage().getByRole("heading", { name: "设置服务器" }).waitFor();
  const [window, ...others] = await listWindows();
  expect(window?.title).toBe("Kelvo");
  expect(others).toEqual([]);

  await askToClose(window!.id);
  expect(await app.ended()).toBe(0);
});

test("Ctrl+Q ends the client also as the very first key", async () => {
  const client = await startClient();
  await eventually(async () => {
    const [window] = await listWindows();
    expect(await focusedWindow()).toBe(window!.id);
  });
  await press("Control+q");
  expect(await client.ended()).toBe(0);
});

test("a browser whose window opens before the host listens is still used", async () => {
  const holdUpHost = "kill -STOP $PPID; (sleep 4; kill -CONT $PPID) &";
  const KELVO_BROWSER = program("browser", `${holdUpHost} exec ${process.env.KELVO_BROWSER ?? "chromium"} "$@"`);
  await withoutServer({ env: { KELVO_BROWSER } });
  await eventually(async () => expect(await listWindows()).toMatchObject([{ title: "Kelvo", bounds: SIGN_IN_SIZE }]));
});

test.each(["display", "bus"] as const)("when the desktop's %s ends, the client ends without an error", async (end) => {
  const [display, bus] = await Promise.all([startVirtualDisplay(), startBus()]);
  const tray = await startTrayHost(bus);
  const ends = { display: display.stop, bus: bus.stop };
  const app = await startApp({ env: { ...bus.env, DISPLAY: display.name } });
  await eventually(() => expect(tray.hasIcon()).toBe(true));
  await ends[end]();
  expect([await app.ended(), app.output().split("\n").slice(1).join("")]).toEqual([0, ""]);
  await ends[end === "bus" ? "display" : "bus"]();
});

/** The user who runs the tests. For root another user is chosen who can read what root has installed. */
async function ordinaryUser(dataDir: string): Promise<AppOptions> {
  if (process.getuid?.() !== 0) return { dataDir };
  await letIn(await connect(), "nobody");
  execFileSync("chown", ["-R", "nobody:nogroup", dataDir]);
  const rights = ["--inh-caps=-all,+dac_read_search", "--ambient-caps=-all,+dac_read_search"];
  const through = ["setpriv", "--reuid=nobody", "--regid=nogroup", "--clear-groups", ...rights];
  return { dataDir, through, env: { HOME: dataDir, TMPDIR: dataDir } };
}

test("the client's page fills the whole window and shows no controls of the browser", async () => {
  const dataDir = dataOf("signedIn");
  const profile = join(dataDir, "browser/Default");
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, "Preferences"), "{}"); // as after a start that was broken off
  const app = await startApp(await ordinaryUser(dataDir));
  const page = app.mainPage();
  await conversationsShow(page);
  const file = join(app.dataDir, "screen.png");
  await eventually(async () => {
    const { x: left, y: top, width, height } = (await theWindow("Kelvo")).bounds;
    await takeScreenshot(file);
    const seen = await sharp(file).extract({ left, top, width, height }).removeAlpha().raw().toBuffer();
    const drawn = await sharp(await page.screenshot())
      .removeAlpha()
      .raw()
      .toBuffer();
    expect(seen.equals(drawn)).toBe(true);
  });
});
