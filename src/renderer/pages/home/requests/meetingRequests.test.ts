/*
 * Checks meeting requests from the incoming push to the reply, with both bridges, the window
 * manager and the switches mocked. A test sends a push through ask, waits until a window operation
 * is called, ends the choice through end and reads the replies from sent. The user store is real
 * but new for each test, with getUsers replaced. The handler returns before its work is done, so
 * its effects are awaited with vi.waitFor.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import { ipcFunctionWarp, ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useUser } from "../../../store/modules/User.ts";
import { configStaticPickerMemberList, hearMeetingRequest } from "./meetingRequests.ts";

vi.mock("../../../../bridge/pageHelpers.ts");
vi.mock("../../../../bridge/ipcBridge.ts");
vi.mock("../../../lib/windowManager.ts");
vi.mock("../../../lib/switches.ts");

const r_data = { meeting: 830001, purpose: "invite" };
/**
 * 800 by 600 pixels. With the scale factor of 2 set in beforeEach this is 400 by 300 at (500,
 * 200), with its centre at (700, 350).
 */
const device_rc = { left: 1000, top: 400, right: 1800, bottom: 1000 };
const people = [
  { userId: "1", name: "林晓雨" },
  { userId: "2", name: "陈志远" },
];

/** Closes the window of a choice with an answer. In the real client it answers a second time when it closes. */
let end: (answer: { data: unknown }) => void;
/**
 * Keeps the replies to the meeting program apart from other requests that go through the same
 * mock.
 */
const sent = () => vi.mocked(request).mock.calls.filter(([name]) => name.startsWith("meeting/"));
const ask = (eventName: string, eventData: object) => hearMeetingRequest({ eventName, eventData } as AnyPush);

beforeEach(() => {
  // Has to come first: it drops the recorded calls and the failures that an earlier test set, and
  // would also drop the mock answers given below.
  vi.resetAllMocks();
  // useUser() looks up the active Pinia, so this must precede it. A new one keeps the state of one
  // test out of the next.
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: "1" as UserId });
  vi.spyOn(useUser(), "getUsers").mockResolvedValue(people as never);
  engineAnswers({});
  vi.mocked(ipcInvoke).mockResolvedValue({ scaleFactor: 2 } as never);
  // Catches the callback that a window would call with its result, so that a test can play the
  // window's part.
  vi.mocked(ipcFunctionWarp).mockImplementation(((callback: typeof end) => {
    end = callback;
    return { name: "choice", type: "IPC_FUNCTION_TYPE" };
  }) as never);
});

const SCREEN = "meeting/kelvo_showSelectWindow";
const CONTACTS = "meeting/kelvo_selectContacts";
const CHATS = "meeting/kelvo_selectConversations";
/**
 * Links each request to the window operation that it should lead to. Its keys also limit the names
 * that the tables below accept.
 */
const opens = { [SCREEN]: "showScreenSelect", [CONTACTS]: "showContactSelector", [CHATS]: "showChatSelector" } as const;
const requests = {
  [SCREEN]: { options: { device_rc } },
  [CONTACTS]: { options: { immutable_selected_user_ids: ["1"] } },
  [CHATS]: { device_rc, text_toast: "" },
};
const NO_RECT = { left: 0, top: 0, right: 0, bottom: 0 };
/**
 * The expected replies when nothing was chosen. They serve both for a window closed without a
 * choice and for one that never opened.
 */
const nothing = {
  [SCREEN]: { device_rc: NO_RECT, b_cancle: true },
  [CONTACTS]: { selected_user_ids: [], selected_department_ids: [], OnSelectWndClose: true },
  [CHATS]: { user_ids: [], conv_ids: [] },
};

test.each<[string, keyof typeof opens, unknown, object]>([
  [
    "a screen",
    SCREEN,
    { type: "screen", id: "screen:0:0", index: 1 },
    { device_rc: NO_RECT, b_cancle: false, is_desktop: true, device_id: "1", window_id: "" },
  ],
  [
    "a window",
    SCREEN,
    { type: "window", id: "window:123:0" },
    { device_rc: NO_RECT, b_cancle: false, is_desktop: false, device_id: "", window_id: "123" },
  ],
  [
    "people and departments",
    CONTACTS,
    { selectedUsers: [people[1]], selectedDepartments: [{ departmentId: "d7" }] },
    { selected_user_ids: ["2"], selected_department_ids: ["d7"], OnSelectWndClose: false },
  ],
  [
    "a list of people",
    CONTACTS,
    [people[1]],
    { selected_user_ids: ["2"], selected_department_ids: [], OnSelectWndClose: false },
  ],
  ["chats", CHATS, [{ conversationId: "R:5" }], { user_ids: [], conv_ids: ["R:5"] }],
  ["no screen", SCREEN, null, nothing[SCREEN]],
  ["nobody", CONTACTS, null, nothing[CONTACTS]],
  ["no chat", CHATS, null, nothing[CHATS]],
])("the choice of %s is answered once, with the data that came with the request", async (_, name, chosen, answer) => {
  ask(name, { ...requests[name], r_data });
  await vi.waitFor(() => expect(windowManager[opens[name]]).toHaveBeenCalledOnce());
  // While the window is open the program must not have a reply yet.
  expect(sent()).toEqual([]);
  end({ data: chosen });
  // Imitates the second answer on closing. The expected reply still holds the first choice, so
  // this null must not replace it.
  end({ data: null });
  await vi.waitFor(() => expect(sent()).toEqual([[name, { ...answer, r_data }]]));
});

