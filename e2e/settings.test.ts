import { existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { clickLast, organisationIn, startAgain, startApp, successorOf } from "./app.ts";
import { CHEN, field, messages, openChat, TOGETHER } from "./chatting.ts";
import { hasKeys, inStore, open } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { bindElsewhere, press } from "./input.ts";
import { program } from "./programs.ts";
import { button, conversationsShow, openSettings, PASSWORD, signIn, signOut } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const goTo = (settings: Page, name: string) => settings.getByRole("tab", { name }).click();
const box = (settings: Page, name: string) => settings.getByRole("checkbox", { name });
const choice = (settings: Page, name: string) => settings.getByRole("radio", { name, exact: true });
const folder = () => mkdtempSync(join(tmpdir(), "kelvo-settings-"));

test("changed settings survive a kill, and opening the window changes nothing", async () => {
  const { app, page } = await signedIn();
  const settings = await openSettings(page);
  await goTo(settings, "通用");
  await box(settings, "再次打开时自动登录").waitFor();
  const asked = await callsOf(page, "profile/OperationGeneralSetting");
  expect(new Set(asked.map((args) => Reflect.get(args as object, "operation")))).toEqual(new Set(["get"]));

  await box(settings, "关闭主面板时，退出程序").check();
  await choice(settings, "消息气泡左对齐").check();
  await goTo(settings, "消息通知");
  await box(settings, "新消息声音通知").uncheck();
  await goTo(settings, "文档/文件管理");
  await settings.getByRole("spinbutton").fill("7.9");
  await settings.keyboard.press("Enter");
  for (const left of ["1", ""]) await settings.getByRole("spinbutton").fill(left); // emptied figure by figure
  await settings.keyboard.press("Enter");
  await eventually(async () => {
    const { data } = await ask(page, "profile/OperationGeneralSetting", { operation: "get" });
    expect(data).toMatchObject({ isCloseExit: true, isLeftBubleMode: true, autoDownloadSize: 7 * 1024 });
    expect((await ask(page, "profile/OperationMessageSetting", { operation: "get" })).data?.isShowTips).toBe(false);
  });
  expect(await settings.getByRole("spinbutton").inputValue()).toBe("7");

  // Whoever has emptied the field and looks into another window finds it as they left it, and types on.
  // The test library makes pages believe that they always have the focus, so this is turned off.
  const devtools = await settings.context().newCDPSession(settings);
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  await settings.getByRole("spinbutton").fill("");
  await page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
  await settings.waitForFunction(() => !document.hasFocus());
  await settings.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await settings.waitForFunction(() => document.hasFocus());
  await press("9");
  await button(settings, "关闭").click(); // leaves the focus in the field
  await eventually(async () => {
    const { data } = await ask(page, "profile/OperationGeneralSetting", { operation: "get" });
    expect(data?.autoDownloadSize).toBe(9 * 1024);
  });
  await app.kill();

  const again = await startApp({ dataDir: app.dataDir });
  await conversationsShow(again.mainPage());
  const reopened = await openSettings(again.mainPage());
  await goTo(reopened, "通用");
  await eventually(async () => expect(await box(reopened, "关闭主面板时，退出程序").isChecked()).toBe(true));
  expect(await choice(reopened, "消息气泡左对齐").isChecked()).toBe(true);
  await goTo(reopened, "消息通知");
  await eventually(async () => expect(await box(reopened, "通知显示消息详情").isChecked()).toBe(true));
  expect(await box(reopened, "新消息声音通知").isChecked()).toBe(false);
  await goTo(reopened, "文档/文件管理");
  expect(await reopened.getByRole("spinbutton").inputValue()).toBe("9");
});

test("settings count although their window is closed before the engine has answered", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  const ownNames = messages(page).getByText("林晓雨"); // they stand only beside bubbles on the left
  await messages(page).first().waitFor();
  expect(await ownNames.count()).toBe(0);
  const settings = await openSettings(page);
  await goTo(settings, "消息通知");
  await ask(page, "debug/disturb", { command: "profile/OperationMessageSetting", delayMs: 2000, times: 1 });
  await box(settings, "新消息声音通知").uncheck();
  await goTo(settings, "通用");
  await ask(page, "debug/disturb", { command: "profile/OperationGeneralSetting", delayMs: 1000, times: 2 });
  await choice(settings, "消息气泡左对齐").check();
  await box(settings, "关闭主面板时，退出程序").check();
  await press("Escape");
  await ownNames.first().waitFor();
  await eventually(async () => {
    const { lastLoginUserId, ...people } = await page.evaluate(() => ipcInvoke("read_user_setting"));
    expect(people[lastLoginUserId!]).toMatchObject({
      isShowTips: false,
      OperationGeneralSetting: { isCloseExit: true },
    });
  });
  await hasKeys(page);
  const ended = app.ended();
  await press("Alt+F4");
  expect(await ended).toBe(0);
});

