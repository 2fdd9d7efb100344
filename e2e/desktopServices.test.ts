import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { Variant } from "dbus-native";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { ScreenSaver } from "x11";
import { processesOf } from "./app.ts";
import { startBus, type TestBus } from "./bus.ts";
import { openChat, TOGETHER } from "./chatting.ts";
import { hasKeys, theWindow } from "./childWindows.ts";
import { connect } from "./display.ts";
import { ask, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { foreignWindow } from "./foreignWindow.ts";
import { movePointer, press } from "./input.ts";
import { program } from "./programs.ts";
import { conversationsShow, signIn } from "./signIn.ts";
import { signedIn, signedInBeside, withoutServer } from "./situations.ts";

const PORTAL = "/org/freedesktop/portal/desktop";
const REQUEST = `${PORTAL}/request/1`;
const LOGIN = "/org/freedesktop/login1";
/** The number of the property type for integers. */
const INTEGER = 19;
const SESSION = `${LOGIN}/session/_32`;

let bus: TestBus;
let folder: string;
/** The questions that the file dialog was asked: title and options. */
let asked: [title: string, options: Record<string, Variant>][];
/** The version of the desktop's file dialog. */
let version = 4;
/** The files that the dialog answers. Without any the person has cancelled it. */
let chosen: string[];

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-files-"));
  bus = await startBus();
  await bus.serve("org.freedesktop.login1", {
    "org.freedesktop.login1.Manager.GetSession": () => ["o", SESSION],
  });
  const choose = (_parent: string, title: string, options: Record<string, Variant>): ["o", string] => {
    asked.push([title, options]);
    const uris = chosen.map((path) => `file://${encodeURI(path)}`);
    // Some desktops send the answer before the call has returned its path.
    bus.signal(REQUEST, "org.freedesktop.portal.Request.Response", "ua{sv}", uris.length > 0 ? 0 : 1, {
      uris: new Variant("as", uris),
    });
    return ["o", REQUEST];
  };
  await bus.serve("org.freedesktop.portal.Desktop", {
    "org.freedesktop.DBus.Properties.Get": () => ["v", new Variant("u", version)],
    "org.freedesktop.portal.FileChooser.OpenFile": choose,
    "org.freedesktop.portal.FileChooser.SaveFile": choose,
  });
});

afterAll(async () => {
  await bus.stop();
  rmSync(folder, { recursive: true });
});

test("locking the screen and sleeping change the presence, and a shutdown of the desktop ends the client", async () => {
  // The browser itself reacts to the machine's sleep and cuts its network connections, also those to our pages.
  const browser = program(
    "browser",
    `exec env -u DBUS_SYSTEM_BUS_ADDRESS ${process.env.KELVO_BROWSER ?? "chromium"} "$@"`,
  );
  const { app, page } = await withoutServer({ env: { ...bus.env, KELVO_BROWSER: browser } });
  await listen(page, "setAppStatus");
  const expectStatus = (status: boolean, path: string, signal: string, value: boolean) =>
    eventually(async () => {
      // repeated, because the client begins to listen only some time after its start
      bus.signal(path, signal, "b", value);
      expect((await heard(page, "setAppStatus")).at(-1)).toEqual([status]);
    });
  await expectStatus(false, LOGIN, "org.freedesktop.login1.Manager.PrepareForSleep", true);
  await expectStatus(true, LOGIN, "org.freedesktop.login1.Manager.PrepareForSleep", false);
  await expectStatus(false, "/ScreenSaver", "org.freedesktop.ScreenSaver.ActiveChanged", true);
  bus.signal(LOGIN, "org.freedesktop.login1.Manager.PrepareForShutdown", "b", true);
  expect(await app.ended()).toBe(0);
});

