/*
 * Runs the permission checks from $permission.checkPermission down to the requests, with the
 * engine and the window bridge replaced by mocks. Each check starts from an organisation that
 * allows everything, and a test overrides only the answers it is about. Texts from dialogs and
 * toasts are collected in lists, and open dialogs are answered through permissionDialogs, so a
 * test can follow both the resulting code and what the person sees. Smaller tables at the end
 * cover messages, versions and service names without any dialog.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { DialogOptions } from "../../../bridge/dialog.ts";
import type { UserId, WindowId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import {
  ipcGetMainWinId,
  ipcInvoke,
  ipcInvokeCurrentWindow,
  ipcOn,
  ipcSendMsgByWinId,
} from "../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { type EngineAnswer, type EngineAnswers, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { type AppContext, appHelper } from "../appHelper.ts";
import { Event } from "../event.ts";
import { loadTranslations } from "../translator.ts";
import type { CheckParams, CheckResult } from "./checker.ts";
import { ACTION, CODE, type Code, getAuthTypeByServiceName, getMessageByCode } from "./constant.ts";
import { permissionDialogs } from "./dialogs.ts";
import { $permission } from "./permission.ts";
import { compareVersion } from "./util.ts";

// Vitest moves these calls above the imports, so the modules under test get the mocks from the
// start.
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../../bridge/pageHelpers.ts");

const ann = { userId: "7" as UserId, name: "Ann", unitName: "Bank" } as UserRecord;
const bob = { userId: "8" as UserId, name: "Bob", isExternal: true, isAccepted: true } as UserRecord;

const switches = (changed: object): EngineAnswers => ({
  "features/switch": ({ key }) => {
    // 2.7.0 lies above the lowest version with the cloud service, 2.5.20000, so calls pass unless
    // a test changes it.
    const values: Record<string, string | boolean> = { kCurrentVersionKey: "2.7.0", isOpenQZ248CloudService: true };
    // The value sits in data.data, where isCloudServiceSwitchOpen reads it.
    return { data: { data: { ...values, ...changed }[key] } };
  },
});
/** The organisation allows everything. */
const allowed: EngineAnswers = {
  ...switches({}),
  "profile/canUseVoip": { data: { isSupportVoip: true } },
  "profile/canUseVoipMeeting": { data: { canUseMeeting: true } },
  "profile/canChartWithOutContract": { data: { isOpenOutContact: true, isSelfOpenOutContact: true } },
  "profile/needActiveAuthorization": { needAuth: false },
  "profile/isSaasServiceLogin": { data: { isLogin: true } },
  "profile/isStranger": { data: { isStranger: false } },
  "profile/isOnlyOtherSideFriend": { data: { isOnlyOtherSideFriend: false } },
  "profile/isNeedApplyChatPermission": { data: { result: true } },
};
let shown: string[];
let shownBeside: string[];
let pressed: number;

beforeEach(() => {
  // New lists have to exist before showIn is called below, as it keeps hold of the list it is
  // given.
  [shown, shownBeside, pressed] = [[], [], 0];
  const showIn = (texts: string[]) => (options: DialogOptions, callback?: (result: { index: number }) => void) => {
    texts.push(options.message ?? "");
    // The dialog is answered at once. The variable is read at that moment, so a test may still set
    // it after this setup.
    callback?.({ index: pressed });
  };
  appHelper.init({
    dialog: { show: showIn(shown) },
    // Toasts share the list with the dialogs, so their common order can be tested.
    $toast: ({ tips }: { tips: string }) => shown.push(tips),
    dialogBox: { show: showIn(shownBeside) },
    unitName: (user: UserRecord) => ` · ${user.unitName}`,
  } as unknown as AppContext);
  // Large enough for the contact form, which needs 526 by 320 with its margin, so it opens in this
  // page.
  vi.mocked(ipcInvokeCurrentWindow).mockResolvedValue({ x: 0, y: 0, width: 600, height: 400 });
  // True lets this window start authorising; false stands for another window that is already doing
  // so.
  vi.mocked(ipcInvoke).mockResolvedValue(true);
  // Forgets the recorded calls, since sent() counts those of the current test only.
  vi.mocked(request).mockClear();
  // The cloud state is kept in a module variable and would otherwise carry the switches of one
  // test into the next.
  $permission.resetData();
});

function check(params: CheckParams, denied: EngineAnswers = {}): Promise<CheckResult> {
  // Later entries win, so a test's own answers replace the permissive ones. A second call replaces
  // the answers of the first.
  engineAnswers({ ...allowed, ...denied });
  return new Promise((resolve) => $permission.checkPermission(params, resolve));
}

