/*
 * Tests the presentation of documents in a call: choosing a file, turning pages, failures, zoom,
 * upload amounts and drawn lines. The bridge is mocked, so requests get their replies from answers
 * and events are sent in by push. Results are read from the call, the document state, the dialogs
 * and the recorded requests. The helpers choose, watch and arrive work on the objects that
 * beforeEach creates, and a presentation has to start before its pages arrive, because the start
 * sets the page count.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvoke, ipcInvokeCurrentWindow } from "../../../../bridge/pageHelpers.ts";
import type { Pushes } from "../../../../bridge/pushes.ts";
import { type EngineAnswers, engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../../bridge/testing/enginePushes.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { loadPicture } from "../../../lib/localPicture.ts";
import { type CallState, createCallState } from "../callState.ts";
import type { CallCore } from "../useCall.ts";
import { DocSharePainter } from "./DocSharePainter.ts";
import { changeDocRate, createDocumentState } from "./documentState.ts";
import { uploadAmounts } from "./uploadAmounts.ts";
import { type DocumentShow, useDocumentShow } from "./useDocumentShow.ts";

// Vitest moves these calls above the imports, so the modules under test already receive the mocked
// versions.
vi.mock("../../../../bridge/pageHelpers.ts");
vi.mock("../../../../bridge/ipcBridge.ts");
vi.mock("../../../lib/localPicture.ts");

const [ME, CHEN] = ["1", "2"] as [UserId, UserId];
const show = vi.fn();
const $toast = vi.fn();
// This runs once for the file, so all tests share the two mocks, and beforeEach has to clear their
// calls.
appHelper.init({ $dialog: { show }, $toast } as never);

let scope: EffectScope;
let call: CallState;
let documents: DocumentShow;
let answers: EngineAnswers;

beforeEach(() => {
  vi.clearAllMocks();
  setActivePinia(createPinia());
  vi.stubGlobal("screen", { availWidth: 1920, availHeight: 1080 });
  answers = { "voip/getDocShareInfo": { code: 1 } };
  // The object itself is handed over, so a test can add a reply later, as the one with a failing
  // voip/startShareDoc does.
  engineAnswers(answers);
  vi.mocked(ipcInvokeCurrentWindow).mockResolvedValue([360, 642]);
  vi.mocked(loadPicture).mockResolvedValue({ naturalWidth: 1860, naturalHeight: 2000 } as HTMLImageElement);
  call = Object.assign(createCallState(), { meetingType: 2, plist: [{ userId: CHEN, name: "陈志远" }] });
  // The scope takes the place of a component: stopping it in afterEach ends the effects that
  // useDocumentShow has set up.
  scope = effectScope();
  const core = { call, myId: ME, getShareUserName: () => (call.shareUserId === CHEN ? "陈志远" : "") };
  documents = scope.run(() => useDocumentShow(core as CallCore))!;
});
afterEach(() => scope.stop());

const push = async <Name extends keyof Pushes>(...given: Parameters<typeof enginePushes<Name>>) => {
  enginePushes(...given);
  await new Promise(setImmediate); // waits for pending promises
};
/**
 * Both ends are included: arrive(0, 4) reports five pictures.
 */
const arrive = (from: number, to: number) =>
  push("voip/docSharePageDownloadFinished", {
    images: Array.from({ length: to - from + 1 }, (_, place) => ({
      pageIndex: from + place,
      path: `/${from + place}.jpg`,
    })),
  });
const watch = (pageCount: number) => push("voip/docShareStarted", { topic: "a.pdf", shareUserId: CHEN, pageCount });

async function choose(path: string): Promise<void> {
  vi.mocked(ipcInvoke).mockResolvedValueOnce({ canceled: false, filePaths: [path] });
  await documents.documentShowBtn(async () => {});
}

/**
 * Gives the arguments of each request with this name in the order of the calls, so the length
 * counts them and at(-1) is the latest.
 */
const asked = (command: string) =>
  vi.mocked(request).mock.calls.flatMap(([name, args]) => (name === command ? [args] : []));

