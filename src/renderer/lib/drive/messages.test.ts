/*
 * Tests how messages with drive files or documents are handled, without a real bridge. Faked
 * answers go in through `engineAnswers`, and whatever the person would see, a window or a dialog,
 * is collected in `shown`. The second test covers documents, whose data may be an object or JSON
 * text.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { CaboraApplyInfo } from "../../../bridge/drive.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { type EngineAnswer, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import type { Sketch } from "../../../bridge/testing/sketch.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { type AppContext, appHelper } from "../appHelper.ts";
import type { SomeMessage } from "../message/kinds.ts";
import {
  getNotaroImgSrc,
  getNotaroMsgDescribe,
  judgePermissionAndJumpToPermission,
  openNotaroMsg,
} from "./messages.ts";

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory refers to this array.
 */
const shown = vi.hoisted((): string[] => []);
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../log.ts");
// Whatever method is called on the window manager records its own name instead of opening a
// window.
vi.mock("../windowManager.ts", () => ({
  windowManager: new Proxy({}, { get: (_, name: string) => () => shown.push(name) }),
}));

beforeEach(() => {
  // Emptied in place, because the fakes hold on to this same array.
  shown.length = 0;
  appHelper.init({ dialog: { show: ({ message = "" }) => shown.push(message) } } as unknown as AppContext);
});

const file = { contentType: ContentType.kContentFileQZTARNZoqDisk, cabora: { storeId: "s1" } } as SomeMessage;
const refused = { server_code: -9012, data: { isPermissionOk: false } };

// Columns: name, answer to the permission check, answer about applying, expected result, what was
// shown. In the contradictory case -9012 outweighs `isPermissionOk: true`, yet no window opens,
// since that needs an explicit false.
test.each<[string, EngineAnswer<"cabora/checkCaboraFilePermission">, Sketch<CaboraApplyInfo>, boolean, string[]]>([
  ["a file that may be used", { server_code: 0, data: { isPermissionOk: true } }, {}, true, []],
  ["a deleted one", { ...refused, server_code: -9010 }, {}, false, ["Cabora文件已被所有者删除"]],
  ["one to ask for", refused, { applyInitInfo: { title: "申请" } }, false, ["showCaboraApplyPermission"]],
  ["one asked for", refused, { applyTipInfo: { applyTips: "等待" } }, false, ["showCaboraApplyingPermission"]],
  ["an answer that contradicts itself", { ...refused, data: { isPermissionOk: true } }, {}, false, []],
  ["no answer", { code: 4 }, {}, false, []],
])("whether a file of the drive opens: %s", async (_, check, data, mayGoOn, seen) => {
  engineAnswers({ "cabora/checkCaboraFilePermission": check, "cabora/caboraFileApplyInfo": { data } });
  expect([await judgePermissionAndJumpToPermission(file), shown]).toEqual([mayGoOn, seen]);
});

test("a document in a record is the same as one in a text", async () => {
  const part = { documentType: 1, mainid: "talk" };
  for (const notaro of [part, JSON.stringify(part)]) {
    const message = { contentType: ContentType.LINK, url: "u", conversationId: "R:1", notaro } as SomeMessage;
    // Not awaited: the request goes out before the function first waits, so it can be checked
    // right away.
    openNotaroMsg(message);
    expect(request).toHaveBeenLastCalledWith("cabora/openCaboraLink", {
      url: "u",
      discussId: "talk",
      conversationId: "R:1",
    });
    expect([getNotaroMsgDescribe(message), await getNotaroImgSrc(message)]).toEqual([
      "表格",
      expect.stringContaining("excel"),
    ]);
  }
});