function answerDialog(code: Code): void {
  // Answering removes the dialog from the set during the loop, which a Set allows.
  for (const dialog of permissionDialogs) dialog.answer(code);
}

const voip = { action: ACTION.voip, user: ann };
const noCloud = switches({ isOpenQZ248CloudService: false });
/**
 * The organisation is open to external contacts but the person is not, which
 * checkExternalPermission reports as outContactOpenedButSelfClose.
 */
const selfClosed = {
  "profile/canChartWithOutContract": { data: { isOpenOutContact: true, isSelfOpenOutContact: false } },
};
const refused = { "profile/filterApplyChatUserIds": { noPermissionUserIds: ["7"] } };

// The columns are a name, the parameters, the changed answers, the expected code and the texts
// shown. Codes are written as numbers, so a changed value in CODE fails here. The same setting can
// count differently by action: without the cloud service a call ends with 3, but a chat or a
// meeting passes with 0.
test.each<[string, CheckParams, EngineAnswers, number, string[]]>([
  ["a call", voip, {}, 0, []],
  [
    "a call while calls are off",
    voip,
    { "profile/canUseVoip": { code: 1 } },
    30,
    ["管理员已关闭音视频通话功能，无法发起通话，如有疑问请联系管理员"],
  ],
  [
    "a call without cloud services",
    voip,
    noCloud,
    3,
    ["管理员已关闭音视频通话功能，无法发起通话，如有疑问请联系管理员"],
  ],
  [
    "a call by an old server",
    voip,
    switches({ kCurrentVersionKey: "2.5.19999" }),
    2,
    ["后台版本过低，请更新后使用音视频通话"],
  ],
  [
    "a call to somebody who has left",
    { ...voip, user: { ...ann, isUserDeleted: true } },
    {},
    33,
    ["对方已离职，无法发起通话"],
  ],
  [
    "a call to a stranger",
    { ...voip, user: bob },
    { "profile/isStranger": { data: { isStranger: true } } },
    30,
    ["你无权查看Bob的个人信息，也无权向Bob发起通话。"],
  ],
  ["a call to somebody refused", voip, refused, 20, ["你没有权限和Ann · Bank聊天/通话"]],
  ["a meeting without cloud services", { action: ACTION.meeting }, noCloud, 0, []],
  ["a chat", { action: ACTION.goChat, user: ann }, noCloud, 0, []],
  ["a chat with nobody", { action: ACTION.goChat, users: [] }, {}, 1, []],
  ["a chat outside that was not accepted", { action: ACTION.goChat, user: { ...bob, isAccepted: false } }, {}, 22, []],
  ["a look at people outside, switched off", { action: ACTION.externalContact }, selfClosed, 0, []],
  [
    "a chat outside, switched off",
    { action: ACTION.externalChat },
    selfClosed,
    52,
    ["无外部沟通权限，可向管理员申请。"],
  ],
])("the permission for %s", async (_, params, denied, code, texts) => {
  expect((await check(params, denied)).code).toBe(code);
  // The whole list is compared, so an additional dialog or toast fails the test too.
  expect(shown).toEqual(texts);
});

test.each<[string, () => void, number]>([
  ["goes on when it is given", () => answerDialog(CODE.success), CODE.success],
  ["ends when it fails", () => answerDialog(CODE.authFailed), CODE.authFailed],
  ["ends when all dialogs are closed", () => Event.$emit("closeAllDialog"), CODE.authCanceled],
])("a call that needs an authorisation %s", async (_, end, code) => {
  // Not awaited yet, because the check settles only after the dialog has been answered.
  const checked = check(voip, { "profile/needActiveAuthorization": { needAuth: true } });
  await vi.waitFor(() => expect([...permissionDialogs]).toMatchObject([{ options: { type: "voip" } }]));
  end();
  expect((await checked).code).toBe(code);
  // Whatever the outcome, the last message has to report the end, or other windows would go on
  // waiting for their turn.
  expect(vi.mocked(ipcInvoke).mock.lastCall).toEqual(["end_authorisation"]);
});