test("a chosen file is presented once it is converted, and others see its pages", async () => {
  await choose("/home/lin/a.pdf");
  expect(asked("voip/docShareFromFile")).toEqual([{ filePath: "/home/lin/a.pdf" }]);
  expect(call).toMatchObject({ documentShowVisible: true, isDocShareInitiate: true, docShareFileName: "a.pdf" });
  await push("voip/docShareUploadFinish");
  expect(documents.state.documentStatus).toBe(2);
  await push("voip/docShareConvertFinish", { topic: "", pageCount: 5 });
  // The push had an empty topic, so the name has to come from the chosen file.
  expect(asked("voip/startShareDoc")).toEqual([{ topic: "a.pdf" }]);
  expect(asked("voip/docShareDownloadPage")).toEqual([{ startIndex: 0, endIndex: 4 }]);

  await arrive(0, 4);
  // The picture of 1860 by 2000 is narrowed to 930, which gives a height of 2000 * 930 / 1860 =
  // 1000.
  expect(documents.state).toMatchObject({
    documentStatus: 1,
    isSidebarVisible: true,
    imgSize: { width: 930, height: 1000 },
  });
  documents.pages.changeCurPage(3);
  expect(asked("voip/docShareJumpToPage")).toEqual([{ pageIndex: 3 }]);
});

test("a document that is cancelled while it is converted is not presented", async () => {
  await choose("/a.pdf");
  await documents.stopDocumentShow();
  // The conversion finishes after the stop, and this late event must not start the presentation.
  await push("voip/docShareConvertFinish", { topic: "a.pdf", pageCount: 5 });
  expect(asked("voip/stopShareDoc")).toHaveLength(1);
  expect(asked("voip/startShareDoc")).toEqual([]);
});

test("viewers cannot turn pages, and see the presenter's page as soon as it has loaded", async () => {
  await watch(30);
  // Only ten pages are requested at first: min(30, 10) - 1 = 9.
  expect(asked("voip/docShareDownloadPage")).toEqual([{ startIndex: 0, endIndex: 9 }]);
  await arrive(0, 9);
  expect(documents.state).toMatchObject({ documentStatus: 1, isSidebarVisible: false });
  documents.pages.changeCurPage(1);
  expect($toast).toHaveBeenCalledWith({ tips: "仅支持演示人翻页" });

  // Page 20 has no picture yet, so it is remembered as the awaited page, and the open one stays
  // until it arrives.
  await push("voip/docShareJumpToPage", { pageIndex: 20 });
  expect(asked("voip/docShareDownloadPage").at(-1)).toEqual({ startIndex: 0, endIndex: 20 });
  await arrive(0, 10);
  expect(documents.state.docCurPage).toBe(0);
  await arrive(0, 20);
  expect(documents.state.docCurPage).toBe(20);
});

test("while somebody presents, the button only shows who it is", async () => {
  await watch(3);
  await choose("/a.pdf");
  expect($toast).toHaveBeenCalledWith({ tips: "陈志远正在演示中" });
  expect(asked("voip/docShareFromFile")).toEqual([]);
});

test("pages are loaded before the thumbnails reach them, and the open one stays visible", async () => {
  await watch(30);
  // This must be set before the first pages arrive, because the first picture is measured then. A
  // thumbnail now takes 120 / 120 * 170 + 30 = 200 pixels.
  vi.mocked(loadPicture).mockResolvedValue({ naturalWidth: 120, naturalHeight: 170 } as HTMLImageElement);
  await arrive(0, 14);
  const { state, pages } = documents;
  // (1800 + 1200) / 200 = 15, and pages 0 to 14 are there, so the only request is still the first
  // one.
  pages.fetchAhead(1800);
  expect(asked("voip/docShareDownloadPage")).toHaveLength(1);
  // (2000 + 1200) / 200 = 16, so page 15 is needed too.
  pages.fetchAhead(2000);
  expect(asked("voip/docShareDownloadPage").at(-1)).toEqual({ startIndex: 0, endIndex: 15 });
  state.docCurPage = 9;
  // Page 9 begins at 9 * 200 = 1800 and ends at 2000. From 0 the column moves down to 2000 - 652 =
  // 1348, at 1500 the page is already visible, and from 2500 the column moves up to 1800.
  expect([0, 1500, 2500].map(pages.columnPlace)).toEqual([1348, 1500, 1800]);
});

// The code selects the text, but the two rows with code 7 show that a message sent along replaces
// the general one.
test.each([
  [12, "", "打开文件失败"],
  [41, "", "文档上传失败"],
  [45, "", "文档大小超过限制，暂不支持演示"],
  [7, "", "文档共享失败"],
  [7, "别的原因", "别的原因"],
])("code %i with the message '%s' shows %s and ends the presentation", async (code, message, text) => {
  await choose("/a.pdf");
  await push("voip/docShareError", { code, data: { message } });
  expect(show).toHaveBeenCalledWith(expect.objectContaining({ message: text }));
  await vi.waitFor(() => expect(call.documentShowVisible).toBe(false));
});