test("a setting that the engine refuses shows the stored value", async () => {
  const { page } = await signedIn();
  const settings = await openSettings(page);
  for (const command of ["profile/OperationGeneralSetting", "profile/OperationMessageSetting"]) {
    await settings.getByRole("tab").first().click();
    const [tab, name] = command.includes("General")
      ? ["通用", "关闭主面板时，退出程序"]
      : ["消息通知", "新消息声音通知"];
    await goTo(settings, tab);
    const before = await box(settings, name).isChecked();
    await ask(page, "debug/disturb", { command, code: 4, times: 1 });
    await box(settings, name).click();
    await settings.getByText("网络不可用，请稍后再试").waitFor();
    await eventually(async () => expect(await box(settings, name).isChecked()).toBe(before));

    // Clicked again before the first refusal comes.
    await ask(page, "debug/disturb", { command, code: 4, delayMs: 300, times: 2 });
    await box(settings, name).dblclick();
    await sleep(1000);
    expect(await box(settings, name).isChecked()).toBe(before);
  }
});

test("a new language and font size apply after a restart, which restores session and draft", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  await field(page).pressSequentially("half a thought");
  const settings = await openSettings(page);
  await goTo(settings, "通用");
  const language = settings.getByRole("combobox");

  // The arrow key selects other sizes on the way.
  await choice(settings, "小").press("ArrowRight");
  await choice(settings, "中").press("ArrowRight");
  await choice(settings, "大").press("ArrowRight");
  await choice(settings, "最大").press("Space");
  await button(settings, "取消").click();
  await eventually(async () => expect(await choice(settings, "小").isChecked()).toBe(true));
  await language.selectOption("English");
  await settings.getByText("Kelvo has to restart to change the language").waitFor();
  await button(settings, "Cancel").click();
  await eventually(async () => expect(await language.inputValue()).toBe("zh_CN"));

  // A size that was chosen earlier takes effect with this restart.
  await choice(settings, "最大").check();
  await button(settings, "立刻重启").waitFor();
  await settings.close();
  const reopened = await openSettings(page);
  await goTo(reopened, "通用");
  await reopened.getByRole("combobox").selectOption("English");
  await clickLast(button(reopened, "OK"));
  await app.ended();
  const after = await successorOf(app);
  await after.page.getByRole("option").first().waitFor();
  await openChat(after.page, TOGETHER);
  await after.page.getByText("half a thought").first().waitFor();
  await eventually(async () => {
    const { lang, dataset } = await after.page.evaluate(() => {
      const { lang, dataset } = document.documentElement;
      return { lang, dataset: { ...dataset } };
    });
    expect([lang, dataset.size]).toEqual(["en-US", "3"]);
  });
  await after.quit();
});

test("each person gets their own language and font size without signing in twice", async () => {
  const { app, page } = await signedIn();
  await ask(page, "profile/OperationGeneralSetting", { operation: "modifyAutoLogin", isAutoLogin: false });
  const { data } = await ask(page, "profile/OperationGeneralSetting", { operation: "modifyFontSize", fontSize: 3 });
  await page.evaluate(async (value) => {
    await ipcInvoke("change_user_setting", { of: "user", key: "OperationGeneralSetting", value });
    await ipcInvoke("change_user_setting", { of: "user", key: "langSetting", value: "en_US" });
  }, data);
  await signOut(page);
  await page.locator("#accountInput").waitFor();
  await startAgain(app, "dezaziduze://message?userid=chenzhiyuan");
  await signIn(page, "linxiaoyu");
  const after = await successorOf(app);
  // The link that has waited for the sign-in is not lost.
  await eventually(async () => expect(await inStore(after.page, "currentConversationId")).toBe(TOGETHER));
  const root = after.page.locator("html");
  expect([await root.getAttribute("lang"), await root.getAttribute("data-size")]).toEqual(["en-US", "3"]);
  await after.quit();
});

