/*
 * Connects the running engine and shell with the parts that answer pages, which share one request
 * table, one bridge to the engine and one settings object. The ways out come first, so that a loss
 * of the shell or engine is already handled during the rest of the start. The main window is
 * created after its handlers are registered, and the desktop part is loaded once that window has
 * been shown. Some parts need each other; they get functions that look up the other one when
 * called.
 */
import { join } from "node:path";
import { inTime } from "../common/inTime.ts";
import { manifest } from "../common/manifest.ts";
import type { Failure } from "../common/trouble.ts";
import type { Engine } from "../engine/index.ts";
import type { Shell } from "../shell/types.ts";
import { serveAttachments } from "./attachments.ts";
import { createWindowSenders } from "./broadcast.ts";
import { serveDialogs } from "./dialogs.ts";
import { repairDialog, tellFailure } from "./failure.ts";
import { gpuMode } from "./gpuMode.ts";
import { serveHostRequests } from "./hostRequests.ts";
import type { Instance } from "./instance.ts";
import { serveLocalFiles } from "./localFiles.ts";
import { createMainWindow } from "./mainWindow.ts";
import { serveMenus } from "./menus.ts";
import { createNativeBridge } from "./nativeBridge.ts";
import { deliverNotice } from "./notices.ts";
import { openExternal } from "./openExternal.ts";
import type { StartOptions } from "./options.ts";
import { servePictures } from "./pictures.ts";
import { createQuit, untilFinished } from "./quit.ts";
import { hasJustFailed, relaunch } from "./relaunch.ts";
import { createRequestTable } from "./requestTable.ts";
import { keepSettingCopies } from "./settingCopies.ts";
import { createSettings, engineStore } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";
import { serveStartLinks } from "./startLinks.ts";
import { startRecord } from "./startRecord.ts";
import { tellingWindows } from "./tellingWindows.ts";
import { serveUnsavedWork } from "./unsavedWork.ts";
import { serveWebSession } from "./webSession/webSession.ts";
import { serveWindows } from "./windowManagerRequests.ts";

/** An engine that hangs must not keep anybody from quitting. */
const ANSWERS_WITHIN_MS = 3000;

interface Started {
  instance: Instance;
  engine: Engine;
  shell: Shell;
}