test("the second of two presenters sees the first one's document", async () => {
  await choose("/a.pdf");
  await watch(3);
  await arrive(0, 2);
  // The error ends only the own attempt: the pages that have arrived from the other presenter stay
  // open.
  await push("voip/docShareError", { code: 46, data: { message: "" } });
  expect(show).toHaveBeenCalledWith(expect.objectContaining({ message: "陈志远正在演示中" }));
  expect(call).toMatchObject({ documentShowVisible: true, isDocShareInitiate: false });
  expect(documents.state.documentStatus).toBe(1);
});

test("the failure of the own document does not hide one that somebody else presents meanwhile", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  // The dialog stays open until resolve is called, so the other presentation starts between the
  // failure and the closing of the dialog.
  show.mockReturnValueOnce(promise);
  await choose("/a.pdf");
  await push("voip/docShareError", { code: 12, data: { message: "" } });
  await watch(3);
  resolve();
  await arrive(0, 2);
  expect(call).toMatchObject({ documentShowVisible: true, shareUserId: CHEN });
});

test("a document that others cannot see is not shown as presented", async () => {
  await choose("/a.pdf");
  answers["voip/startShareDoc"] = { code: 1 };
  await push("voip/docShareConvertFinish", { topic: "a.pdf", pageCount: 5 });
  expect(show).toHaveBeenCalledWith(expect.objectContaining({ message: "文档共享失败" }));
  expect(asked("voip/docShareDownloadPage")).toEqual([]);
  await vi.waitFor(() => expect(call.documentShowVisible).toBe(false));
});

test("if the first page cannot be shown, the presentation ends", async () => {
  // measure catches the rejection and reports it as an error, so the failure ends in a dialog.
  vi.mocked(loadPicture).mockRejectedValue(new Error());
  await watch(3);
  await arrive(0, 2);
  expect(show).toHaveBeenCalledWith(expect.objectContaining({ message: "文件格式错误" }));
  await vi.waitFor(() => expect(call.documentShowVisible).toBe(false));
});

test("zooming works in steps and has limits", () => {
  const state = createDocumentState();
  const go = (to: "larger" | "smaller", steps: number) => {
    for (let step = 0; step < steps; step++) changeDocRate(state, to);
    return [state.documentSizeRate, state.smallest, state.biggest];
  };
  // The third step already reaches 25; the fourth finds no smaller rate and keeps it.
  expect(go("smaller", 4)).toEqual([25, true, false]);
  expect(go("larger", 1)).toEqual([50, false, false]);
  // From 50, seven steps lead to 400, and the eighth changes nothing.
  expect(go("larger", 8)).toEqual([400, false, true]);
});

// The percentage comes from the truncated amounts: 3.5 MB counts as 3, so 1 of 3 gives 33. Above
// GB there is no further unit, hence 2048 GB.
test.each([
  [{ current: 0, total: 0 }, "0 of 0 Byte, 0 %"],
  [{ current: 500, total: 1000 }, "500 of 1000 Byte, 50 %"],
  [{ current: 1024, total: 1024 }, "1 of 1 KB, 100 %"],
  [{ current: 3000, total: 3000 }, "2 of 2 KB, 100 %"],
  [{ current: 2 ** 20, total: 3.5 * 2 ** 20 }, "1 of 3 MB, 33 %"],
  [{ current: 2 ** 40, total: 2 ** 41 }, "1024 of 2048 GB, 50 %"],
])("a page with %o is shown as %s", (progress, text) => {
  const { sent, whole, unit, percent } = uploadAmounts(progress);
  expect(`${sent} of ${whole} ${unit}, ${percent} %`).toBe(text);
});

test.each([
  ["a dot", 0, ["arc", "fill"]],
  ["a line", 20, ["moveTo", "lineTo", "stroke"]],
  ["an arrow", 100, ["lineTo", "lineTo", "lineTo", "lineTo", "lineTo", "lineTo", "fill"]],
])("a drawn line becomes %s when it is %i pixels long", (_, length, steps) => {
  const done: string[] = [];
  // Reading an unknown property gives a function that records its name. Assignments such as
  // fillStyle land on the target and are not recorded.
  const context = new Proxy({ canvas: { width: 1000, height: 1000 } } as Record<PropertyKey, unknown>, {
    get: (target, name) => target[name] ?? (() => done.push(String(name))),
  });
  const painter = new DocSharePainter();
  painter.bindContext({ getContext: () => context } as never);
  // Binding has already painted once, and its clearRect must not count.
  done.length = 0;
  // On 1000 pixels, ten page units are one pixel, so the line is exactly length pixels long.
  // Without complete, no timer is started.
  painter.draw(ME, { lines: [{ start: { x: 100, y: 100 }, end: { x: 100 + 10 * length, y: 100 } }] });
  expect(done).toEqual(["clearRect", "beginPath", ...steps]);
});