test("a window that is too small for authorising asks the main one, and accepts only the own answer", async () => {
  vi.mocked(ipcInvokeCurrentWindow).mockResolvedValue({ x: 0, y: 0, width: 399, height: 500 });
  // The first question for the main window yields nothing and the second yields 1; the request
  // must still arrive there.
  vi.mocked(ipcGetMainWinId)
    .mockResolvedValueOnce(undefined)
    .mockResolvedValueOnce(1 as WindowId);
  const checked = check(voip, { "profile/needActiveAuthorization": { needAuth: true } });
  await vi.waitFor(() => expect(ipcSendMsgByWinId).toHaveBeenCalled());
  // The fifth argument identifies the request and has to come back with the answer.
  const [main, name, , , request] = vi.mocked(ipcSendMsgByWinId).mock.lastCall as unknown[];
  const [answer, hear] = vi.mocked(ipcOn).mock.lastCall as [string, (code: Code, request: unknown) => void];
  expect([main, name, answer, permissionDialogs.size]).toEqual([1, "showAuthDialog", "onAuthCallback", 0]);
  // An answer to another request comes first. If it were accepted, the check would end with
  // authFailed instead of success.
  hear(CODE.authFailed, "of another");
  hear(CODE.success, request);
  expect((await checked).code).toBe(CODE.success);
});

test("while another window is authorising, this one does not ask too", async () => {
  vi.mocked(ipcInvoke).mockResolvedValue(false);
  const result = await check({ action: ACTION.externalChat, onlyAuth: true, authExpired: true });
  // The person gets a toast only, and no dialog opens in this page.
  expect([result.code, shown, permissionDialogs.size]).toEqual([CODE.authIng, ["正在授权"], 0]);
});

test("if the engine does not answer, the check ends with a message", async () => {
  // Has to come before the check, so that its time limit runs on the fake clock.
  vi.useFakeTimers();
  // This promise never settles, so only the time limit can end the check.
  const checked = check(voip, { "profile/canUseVoip": new Promise(() => {}) });
  await vi.advanceTimersByTimeAsync(20_000);
  expect([(await checked).code, shown]).toEqual([CODE.noAnswer, ["服务器没有响应，请稍后重试"]]);
  // Later tests wait with real time again.
  vi.useRealTimers();
});

const ADD = "profile/operateExternalUserOrApply";
/**
 * The source 102 is the group chat, as the text expected for a refusal below shows.
 */
const stranger = { action: ACTION.addContact, userId: "8" as UserId, addFrom: 102 };
const checked = { code: 0, data: { isStranger: true } };
/**
 * The text comes as a field of an object, one of the two forms that textIn reads.
 */
const said = { message: "服务器的话" };

/** The engine's answers in their order. The last one is repeated. */
function add([...answers]: EngineAnswer<typeof ADD>[], denied: EngineAnswers = {}) {
  // The parameter's pattern copies the list, so shift leaves the arrays of the tests whole.
  return check(stranger, { ...denied, [ADD]: () => (answers.length > 1 ? answers.shift()! : answers[0]!) });
}
const sent = () => vi.mocked(request).mock.calls.flatMap(([command, args]) => (command === ADD ? [args] : []));

// The last column lists the operation of each request in order: 6 checks and 1 adds. A check that
// finds no stranger or meets a refusal stops at [6]. The code -2081 rejects the source, so the add
// is repeated, which gives [6, 1, 1]. For code 7 the client's own 添加失败 replaces the server's text,
// but the missing real name has no text of its own and shows the server's.
test.each<[string, EngineAnswer<typeof ADD>[], Code, string[], number[]]>([
  ["who is one already", [{ data: { isStranger: false } }], CODE.success, ["已添加"], [6]],
  ["who needs no words", [checked, { code: 0 }], CODE.success, ["已发送"], [6, 1]],
  ["when the way to them is unknown", [checked, { code: -2081 }, { code: 0 }], CODE.success, ["已发送"], [6, 1, 1]],
  ["who refuses it", [{ code: -3510, ...said }], 65, ["由于对方的隐私设置，你无法通过群聊将其加到通讯录"], [6]],
  ["which fails at the end", [checked, { code: 7, ...said }], CODE.addFailed, ["添加失败"], [6, 1]],
  ["without a real name", [{ code: -2016, ...said }], CODE.unRealName, ["服务器的话"], [6]],
  ["while nobody answers", [{ code: 4 }], CODE.noAnswer, ["服务器没有响应，请稍后重试"], [6]],
])("a contact is added %s", async (_, answers, code, texts, operations) => {
  expect([(await add(answers)).code, shown]).toEqual([code, texts]);
  expect(sent().map((args) => (args as { operateType: number }).operateType)).toEqual(operations);
});

