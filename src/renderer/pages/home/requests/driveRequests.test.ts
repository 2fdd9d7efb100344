/*
 * Sends drive requests to the handler and checks the windows opened, the answers returned and
 * where outcomes are shown. The page channel, the engine bridge and the window manager are mocked,
 * and the callback of each choice is captured so that a test can end the choice itself. The record
 * of open discussions lives in the tested module and is not reset between tests.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import { ipcFunctionWarp, ipcInvoke, ipcInvokeWindow, ipcSendMsgByWinId } from "../../../../bridge/pageHelpers.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { isValidWin } from "../../../lib/windowTool.ts";
import { hearDriveRequest } from "./driveRequests.ts";

vi.mock("../../../../bridge/pageHelpers.ts");
vi.mock("../../../../bridge/ipcBridge.ts");
vi.mock("../../../lib/windowManager.ts");
vi.mock("../../../lib/windowTool.ts");

/** Closes the window of a choice with an answer. */
let end: (answer: { data: unknown }) => void;
/**
 * Keeps only what is sent to the drive, leaving out other engine requests made on the way.
 */
const sent = () => vi.mocked(request).mock.calls.filter(([name]) => name.startsWith("cabora/"));
const ask = (eventName: string, data: object) => hearDriveRequest({ eventName, eventData: { data } } as AnyPush);

beforeEach(() => {
  // Also removes the implementations set by the previous test, so the engine's answers and the
  // captured callback have to be set up again afterwards.
  vi.resetAllMocks();
  setActivePinia(createPinia());
  engineAnswers({});
  // Stands in for the real callback channel: it keeps the function that would receive the result,
  // under a name the opened window would answer to.
  vi.mocked(ipcFunctionWarp).mockImplementation(((callback: typeof end) => {
    end = callback;
    return { name: "choice", type: "IPC_FUNCTION_TYPE" };
  }) as never);
});

const NAMING = "cabora/kelvo_selectContacts";
const SHARING = "cabora/kelvo_selectContactsForMVDrive";
const CHATS = "cabora/kelvo_forwardDocumentsToKelvo";
const CHATS_FOR_ONE = "cabora/kelvo_showForwardDialogForNotaros";
const opens = {
  [NAMING]: "showContactSelector",
  [SHARING]: "showContactSelector",
  [CHATS]: "showChatSelector",
  [CHATS_FOR_ONE]: "showMiniChatSelector",
} as const;
/**
 * The department id is a number here, while the drive is expected to receive it as the text "7".
 */
const people = { selectedUsers: [{ userId: "2" }], selectedDepartments: [{ departmentId: 7 }] };
const asked = { positionX: 900, positionY: 500, requestId: "q", docId: "d", from: "headerbar" };

test.each<[keyof typeof opens, unknown, object, object]>([
  [
    NAMING,
    people,
    { selectedUserIds: ["2"], selectedDepartmentIds: ["7"], selectedConversationIds: [] },
    { selectedUserIds: [], selectedDepartmentIds: [], selectedConversationIds: [] },
  ],
  [
    SHARING,
    people,
    { selectedUserIds: ["2"], selectedDepartmentIds: ["7"] },
    { selectedUserIds: [], selectedDepartmentIds: [] },
  ],
  [CHATS, [{ conversationId: "R:1" }], { selectedConversations: ["R:1"] }, { selectedConversations: [] }],
  [CHATS_FOR_ONE, [{ conversationId: "R:1" }], { selectedConversations: ["R:1"] }, { selectedConversations: [] }],
])("%s is answered once: with the choice, when it is closed, and when no window opens", async (name, ...cases) => {
  // The first expected answer belongs to a made choice, the second to both a closed window and one
  // that failed to open.
  const [choice, chosen, nothing] = cases;
  const open = vi.mocked(windowManager[opens[name]] as () => Promise<number>);
  for (const data of [choice, null, "cannot open"]) {
    // Clears only the recorded calls. The answers of the engine set up before the test must stay
    // in force for all three rounds.
    vi.mocked(request).mockClear();
    open.mockReset();
    if (data === "cannot open") open.mockRejectedValue(new Error("no window"));
    else open.mockResolvedValue(5);
    ask(name, asked);
    // The window opens only after an asynchronous step in some cases, so the choice may not be
    // ended before this.
    await vi.waitFor(() => expect(open).toHaveBeenCalled());
    if (data !== "cannot open") {
      end({ data });
      // Repeats the result as a closing window might. The first call has already settled the
      // choice, so this one must not lead to a second answer.
      end({ data: null });
    }
    const answer = data === choice ? chosen : nothing;
    // The complete list is compared, which proves that there was one answer only and that the
    // question's data came back with it.
    await vi.waitFor(() => expect(sent()).toEqual([[name, { ...answer, request_data: { data: asked } }]]));
  }
});