test("the setting for starting with the desktop shows its real state", async () => {
  const [data, config] = [folder(), folder()];
  const entry = join(config, "autostart/kelvo.desktop");
  const { page } = await signedIn({ env: { XDG_DATA_HOME: data, XDG_CONFIG_HOME: config } });
  const settings = await openSettings(page);
  await goTo(settings, "通用");
  const start = box(settings, "开机时自动打开");
  await start.click();
  await settings.getByText("操作失败").waitFor(); // no client is installed that the desktop could start
  expect(await start.isChecked()).toBe(false);

  mkdirSync(join(data, "applications"));
  writeFileSync(join(data, "applications/kelvo.desktop"), "");
  await start.check();
  await eventually(() => expect(existsSync(entry)).toBe(true));
  await start.uncheck();
  await eventually(() => expect(existsSync(entry)).toBe(false));
});

test("people with special reminders can be chosen and removed in the settings", async () => {
  const { page } = await signedIn();
  const settings = await openSettings(page);
  await goTo(settings, "消息通知");
  const picker = settings.getByRole("dialog");
  const openPicker = () => settings.getByRole("button", { name: "查看消息特别提醒的联系人" }).click();
  const submit = async (stored: string[]) => {
    await picker.getByRole("button", { name: "确定" }).click();
    await picker.waitFor({ state: "detached" });
    const { data } = await ask(page, "profile/OperationImportantContacts", { operation: "get" });
    expect(data?.userIdList).toEqual(stored);
  };
  await openPicker();
  await picker.getByPlaceholder("搜索").fill("陈志远");
  await picker.getByText("青禾研究院/信息化部").click();
  await picker.getByText("已选择了1个联系人").waitFor();
  await submit([CHEN]);

  await openPicker();
  await picker.getByText("已选择了1个联系人").waitFor();
  // Marked in another window while the list is open
  const userIds = ["20000005" as UserId];
  await ask(page, "profile/OperationImportantContacts", { operation: "add", userIds });
  await picker.getByRole("option", { name: "陈志远" }).getByRole("button").click();
  await submit(userIds);
});

test("a password is changed only if all fields are right", async () => {
  const { page } = await signedIn();
  const settings = await openSettings(page);
  await button(settings, "修改密码").click();
  const dialog = settings.getByRole("dialog");
  const [before, chosen, repeated] = ["旧密码", "新密码", "重复新密码"].map((name) =>
    dialog.getByPlaceholder(name, { exact: true }),
  );
  const attempt = async (passwords: [string, string, string], problem: string, wrong: Locator) => {
    await before!.fill(passwords[0]);
    await chosen!.fill(passwords[1]);
    await repeated!.fill(passwords[2]);
    await settings.keyboard.press("Enter");
    await dialog.getByText(problem).waitFor();
    expect(await repeated!.inputValue()).toBe(passwords[2]);
    // The next letter replaces the wrong password.
    await eventually(async () => expect(await wrong.evaluate((field) => field === document.activeElement)).toBe(true));
    await settings.keyboard.press("x");
    expect(await wrong.inputValue()).toBe("x");
  };
  await attempt([PASSWORD, "newpass123", "newpass124"], "两次密码输入不一致", repeated!);
  await dialog.getByRole("heading").click();
  await settings.keyboard.press("Enter"); // presses nothing
  await attempt([PASSWORD, "short", "short"], "密码须为8-16位，同时包含数字和字母", chosen!);
  await attempt([PASSWORD, PASSWORD, PASSWORD], "新密码不能与旧密码相同", chosen!);
  await attempt(["wrong1234", "newpass123", "newpass123"], "旧密码不正确，请重新输入", before!);
  await ask(page, "debug/disturb", { command: "profile/changePassword", code: 4, times: 1 });
  await attempt([PASSWORD, "newpass123", "newpass123"], "网络不可用，请稍后再试", before!);

  const count = (await callsOf(page, "profile/changePassword")).length;
  await before!.fill(PASSWORD);
  await repeated!.focus();
  await settings.keyboard.press("Enter");
  await settings.keyboard.press("Enter");
  await settings.getByText("修改密码成功").waitFor();
  expect((await callsOf(page, "profile/changePassword")).length).toBe(count + 1);

  await button(settings, "确定").click();
  await signOut(page);
  await signIn(page, "linxiaoyu");
  await page.getByText("密码").first().waitFor();
  await signIn(page, "linxiaoyu", "newpass123");
  await conversationsShow(page);
});

