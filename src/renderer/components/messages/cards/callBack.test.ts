/*
 * Plays a double click on a past call and looks at what came of it: the windows opened, the texts
 * shown and whether the message was reported as read. The modules that reach outside the page are
 * mocked, while the stores are real and made anew for each test. One table covers the kinds of
 * call, the other the circumstances in which nobody may be called.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcSend } from "../../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { canCarryCalls } from "../../../lib/callMedia/ability.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useUser } from "../../../store/modules/User.ts";
import { callBack } from "./callBack.ts";

// Vitest moves these calls above the imports, so callBack.ts gets the mocked modules too.
vi.mock("../../../../bridge/pageHelpers.ts");
vi.mock("../../../../bridge/ipcBridge.ts");
vi.mock("../../../lib/windowManager.ts");
vi.mock("../../../lib/callMedia/ability.ts");

/**
 * Collects toasts and dialogs alike, so a case checks the wording and not the way it was shown.
 */
const told: string[] = [];
appHelper.init({
  $toast: ({ tips }: { tips: string }) => told.push(tips),
  $dialog: { show: ({ message }: { message: string }) => told.push(message) },
} as never);

/**
 * User 1 is logged in, which leaves user 2 as the one to call.
 */
const single = { conversationId: "S:1_2", memberList: [{ userId: "1" }, { userId: "2" }] } as ConversationRecord;
/**
 * Still has two members, so the number of members alone would not keep a group from being called.
 */
const group = { ...single, conversationId: "R:7" } as ConversationRecord;
const missed = { messageId: "5", contentType: ContentType.kPVMergeSingleMsg, recordType: 3, hasRead: 0 } as PageMessage;

interface Circumstances {
  isUnable?: boolean;
  isOffline?: boolean;
  isBusy?: boolean;
  isRefused?: boolean;
}

/**
 * Sets up all circumstances on each call, so nothing carries over from an earlier case.
 */
async function doubleClick(inviteType: number | undefined, chat = single, circumstances: Circumstances = {}) {
  const { isUnable = false, isOffline = false, isBusy = false, isRefused = false } = circumstances;
  vi.mocked(canCarryCalls).mockReturnValue(!isUnable);
  useUser().UPDATE_NET_UNAVAILABLE(isOffline);
  // Code 0 means that there is a current room, and so a call in progress.
  engineAnswers({ "voip/getCurrentRoom": { code: isBusy ? 0 : 1 } });
  vi.spyOn($permission, "checkPermission").mockImplementation(async (_, done) => done?.({ code: isRefused ? 20 : 0 }));
  await callBack({ ...missed, inviteType } as PageMessage, chat);
}

const isDotGone = () => vi.mocked(request).mock.calls.some(([command]) => command === "conversation/sendReadState");
/**
 * Of a remote help window only the type is kept, so cases need not list the user and the
 * conversation.
 */
const opened = () => [
  ...vi.mocked(windowManager.showVoipWin).mock.calls.map(([params]) => params),
  ...vi.mocked(windowManager.showRemoteCallingWin).mock.calls.map(([{ type }]) => ({ type })),
];

beforeEach(() => {
  vi.clearAllMocks();
  // Emptied in place, because the functions given to appHelper hold this very array.
  told.length = 0;
  // Has to come before useUser, which takes its store from the active Pinia.
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: "1" as UserId });
});

// Kinds 3 and 4 come back as 1 and 2, since only one person is called. Without a kind it becomes a
// voice call, 2.
test.each([
  [1, { meetingType: 1 }],
  [2, { meetingType: 2 }],
  [3, { meetingType: 1 }],
  [4, { meetingType: 2 }],
  [undefined, { meetingType: 2 }],
  [5, { type: 2 }],
  [6, { type: 3 }],
])("a call of kind %s is called back with the same kind", async (inviteType, expected) => {
  await doubleClick(inviteType);
  expect(opened()).toMatchObject([expected]);
  expect(isDotGone()).toBe(true);
});

// The last column tells whether the red dot goes. It stays in the first three cases, which end
// before the message is marked, and goes in the last two, which end after it.
test.each<[string, ConversationRecord, Circumstances, string[], boolean]>([
  ["in a browser that carries no call", single, { isUnable: true }, ["暂不支持"], false],
  ["in a call", single, { isBusy: true }, ["当前正在通话中"], false],
  ["without a network", single, { isOffline: true }, [], false],
  ["in a group", group, {}, [], true],
  ["without the permission", single, { isRefused: true }, [], true],
])("a click on a call calls nobody %s", async (_, chat, circumstances, texts, dotGone) => {
  await doubleClick(2, chat, circumstances);
  expect([opened(), told, isDotGone()]).toEqual([[], texts, dotGone]);
  expect(vi.mocked(ipcSend).mock.calls.flat().includes("showNoNetworkTips")).toBe(circumstances.isOffline === true);
});