test("what has become of a choice is told in the window in which the drive has asked", async () => {
  vi.mocked(ipcInvoke).mockResolvedValue(9 as never);
  ask(SHARING, asked);
  await vi.waitFor(() => expect(windowManager.showContactSelector).toHaveBeenCalled());
  end({ data: people });
  // Sent before the answer to the drive is finished, so window 9, noted when the choice began, is
  // still remembered.
  ask("cabora/kelvo_showToast", { message: "已共享" });
  await vi.waitFor(() => expect(ipcSendMsgByWinId).toHaveBeenCalledWith(9, "showToast", "已共享"));

  // Something copied later may be in another one.
  vi.mocked(ipcInvoke).mockResolvedValue(8 as never);
  // By now the answer has been given and window 9 forgotten, so the current window is asked for
  // again and 8 is used.
  ask("cabora/kelvo_showToast", { message: "已复制" });
  await vi.waitFor(() => expect(ipcSendMsgByWinId).toHaveBeenCalledWith(8, "showToast", "已复制"));
});

test("discussions open at their places, and the document is told whether one was minimised or closed", async () => {
  const open = vi.mocked(windowManager.showMiniChat);
  // Counts up before each opening, so the three discussions get the windows 11, 12 and 13.
  let window = 10;
  open.mockImplementation(async () => ++window);
  vi.mocked(isValidWin).mockImplementation(async (id) => id !== 12); // the person has closed this window
  ask("cabora/kelvo_openDiscussWindows", {
    positionX: 100,
    positionY: 600,
    isBottomLeftPosition: true,
    docId: "d",
    conversationIds: ["R:1", "R:2"],
  });
  await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(2));
  ask("cabora/kelvo_openDiscussWindow", {
    positionX: 900,
    positionY: 700,
    isBottomRightPosition: true,
    docId: "e",
    conversationId: "R:3",
  });
  await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(3));
  // The pair starts at a top of 600 - 460 = 140, and each window is moved by another 50 both ways:
  // 150, 190 and 200, 240. The third hangs by its lower right corner: 900 - 340 = 560 and 700 -
  // 460 = 240.
  expect(open.mock.calls.map(([{ x, y }]) => [x, y])).toEqual([
    [150, 190],
    [200, 240],
    [560, 240],
  ]);

  ask("cabora/kelvo_closeDiscussWindow", { docId: "e", conversationId: "R:3" });
  await vi.waitFor(() => expect(ipcInvokeWindow).toHaveBeenCalledWith(13, "close"));
  expect(sent()).toEqual([["cabora/kelvo_onDiscussWindowClose", { conversationId: "R:3", docId: "e" }]]);
  // Naming no document means all remaining discussions. Window 13 was already taken out of the
  // record and 12 is no longer valid, so only 11 is closed.
  ask("cabora/kelvo_hideDiscussWindow", {});
  await vi.waitFor(() => expect(ipcInvokeWindow).toHaveBeenCalledWith(11, "close"));
  expect(ipcInvokeWindow).toHaveBeenCalledTimes(2);
});