test("somebody who still has the person as a contact gets no new application", async () => {
  const known = {
    "profile/isOnlyOtherSideFriend": async () => ({ data: { isOnlyOtherSideFriend: sent().length < 2 } }),
  };
  expect([(await add([checked, { code: 0 }], known)).code, shown]).toEqual([CODE.success, ["已添加"]]);
});

test("an application that needs a text sends what the person writes, and a double click asks once", async () => {
  // Each of the two runs sends its own check, but their equal options lead askHere to the same
  // dialog.
  const results = Promise.all([add([{ code: -2013 }]), add([{ code: -2013 }])]);
  await vi.waitFor(() => expect([...permissionDialogs]).toMatchObject([{ options: { userId: "8", from: 102 } }]));
  await vi.waitFor(() => expect(sent()).toHaveLength(2));
  // One answer settles both runs, and a cancelled form shows no text.
  for (const dialog of permissionDialogs) dialog.answer({ code: CODE.addCanceled });
  expect([(await results).map(({ code }) => code), shown]).toEqual([[CODE.addCanceled, CODE.addCanceled], []]);
  expect(permissionDialogs.size).toBe(0);
});

test("an expired authorisation is renewed, and then the contact is added", async () => {
  // Confirms the message about the expiry, which leads on to the authorisation dialog.
  pressed = 1;
  // After the renewal the whole procedure starts again, so a check and an add follow the first
  // refusal.
  const result = add([{ code: -18000088 }, checked, { code: 0 }]);
  await vi.waitFor(() => expect([...permissionDialogs]).toMatchObject([{ options: { authExpired: true } }]));
  answerDialog(CODE.success);
  expect([(await result).code, shown]).toEqual([CODE.success, ["外部沟通授权已过期，请重新授权后使用", "已发送"]]);
});

test("contacts can be added without the cloud service too", async () => {
  expect((await add([checked, { code: 0 }], noCloud)).code).toBe(CODE.success);
  expect(sent()).toHaveLength(2);
});

test("a check of several people names those who have to be left out", async () => {
  const denied = { "profile/filterApplyChatUserIds": { applyUserIds: ["8"] } };
  const users = [ann, bob];
  const result = await check({ action: ACTION.addGroupMember, users, handle: false }, denied);
  // Only Bob needs an application, so he alone is named, both as a record and by id. The same
  // answer for a chat with a single person gives 21 instead of 20.
  expect(result).toMatchObject({ code: 20, noPermissionUsers: [bob], noPermissionUserObj: { 8: "8" } });
  expect(
    (await check({ action: ACTION.goChat, user: ann }, { "profile/filterApplyChatUserIds": { applyUserIds: ["7"] } }))
      .code,
  ).toBe(21);
});

test("a dialog for a window that is too small opens beside it", async () => {
  // The text has to appear in dialogBox, while the page's own dialog stays unused.
  vi.mocked(ipcInvokeCurrentWindow).mockResolvedValue({ x: 0, y: 0, width: 499, height: 300 });
  await check(voip, refused);
  await vi.waitFor(() => expect([shown, shownBeside]).toEqual([[], ["你没有权限和Ann · Bank聊天/通话"]]));
});

// Success has no text even if the server sent one, a code unknown to the table takes the server's,
// and a known one keeps the client's.
test.each([
  [CODE.success, undefined],
  [CODE.authExpired, "x"],
  [CODE.addFailed, "添加失败"],
])("the text for code %i and the server's own text", (code, text) => {
  expect(getMessageByCode(code, "x")).toBe(text);
});

// Parts are compared as numbers from the left: 10.0 beats 2.5.20000 although it sorts lower as
// text, and 2.6 wins at its second part. 2.5 lacks the third part and falls short, as does 2.5.x,
// whose third part is no number.
test.each([
  ["2.5.20000", true],
  ["2.6", true],
  ["3", true],
  ["10.0", true],
  ["2.5.19999", false],
  ["2.5", false],
  ["1.99.99999", false],
  ["2.5.x", false],
  ["", false],
])("version %j has the cloud service: %j", (version, has) => {
  expect(compareVersion(version)).toBe(has);
});

test.each([
  ["会议", "meeting"],
  ["Meeting", "meeting"],
  ["外部沟通", "external"],
  ["a newer one", "cloud"],
])("in English, a service is recognised by its name in either language: %s", async (name, type) => {
  vi.stubGlobal("document", { documentElement: {} });
  await loadTranslations("?lang=en_US");
  // Registered before the expectation, so the language is set back for later tests even if this
  // one fails.
  onTestFinished(() => loadTranslations("?lang=zh_CN"));
  expect(getAuthTypeByServiceName(name)).toBe(type);
});