test.each<[string, keyof typeof opens, () => void]>([
  ["the screens' window does not open", SCREEN, () => refuse("showScreenSelect")],
  ["the people's window does not open", CONTACTS, () => refuse("showContactSelector")],
  ["the chats' window does not open", CHATS, () => refuse("showChatSelector")],
  ["the display is not known", SCREEN, () => vi.mocked(ipcInvoke).mockRejectedValue(new Error("gone"))],
  ["the display for chats is not known", CHATS, () => vi.mocked(ipcInvoke).mockRejectedValue(new Error("gone"))],
])("the meeting's program gets an answer when %s", async (_, name, fail) => {
  // The failure is set before the request, because the handler starts working as soon as ask is
  // called.
  fail();
  ask(name, { ...requests[name], r_data });
  await vi.waitFor(() => expect(sent()).toEqual([[name, { ...nothing[name], r_data }]]));
});

/**
 * The table above can use this constant before its declaration, since its rows call it only when
 * their test runs.
 */
const refuse = (operation: (typeof opens)[keyof typeof opens]) =>
  vi.mocked(windowManager[operation]).mockRejectedValue(new Error("no window"));

test("if possible hosts cannot be read, the answer is nobody, and people in the meeting are not offered", async () => {
  vi.mocked(useUser().getUsers).mockRejectedValue(new Error("away"));
  // A non-empty additional_user_ids selects the transfer of the host role. That picker is useless
  // without its list, so the failed lookup ends in an empty reply.
  ask(CONTACTS, { options: { immutable_selected_user_ids: [], additional_user_ids: ["2"] }, r_data });
  await vi.waitFor(() => expect(sent()).toEqual([[CONTACTS, { ...nothing[CONTACTS], r_data }]]));
  expect(windowManager.showContactSelector).not.toHaveBeenCalled();

  // getUsers still fails here, but this is an invitation: the window opens all the same, with
  // nobody checked in advance.
  ask(CONTACTS, { options: { immutable_selected_user_ids: ["2"], additional_user_ids: [] }, r_data });
  await vi.waitFor(() => expect(windowManager.showContactSelector).toHaveBeenCalledOnce());
  expect(vi.mocked(windowManager.showContactSelector).mock.lastCall![0]).toMatchObject({
    memberPickerOption: { pickerType: "meetingInviteType", mode: "single", defaultCheckedUsers: [] },
  });
});

// For the screen window of 396 by 320 at factor 2, x is (1000 + (800 - 792) / 2) / 2 = 502 and y
// is (400 + (600 - 640) / 2) / 2 = 190. The point given for people is already in scaled units and
// is the centre of device_rc, hence the same place as for chats. The tip gets y = 400 / 2 + 300 =
// 500.
test.each<[string, string, object, keyof typeof windowManager, object]>([
  ["screens", SCREEN, requests[SCREEN], "showScreenSelect", { x: 502, y: 190 }],
  ["chats", CHATS, requests[CHATS], "showChatSelector", { x: 399, y: 69 }],
  [
    "people",
    CONTACTS,
    { options: { show_pt: { positionX: 700, positionY: 350 } } },
    "showContactSelector",
    { x: 399, y: 69 },
  ],
  [
    "a refusal",
    "meeting/kelvo_showMeetingSummary",
    { device_rc, text_toast: "" },
    "showTipsWin",
    { tips: "暂不支持", bounds: { x: 500, y: 500, width: 400, height: 300 } },
  ],
])("on a display with a scale, %s are placed over the meeting", async (_, name, given, operation, place) => {
  ask(name, given);
  await vi.waitFor(() => expect(windowManager[operation]).toHaveBeenCalledWith(expect.objectContaining(place)));
});

test("where sharing is forbidden a message says so, and no answer is sent", async () => {
  vi.mocked(getSwitch).mockResolvedValue(true as never);
  ask(CHATS, { device_rc, text_toast: "", r_data });
  await vi.waitFor(() => expect(windowManager.showTipsWin).toHaveBeenCalled());
  expect(vi.mocked(windowManager.showTipsWin).mock.lastCall).toMatchObject([{ tips: "暂不支持分享" }]);
  // Compared together, so that neither a reply nor a chat window slips through.
  expect([sent(), vi.mocked(windowManager.showChatSelector).mock.calls]).toEqual([[], []]);
});

test("when choosing a host, the person themselves is selected and cannot be removed", async () => {
  // The third record has no userId and has to be dropped: toMatchObject also compares the length
  // of the arrays.
  const choices = await configStaticPickerMemberList([...people, { name: "?" }] as never);
  expect(choices).toMatchObject([
    { id: "1", label: "林晓雨", disabled: true, isChecked: true },
    { id: "2", label: "陈志远", disabled: false, isChecked: false },
  ]);
});