test("colleagues see when somebody is idle, locks the screen or lets the machine sleep, and returns", async () => {
  const { app, page } = await signedIn({ env: bus.env });
  const { page: beside } = await signedInBeside(app, "chenzhiyuan");
  await openChat(beside, TOGETHER);
  const seen = (name: string) => beside.getByRole("toolbar").getByRole("img", { name }).waitFor();
  const awayAfter = (seconds: number) => page.evaluate((it) => ipcSend("monitorOnConfigChanged", it), seconds);
  await seen("在线");

  await awayAfter(1);
  await seen("离开");
  await awayAfter(300);
  const { client, screen } = await connect();
  const saver = await promisify<ScreenSaver>((reply) => client.require("screen-saver", reply))();
  for (const isPlaying of [true, false]) saver.Suspend(isPlaying); // as a program that has played a sound
  await sleep(3000);
  await seen("离开");
  await movePointer({ x: 5, y: 5 });
  await seen("在线");

  const status = await promisify(client.InternAtom).call(client, false, "_SCREENSAVER_STATUS");
  const onDisplay = (state: number) => client.ChangeProperty(0, screen[0]!.root, status, INTEGER, 32, [state, 0, 0]);
  onDisplay(status); // as an old screen saver that does not use the bus
  await seen("离开");
  onDisplay(0);
  await seen("在线");
  client.terminate();

  const lockedHint = (path: string, isLocked: boolean) =>
    bus.signal(
      path,
      "org.freedesktop.DBus.Properties.PropertiesChanged",
      "sa{sv}as",
      ...["org.freedesktop.login1.Session", { LockedHint: new Variant("b", isLocked) }, []],
    );
  const sleeps = (begins: boolean) => bus.signal(LOGIN, "org.freedesktop.login1.Manager.PrepareForSleep", "b", begins);
  bus.signal("/org/gnome/ScreenSaver", "org.gnome.ScreenSaver.ActiveChanged", "b", true);
  await seen("离开");
  bus.signal("/org/gnome/ScreenSaver", "org.gnome.ScreenSaver.ActiveChanged", "b", false);
  await seen("在线");
  lockedHint(SESSION, true);
  await seen("离开");
  sleeps(true);
  await beside.getByRole("toolbar").getByRole("img", { name: "离开" }).waitFor({ state: "detached" });
  sleeps(false); // the machine wakes up with a locked screen
  await seen("离开");
  lockedHint(`${LOGIN}/session/_33`, false); // the session of another person on the same machine
  lockedHint(SESSION, false);
  await seen("在线");
});

test("files are chosen in the desktop's own dialog", async () => {
  const { page } = await withoutServer({ env: bus.env });
  const picture = join(folder, "图 1.png");
  writeFileSync(picture, "");

  [asked, chosen] = [[], [picture]];
  expect(await page.evaluate(() => ipcInvokeSync("can_choose_files"))).toBe(true);
  expect(await page.evaluate(() => ipcInvoke("choose_files", true, false))).toEqual([picture]);
  const saved = await page.evaluate(() => ipcInvoke("show_save_dailog", { defaultPath: "a.docx" }));
  expect(saved).toEqual({ canceled: false, filePath: picture });
  expect(asked.map(([title]) => title)).toEqual(["选择文件", "另存为"]);
  expect(asked[0]?.[1].multiple?.value).toBe(true);
  expect(asked[1]?.[1].current_name?.value).toBe("a.docx");

  await page.evaluate(() => {
    const field = document.createElement("input");
    field.type = "file";
    field.accept = ".png";
    field.style.cssText = "position: fixed; top: 50%; z-index: 9999";
    document.body.append(field);
  });
  await page.click("input[type=file]");
  const inField = () =>
    page.evaluate(() => document.querySelector<HTMLInputElement>("input[type=file]")?.files?.[0]?.name);
  await eventually(async () => expect(await inField()).toBe("图 1.png"));

  chosen = [];
  await expect(page.evaluate(() => ipcInvoke("choose_files", false, true))).rejects.toThrow();
  await listen(page, "selected-directory");
  await page.evaluate(() => ipcSend("open-directory-dialog", "openDirectory", "/"));
  await eventually(async () => expect(await heard(page, "selected-directory")).toEqual([[]]));
});