/** Starts all other parts of the client for one data folder. */
export async function startClient(options: StartOptions, { instance, engine, shell }: Started): Promise<void> {
  // A function, because the window does not exist until the end of the start.
  const mainWindow = () => sharedObject.mainWindow;
  const bridge = createNativeBridge(engine, createWindowSenders(shell, mainWindow));
  const log = bridge.writeMainLog;
  const settings = createSettings({
    store: engineStore(bridge.addonInvoke),
    publish: (document) => {
      sharedObject.userSetting = document;
    },
    log,
  });
  const table = createRequestTable();
  const finishing = tellingWindows();
  table.listen({ isFinishing: finishing.hear });
  table.answer({ until_finished: () => untilFinished(finishing.windows) });
  const quitApp = createQuit({ engine, shell, instance, settings, finishing: finishing.windows });
  const giveUp = (failure: Failure) => {
    log(`[app] ${failure.reason}`);
    tellFailure(failure, !options.trial);
    quitApp();
  };
  // A shell that ends without a failure ends the client without a message.
  shell.lost.then((failure) => (failure ? giveUp(failure) : quitApp()));
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, quitApp);
  // The client is suspended in its terminal.
  process.on("SIGTSTP", async () => {
    // Listening to this signal replaces the usual suspension, so the process stops itself with
    // `SIGSTOP`, which cannot be caught. The engine is paused before that, and `resume` runs when
    // the process is continued.
    const resume = await engine.pause();
    process.kill(process.pid, "SIGSTOP");
    resume();
  });
  // With these two listeners Node keeps the process running after an error that nobody has caught.
  // `JSON.stringify` keeps the stack on one line of the log.
  process.on("uncaughtException", (error) => log(`[uncaughtException]${JSON.stringify(error.stack)}`));
  process.on("unhandledRejection", (reason) => log(`[unhandledRejection]${reason}`));

  // The answer 1 ends the start here, before the listener below could start the client again.
  if (engine.initKelvoSDK(JSON.stringify(startRecord(manifest, options.crashDir))) === 1)
    return giveUp(await engine.lost);
  // Without the engine all windows would only show failures. The client starts again, signs in and has its drafts.
  engine.lost.then((failure) => {
    // Without this check, an engine that fails at each start would have the client starting again
    // without end.
    if (hasJustFailed()) return giveUp(failure);
    console.error(failure.reason);
    relaunch({ isAfterFailure: true });
    quitApp();
  });
  shell.logFaults((text) => log(`[shell] ${text}`));
  log(`[gpu] disableGpuAccelerate:${manifest.disableGpuAccelerate}`);
  log(gpuMode.logLine);
  log("[app] prepareForLaunch");
  process.env.RELEASE_VERSION = manifest.name + manifest.version;
  // From here on Node's `tmpdir()` gives `/tmp`, whatever the environment said before.
  process.env.TMPDIR = "/tmp/";
  sharedObject.homeDir = options.dataDir;
  sharedObject.logDir = join(options.dataDir, "log");

  // An answer with another code than 0, or without a list, leaves only `tel`. The engine is asked
  // when a link is to be opened, not during the start.
  const allowedSchemes = async () => {
    const { code, data } = await bridge.addonInvoke("profile/getCorpInfo", { corpInfo_key: "urlProtocolWhitelist" });
    return ["tel", ...((code === 0 && data.urlProtocolWhitelist) || [])];
  };
  shell.servePages(table);
  bridge.listen(table, (notice) => deliverNotice(notice, mainWindow()));
  serveHostRequests(table, shell, mainWindow);
  servePictures(table, shell);
  serveAttachments(table, join(options.dataDir, "screen_shot"));
  table.answer({
    read_user_setting: (_, reload) => settings.load(reload),
    change_user_setting: (_, change) => settings.apply(change),
    open_external: (_, { url, browser }) => openExternal(url, browser, allowedSchemes),
    get_desktop_session: () => process.env.GDMSESSION?.trim() ?? "",
  });
  keepSettingCopies(bridge, settings);
  const windows = serveWindows({
    shell,
    table,
    bridge,
    settings,
    keepsReserve: options.keepsReserve,
    // `menus` is declared further down, so it may only be read when a key arrives; reading it now
    // would throw.
    chooseByKeys: (keys, window) => menus.chooseByKeys(keys, window),
  });
  serveWebSession({ table, session: shell.webSession, bridge, ask: windows.ask });
  const mayLeave = serveUnsavedWork(table, windows.ask, shell.webViews, {
    // The window of a call that is going on, or nothing without a room. If the meeting's window is
    // unknown or gone, the main window takes its place.
    callWindow() {
      const { voipRoomId, remoteRoomId, meetingWebContentId } = sharedObject;
      if (!voipRoomId && !remoteRoomId) return undefined;
      return (meetingWebContentId && shell.window(meetingWebContentId)) || mainWindow();
    },
    // No answer in time counts as nothing being sent, so that quitting goes on.
    async sendingWindow() {
      const answer = await inTime(bridge.addonInvoke("message/isDelivering"), ANSWERS_WITHIN_MS);
      return answer?.code === 0 && answer.data.isDelivering ? mainWindow() : undefined;
    },
  });
  // For quitting that a person can still call off. Signals and a lost shell use `quitApp` directly
  // and ask nobody.
  const quitUnlessRefused = async () => {
    if (await mayLeave()) quitApp();
  };
  const menus = serveMenus({ shell, table, mainWindow, quitUnlessRefused });
  const life = createMainWindow({
    shell,
    settings,
    table,
    bridge,
    windows,
    isSignedIn: menus.isSignedIn,
    quitApp,
    quitUnlessRefused,
    // `startLinks` in turn needs functions of `life`, so it is looked up only when called.
    waitingLink: () => startLinks.waiting(),
  });
  const { createWindowWithBounds, presentMainWindow, putAway, firstShown } = life;
  const startLinks = serveStartLinks({
    instance,
    table,
    link: options.link,
    mainWindow,
    presentMainWindow,
    putAway,
    log,
  });
  const chosen = serveDialogs(table, shell.dialogs, mainWindow);
  table.answer({
    path_of_file: async ({ window }, file) => {
      const path = await shell.pathOfFile(window, file);
      // `serveLocalFiles` gets the same collection, so a file whose path was asked for here counts
      // like one chosen in a dialog.
      if (path) chosen.add(path);
      return path;
    },
  });
  serveLocalFiles({
    table,
    dataDir: options.dataDir,
    chosen,
    invoke: bridge.addonInvoke,
    clipboard: shell,
    webViews: shell.webViews,
  });
  // Imported only now, so that the first window does not wait for this code to load.
  const desktopServed = firstShown.then(async () => {
    const { serveDesktop } = await import("./desktop.ts");
    serveDesktop({ options, shell, table, bridge, windows, menus, life, quitApp, quitUnlessRefused });
  });
  // Has to be known before the main window is created, as its page may ask for something that only
  // the desktop part answers.
  table.expectMore(desktopServed);

  // Comes after `menus` and `startLinks` exist, since the functions passed on above read them.
  createWindowWithBounds();
  const [{ debuggingPort }] = await Promise.all([shell.ready, firstShown]);
  menus.bindKeys(); // the first key that is pressed may belong to a menu
  log("[app] ready");
  // The repair dialog is shown by the page, so it waits until the window has been shown.
  const damagedStore = engine.damagedStore();
  const window = mainWindow();
  if (damagedStore && window) window.send("showDialog", window.id, repairDialog(damagedStore));
  // One line of JSON for the program that has started the trial.
  if (options.trial) console.log(JSON.stringify({ ready: true, port: debuggingPort, pid: process.pid }));

  // Passes a failure to load the desktop part on to the caller.
  await desktopServed;
}
