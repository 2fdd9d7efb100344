/*
 * Checks which kinds a message belongs to and how its state is read, using messages with only the
 * few fields that matter. For the kinds, all the rules run on each message, so a rule that begins
 * to match too much fails a row that does not even mention it.
 */
import { expect, test } from "vitest";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { getIsControlMsg, isNeedAddFriendsMsg } from "./events.ts";
import * as kinds from "./kinds.ts";
import { hasUnTake, isDownloadFailed, isEnterNeedReadMode, isShowSendFailedBtn, shouldConfirm } from "./state.ts";

/**
 * The prefix keeps out the function kinds, which returns a rule and would therefore count as true
 * for every message. A rule exported under two names would be listed twice.
 */
const namesOf = (message: Partial<PageMessage>) =>
  Object.entries(kinds)
    .filter(([name, rule]) => name.startsWith("is") && (rule as kinds.MessageRule)(message))
    .map(([name]) => name);

// Kinds overlap, so a row lists every match: type 34 is both a file and a file sent between
// devices. Type 221 needs a storeId as well and is of no kind without it.
test.each<[message: Partial<PageMessage>, expected: string[]]>([
  [{ contentType: 13 }, ["isLinkMsg"]],
  [{ contentType: 13, notaro: { documentType: 0, mainid: "", mainidDesc: "" } }, ["isNotaroMsg"]],
  [
    { contentType: 13, notaro: { documentType: 0, mainid: "1", mainidDesc: "" } },
    ["isNotaroDiscussMsg", "isNotaroMsg"],
  ],
  [{ contentType: 13, notaro: { documentType: 0, mainid: "", mainidDesc: "" }, isSaasMessage: true }, ["isSaasMsg"]],
  [{ contentType: 221, cabora: {} }, []],
  [{ contentType: 221, cabora: { storeId: "1" } }, ["isCaboraFileMsg"]],
  [{ contentType: 34 }, ["isFileMsg", "isP2pFile"]],
  [{ contentType: 0, innerCustomCopy: 1001 }, ["isForwardMsg", "isTextMsg"]],
  [{}, []],
])("the message %j is of kind %j", (message, expected) => {
  expect(namesOf(message).sort()).toEqual(expected);
});

test("red packets count as events and not as text", () => {
  expect([26, 76, 1002, 0, undefined].map((type) => getIsControlMsg(type as PageMessage["contentType"]))).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
  expect(isNeedAddFriendsMsg({ contentType: 1011, extraContent: "kelvo://notfriend?id=1" })).toBe(true);
});

// The answers are worked out while the table is built, so a rule that throws stops the whole file
// and not just its row. Neighbouring rows often differ in one field, such as recordType 3 and 4.
test.each<[what: string, answer: boolean, expected: boolean]>([
  ["a receipt wanted from the reader", shouldConfirm({ flag: 2 }), true],
  ["a receipt wanted by the reader", shouldConfirm({ flag: 2, isSelf: true }), false],
  ["a receipt given", shouldConfirm({ flag: 2, hasConfirm: true }), false],
  ["receipts for everything", isEnterNeedReadMode({ flag: 16384 | 131072 }), false],
  ["a call missed", hasUnTake({ contentType: 40, recordType: 3 }), true],
  ["a call taken", hasUnTake({ contentType: 40, recordType: 4 }), false],
  ["sending failed", isShowSendFailedBtn({ isSelf: true, sendStatus: "sendFail" }), true],
  ["sending failed, in the history", isShowSendFailedBtn({ isSelf: true, sendStatus: "sendFail" }, 4), false],
  ["a verdict on somebody's file", isShowSendFailedBtn({ checkFileResultType: 2 }), true],
  ["neither asked for nor there", isDownloadFailed({ fileStatus: "" }), true],
  ["there", isDownloadFailed({ fileStatus: "", fileLocalPath: "/a" }), false],
])("the state of a message: %s", (_, answer, expected) => {
  expect(answer).toBe(expected);
});