test("dialogs that cannot choose their first folder are used for saving only; others open the last folder", async () => {
  const { page } = await withoutServer({ env: bus.env });
  const log = join(folder, "arguments");
  program("zenity", `printf '%s\\n' "$@" > ${log}; echo "${folder}"`);
  [version, asked, chosen] = [3, [], [join(folder, "a.docx")]];
  onTestFinished(() => {
    version = 4;
  });
  for (let time = 1; time <= 2; time++) {
    expect(await page.evaluate(() => ipcInvoke("choose_files", false, true))).toEqual([folder]);
  }
  expect(readFileSync(log, "utf8").split("\n")).toContain(`--filename=${folder}/`);
  await page.evaluate(() => ipcInvoke("show_save_dailog", { defaultPath: "a.docx" }));
  expect(asked.map(([title]) => title)).toEqual(["另存为"]);
});

test("a double click on the button for pictures opens only one dialog", async () => {
  const { page } = await signedIn();
  const [log, closed] = [join(folder, "dialogs"), join(folder, "closed")];
  const opened = () => readFileSync(log, "utf8").split("open").length - 1;
  writeFileSync(log, "");
  program("zenity", `echo open >> ${log}; until [ -e ${closed} ]; do sleep 0.1; done; exit 1`);
  await openChat(page, TOGETHER);
  const button = page.getByRole("button", { name: "图片", exact: true });
  await button.dblclick();
  await eventually(() => expect(opened()).toBe(1));
  await expect(page.evaluate(() => ipcInvoke("choose_files", true, false))).rejects.toThrow();
  expect(opened()).toBe(1);
  writeFileSync(closed, "");
  await eventually(async () => {
    await button.click();
    expect(opened()).toBeGreaterThan(1);
  });
});

test("Escape ends a file dialog that has not opened yet, and then puts the window away as before", async () => {
  const { page } = await signedIn();
  const log = join(folder, "slow-dialogs");
  program("zenity", `echo open >> ${log}; exec sleep 60`);
  const isMinimised = () => page.evaluate(() => ipcInvoke("invoke_current_window", "isMinimized"));
  await openChat(page, TOGETHER);
  await hasKeys(page);
  for (let time = 1; time <= 2; time++) {
    await page.getByRole("button", { name: "图片", exact: true }).click();
    await eventually(() => expect(readFileSync(log, "utf8")).toBe("open\n".repeat(time)));
    await press("Escape");
    await sleep(500);
    expect(await isMinimised()).toBe(false);
  }
  await press("Escape");
  await eventually(async () => expect(await isMinimised()).toBe(true));
});

test("an open file dialog closes with the session, and the next one can choose files", async () => {
  const { app, page } = await signedIn();
  const dialogs = () => processesOf(app.dataDir).filter(({ command }) => command.startsWith("sleep 61")).length;
  program("zenity", "exec sleep 61");
  const choose = async () => {
    await openChat(page, TOGETHER);
    await page.getByRole("button", { name: "图片", exact: true }).click();
    await eventually(() => expect(dialogs()).toBe(1));
  };
  await choose();
  await ask(page, "profile/logout");
  await page.locator("#accountInput").waitFor();
  await eventually(() => expect(dialogs()).toBe(0));
  await signIn(page, "linxiaoyu");
  await conversationsShow(page);
  await choose();
  await press("Escape");
  await eventually(() => expect(dialogs()).toBe(0));
});

test("the desktop's file dialog has the focus, even if the window manager leaves it with the client", async () => {
  const { page } = await withoutServer();
  await hasKeys(page);
  const { id, bounds } = await theWindow("Kelvo");
  await foreignWindow({ colour: 0xffffff, bounds: { ...bounds, height: 200 }, dialogOf: id });
  const isFocused = () => page.evaluate(() => ipcInvoke("invoke_current_window", "isFocused"));
  await eventually(async () => expect(await isFocused()).toBe(false));
});

