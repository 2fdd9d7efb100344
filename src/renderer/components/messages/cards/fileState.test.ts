/*
 * Checks which button and which line of text a file's card gets, without drawing a card. The first
 * table covers files at rest: each row lays a few fields over one received message and asks both
 * functions with the same state of the disk. The second covers running transfers, where the task
 * decides and the fields of the message no longer count. Rows that name no source are tested as in
 * the main list.
 */
import { expect, test, vi } from "vitest";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { createFileLoad, type FileLoad } from "../../../lib/message/transferTasks.ts";
import { fileButtonOf, fileWordsOf, type OnDisk } from "./fileState.ts";

// Vitest moves this call above the imports, so the modules under test already load with the mocked
// bridge.
vi.mock("../../../../bridge/ipcBridge.ts");

const { main, favorite, historyMsg } = MessageSource;
/**
 * The base of every row: 1024 bytes and no `fileSizeStr`, so a file without a problem reads "1.0
 * K", worked out from `size`.
 */
const received = {
  contentType: 3,
  messageId: "1",
  fileId: "f",
  size: 1024,
  sendStatus: "",
  isSelf: false,
} as PageMessage;
const own = { isSelf: true, sendStatus: "sendOk" } as const;
/**
 * The equal device ids mean that the file was not taken elsewhere, so the prefix of `fileId`
 * decides the text. The row with `recieveDeviceId` "b" changes that, because the devices are
 * compared first.
 */
const direct = { contentType: 34, fileId: "FileP2pPrefixKey1", selfDeviceId: "a", recieveDeviceId: "a" } as const;
const missing = { isThere: false };
const running = (more: Partial<FileLoad>) => ({ ...createFileLoad(received), ...more });

// The columns are the name, the changed fields, the state of the disk, the button, the text and
// the source. Some rows depend on the order of the checks: a damaged file is there and still gets
// "retry", because `isEmpty` is tested before `isThere`. A failed file with a verdict gets "retry"
// in a history but no button in the main list.
test.each<[string, Partial<PageMessage>, OnDisk, string | undefined, string, MessageSource?]>([
  ["not fetched", {}, missing, "download", "1.0 K"],
  ["not known yet", {}, {}, undefined, "1.0 K"],
  ["fetched", { fileStatus: "downloaded" }, { isThere: true }, undefined, "1.0 K"],
  ["deleted since", { fileStatus: "downloaded" }, missing, "download", "1.0 K"],
  ["damaged", { fileStatus: "downloaded" }, { isThere: true, isEmpty: true }, "retry", "1.0 K"],
  ["cancelled", { fileStatus: "downloadCancel" }, missing, "download", "1.0 K"],
  ["failed", { fileStatus: "failed", msgErrorStr: "磁盘已满" }, missing, "retry", "磁盘已满"],
  ["expired", { isFileExpired: true, fileStatus: "failed" }, missing, undefined, "文件已过期或已被清理"],
  ["only to be read online", { onlyOnlinePreview: true }, missing, undefined, "1.0 K"],
  ["kept in the other network", { isNetworkLimited: true }, missing, undefined, "1.0 K"],
  ["warned of", { checkFileResultType: 3, fileStatus: "failed" }, missing, undefined, "下载已停止"],
  ["blocked, in a history", { checkFileResultType: 2, fileStatus: "failed" }, missing, "retry", "下载失败", historyMsg],
  ["not checked", { checkFileFailed: true, fileStatus: "downloaded" }, missing, "download", "下载失败"],
  ["not sent", { ...own, sendStatus: "sendFail", msgErrorStr: "上传失败" }, missing, undefined, "上传失败"],
  ["stopped", { ...own, sendStatus: "sendFail", checkFileResultType: 3 }, missing, undefined, "发送已停止"],
  [
    "sent, and warned of when it is fetched again",
    { ...own, checkFileResultType: 3 },
    missing,
    undefined,
    "下载已停止",
  ],
  ["sent, and gone here", own, missing, "download", "1.0 K"],
  ["still on its sender's device", direct, missing, undefined, "文件不存在"],
  ["taken by another device", { ...direct, recieveDeviceId: "b" }, missing, undefined, "已在其他设备接收"],
])("the button and text of a file that is %s", (_, fields, onDisk, button, words, source = main) => {
  const message = { ...received, ...fields };
  expect(fileButtonOf(message, undefined, onDisk, source)).toBe(button);
  expect(fileWordsOf(message, undefined, onDisk, source).texts).toEqual([words]);
});

// `persent` is printed as it is, so 0.3 gives "0.3%" and not "30%". A `remainTime` of "0" counts
// as no time, and an upload without a time shows its percentage instead of its speed.
test.each<[Partial<FileLoad>, string[], MessageSource?]>([
  [{ speed: "1.5M/S", remainTime: "00:12" }, ["1.5M/S", "剩余 00:12"]],
  [{ type: "upload", persent: 0.3, remainTime: "0" }, ["0.3%"]],
  [{ type: "upload", persent: 0.3 }, ["上传中（0.3%）"], favorite],
  [{ type: "compress", speed: "正在压缩中(3%)" }, ["正在压缩中(3%)"]],
  [{ isP2p: true, speed: "9.0K/S", remainTime: "00:12" }, ["局域网加速（9.0K/S）"]],
  [{ speed: "检测中...", remainTime: "" }, ["检测中..."]],
])("the progress of a transfer with %o", (more, texts, source = main) => {
  const task = running(more);
  expect(fileWordsOf(received, task, missing, source).texts).toEqual(texts);
  // The only row for favourites is an upload, so the source alone is enough here to tell when the
  // cancel button is left out.
  expect(fileButtonOf(received, task, missing, source)).toBe(source === favorite ? undefined : "cancel");
});