test("the download folder can be changed, and signing out can delete received files, except changed ones", async () => {
  const chosen = folder();
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const settings = await openSettings(page);
  await goTo(settings, "文档/文件管理");
  const storage = settings.getByRole("group", { name: "文件存储" });
  const path = storage.getByRole("textbox");

  program("zenity", "exit 1");
  const before = await path.inputValue();
  await button(storage, "更改").click();
  program("zenity", "echo /proc");
  await button(storage, "更改").click();
  await settings.getByText("无法使用该文件夹，请选择其他文件夹").waitFor();
  expect(await path.inputValue()).toBe(before);
  program("zenity", `echo ${chosen}`);
  await button(storage, "更改").click();
  await settings.getByText("设置完成").waitFor();
  expect(await path.inputValue()).toBe(`${chosen}/`);
  const own = join(chosen, "dezaziduze");
  writeFileSync(join(own, "mine.txt"), "mine");
  await openChat(page, TOGETHER);
  for (const name of ["report.pdf", "form.docx"]) {
    const path = join(folder(), name);
    writeFileSync(path, "sent");
    await colleague.ask("message/sendMessage", { conversationId: TOGETHER, file: { name, path, size: 4 } });
    const received = { path: join(own, name) };
    await eventually(async () => expect((await ask(page, "utils/lookUpPath", received)).data?.isOfMessage).toBe(true));
  }
  writeFileSync(join(own, "form.docx"), "filled in");

  const change = { operation: "modifyFileDownloadPath", fileDownloadPath: "/" } as const;
  expect((await ask(page, "profile/OperationGeneralSetting", change)).code).not.toBe(0);

  await goTo(settings, "个人资料");
  const dialog = settings.getByRole("dialog");
  const leave = async () => {
    await button(settings, "退出登录").click();
    await dialog.getByRole("checkbox").check();
    await dialog.getByRole("button", { name: "退出登录" }).click();
  };
  await ask(page, "debug/disturb", { command: "profile/clearAccountInfo", code: 4, times: 1 });
  await leave();
  await settings.getByText("网络不可用，请稍后再试").waitFor();
  expect(readdirSync(own)).toContain("report.pdf");
  await leave();
  await dialog.getByText(join(own, "form.docx")).waitFor();
  await button(settings, "确定").click();
  await page.locator("#accountInput").waitFor();
  expect(readdirSync(own).sort()).toEqual(["form.docx", "mine.txt"]);
});

test("new rules of the organisation for automatic downloads replace the person's choice once", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const downloads = (await ask(page, "profile/OperationGeneralSetting", { operation: "get" })).data!.fileDownloadPath;
  const path = join(folder(), "sent");
  writeFileSync(path, "sent");
  const sendFile = (name: string) =>
    colleague.ask("message/sendMessage", { conversationId: TOGETHER, file: { name, path, size: 4 } });
  const hasLanded = (name: string) => eventually(() => expect(readdirSync(downloads)).toContain(name));
  await openChat(page, TOGETHER);
  await sendFile("first.txt");
  await hasLanded("first.txt");

  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit(
    (change) => change.run`UPDATE switches SET value = 'false' WHERE key = 'qz244_download_files_automatically'`,
  );
  organisation.close();
  const settings = await openSettings(page);
  await goTo(settings, "文档/文件管理");
  const automatic = box(settings, "小于");
  await eventually(async () => expect(await automatic.isChecked()).toBe(false));
  await sendFile("second.txt");
  await messages(page).filter({ hasText: "second.txt" }).getByRole("button", { name: "下载", exact: true }).waitFor();

  await automatic.check();
  await goTo(settings, "个人资料");
  await goTo(settings, "文档/文件管理");
  expect(await automatic.isChecked()).toBe(true);
  await sendFile("third.txt");
  await hasLanded("third.txt");
  expect(readdirSync(downloads)).not.toContain("second.txt");
});