test("on a desktop without a portal, files are chosen with zenity", async () => {
  const log = join(folder, "asked");
  const surroundings = '"$GDK_BACKEND" "$DESKTOP_STARTUP_ID" "$(locale charmap)"';
  program("zenity", `printf '%s\\n' ${surroundings} "$@" > ${log}; echo "/a b/c.png///d.png"`);
  const { app, page } = await withoutServer({ env: { LC_ALL: "C", DESKTOP_STARTUP_ID: "launcher_TIME1" } });
  expect(await page.evaluate(() => ipcInvokeSync("can_choose_files"))).toBe(false);
  const result = await page.evaluate(() =>
    ipcInvoke("invoke_dailog", {
      mothed: "showOpenDialog",
      param: { properties: ["openFile", "multiSelections"], filters: [{ name: "Images", extensions: ["png"] }] },
    }),
  );
  expect(result).toEqual({ canceled: false, filePaths: ["/a b/c.png", "/d.png"] });
  const [windowsAre, click, letters, ...args] = readFileSync(log, "utf8").split("\n");
  expect(windowsAre).toBe("x11"); // a Wayland window could not stay above the client's
  expect(click).toBe(""); // with the one that has started the client, some desktops would open the dialog behind it
  expect(letters).toBe("UTF-8"); // the dialog program refuses other character sets
  expect(args).toContain("--file-filter=Images | *.png *.PNG");

  program("zenity", "exec sleep 60"); // the dialog is still open when the client ends, and has to close with it
  page.evaluate(() => ipcInvoke("choose_files", false, false)).catch(() => {});
  await eventually(() =>
    expect(processesOf(app.dataDir).some(({ command }) => command.startsWith("sleep"))).toBe(true),
  );
  await app.quit();
});

test("downloaded files open in their program, can be shown in their folder, and copied", async () => {
  const opened = join(folder, "opened");
  program("xdg-open", `echo "$1" >> ${opened}`);
  const shown: string[][] = [];
  const fileManager = {
    "org.freedesktop.FileManager1.ShowItems": (uris: string[]) => {
      shown.push(uris);
      return [""] as [string];
    },
  };
  program("zenity", `echo ${folder}`);
  const ownBus = await startBus(); // a bus without the file chooser that another test has added to the shared one
  onTestFinished(() => ownBus.stop());
  await ownBus.serve("org.freedesktop.FileManager1", fileManager);
  const { page } = await withoutServer({ env: ownBus.env });
  const open = (path: string) => page.evaluate((path) => ipcInvoke("open_file", path), path);
  const [report, launcher] = [join(folder, "报告 $(1).pdf"), join(folder, "报告.pdf.desktop")];
  for (const file of [report, launcher]) writeFileSync(file, "");

  await expect(open(report)).rejects.toThrow();
  await page.evaluate(() => ipcInvoke("choose_files", false, true));
  for (const path of [launcher, join(folder, "none"), "--help"]) await expect(open(path)).rejects.toThrow();
  await open(report);
  await page.evaluate((path) => ipcInvoke("show_item_in_folder", path), report);
  expect(readFileSync(opened, "utf8")).toBe(`${report}\n`);
  expect(shown).toEqual([[pathToFileURL(report).href]]);

  const copy = (source: string, target: string) =>
    page.evaluate(([source, target]) => ipcInvoke("copy_file", source, target), [source, target] as const);
  writeFileSync(report, "new");
  await copy(report, launcher);
  await copy(report, report);
  expect([report, launcher].map((file) => readFileSync(file, "utf8"))).toEqual(["new", "new"]);
  await expect(copy(join(folder, "none"), report)).rejects.toThrow();
  await expect(copy(report, join(folder, "none", "copy"))).rejects.toThrow();
});