test("recorded shortcuts work in every program; one in use is marked, and the former one stays", async () => {
  const { page } = await signedIn();
  let settings = await openSettings(page);
  await goTo(settings, "快捷键");
  const row = (name: string) => settings.getByRole("button", { name: new RegExp(`^${name}`) });
  const record = async (name: string, keys: string[], shown: string) => {
    await row(name).click();
    await settings.getByText("按键盘设置快捷键").filter({ visible: true }).waitFor();
    // Answered after the client has released its own hot keys, which would otherwise not reach the page.
    await settings.evaluate(() => ipcInvoke("invoke_globalShortcut", { isRegistered: "F9" }));
    await press(...keys);
    await row(`${name} ${shown.replaceAll("+", "\\+")}`).waitFor();
  };
  const conflicts = settings.getByText("冲突");

  for (const [keys, shown] of [
    ["Control+c", "Ctrl+C"],
    ["Control+q", "Ctrl+Q"], // would end the client
    ["Shift+a", "Shift+A"],
  ] as const) {
    await record("截屏", [keys], shown);
    await conflicts.waitFor();
  }
  await record("截屏", ["Shift+Alt+s"], "Shift+Alt+S"); // this key is the one that opens the main window
  await conflicts.waitFor();
  await record("打开主面板", ["Control+Alt+k"], "Ctrl+Alt+K");
  // The new shortcut works at once, without a click elsewhere.
  await settings.getByText("按键盘设置快捷键").filter({ visible: true }).waitFor({ state: "detached" });
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isFocused"))).toBe(false),
  );
  await press("Control+Alt+k");
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isFocused"))).toBe(true),
  );

  await openSettings(page);
  await row("激活搜索").click();
  await settings.keyboard.press("Shift+Tab"); // moves the focus back and must not be recorded as a hot key
  await settings.getByText("按键盘设置快捷键").filter({ visible: true }).waitFor({ state: "detached" });
  await row("激活搜索 Alt\\+S").click();
  await settings.keyboard.press("Delete");
  await row("激活搜索 无").waitFor();
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("read_user_setting", true))).toMatchObject({
      hotKeys: { openMainWindow: "Control+Alt+K", screenShot: "Shift+Alt+A", focusSearch: "", focusSearch_set: 1 },
    }),
  );
  const alt = 8;
  const giveBack = await bindElsewhere(alt, "s");
  await button(settings, "恢复默认").click();
  await row("激活搜索 Alt\\+S").waitFor();
  await conflicts.waitFor();
  for (const count of [1, 0]) {
    await settings.close();
    settings = await openSettings(page);
    await goTo(settings, "快捷键");
    await eventually(async () => expect(await settings.getByText("冲突").count()).toBe(count));
    giveBack();
  }
});

test("the debug console stores commands without passwords, and test environments can be chosen", async () => {
  const { app, page } = await signedIn();
  await open(page, "showDebugWin");
  const console = await eventually(() => {
    const found = app.pages().find((one) => one.url().includes("#/new") && one !== page);
    if (!found) throw new Error("There is no console");
    return found;
  });
  await console.getByPlaceholder("模块/方法").fill("profile/checkPasswordFormat");
  const params = console.getByPlaceholder("json参数");
  await params.fill("{");
  await button(console, "请求").click();
  await eventually(async () => expect(await console.getByPlaceholder("返回结果").inputValue()).toContain("JSON"));
  await params.fill('{"password":"secret123"}');
  await button(console, "请求").click();
  await button(console, "profile/checkPasswordFormat").click();
  expect(await params.inputValue()).toBe('{"password":""}');
  const settings = await page.evaluate(() => ipcInvoke("read_user_setting", true));
  expect(JSON.stringify(settings)).toContain("checkPasswordFormat");
  expect(JSON.stringify(settings)).not.toContain("secret123");

  await open(page, "showDockerWin");
  const servers = await eventually(async () => {
    for (const one of app.pages()) if (await one.getByText("测试环境一").isVisible()) return one;
    throw new Error("There are no servers");
  });
  await servers.getByRole("textbox").fill("PREVIEW");
  const preview = servers.getByRole("button", { name: /Preview/ });
  await servers.getByText("测试环境一").waitFor({ state: "detached" });
  await preview.click();
  await servers.getByText("切换docker成功").waitFor();
  expect((await ask(page, "utils/getCurrentDocker", {})).data?.docker.dockerId).toBe("test-2");
  await preview.click();
  await eventually(async () => expect((await ask(page, "utils/getCurrentDocker", {})).data?.docker).toEqual({}));
});
