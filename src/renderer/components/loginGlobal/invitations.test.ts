/*
 * Runs `handleMeetingInvite` against prepared engine answers and compares the windows it asks for.
 * The table covers the kinds of room and the reasons for showing nothing; the last test covers two
 * invitations whose answers arrive in reverse order.
 */
import { createPinia, setActivePinia } from "pinia";
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import { type EngineAnswer, type EngineAnswers, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { useUser } from "../../store/modules/User.ts";
import { handleMeetingInvite } from "./invitations.ts";

/**
 * Hoisted because the mock factories are moved above the imports and could not reach an ordinary
 * constant.
 */
const opened = vi.hoisted((): [string, object][] => []);
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../lib/log.ts");
// Whatever method is called, the proxy records its name and parameters, so a window of the wrong
// kind shows up in the comparison too.
vi.mock("../../lib/windowManager.ts", () => ({
  windowManager: new Proxy({}, { get: (_, name: string) => (params: object) => opened.push([name, params]) }),
}));

const ann = { name: "Ann" };
const usual: EngineAnswers = {
  "profile/getUser": { data: ann },
  "profile/isOpenRemoteAssist": { data: { isOpen: true } },
  "conversation/getConversations": { data: { conversations: [{ conversationId: "S:1_2" }] } },
};
/**
 * The given fields win over the empty member list, which lets a case put the person among the
 * members.
 */
const room = (fields: EngineAnswer<"voip/getCurrentRoom">): EngineAnswers => ({
  "voip/getCurrentRoom": { memberList: [], ...fields },
});

// Each row holds a title, the answers that differ from the usual ones, and the expected windows in
// order.
test.each<[string, EngineAnswers, [string, object][]]>([
  ["a call", room({ roomType: 2 }), [["showVoipInviteWin", { initiator: ann, currentRoomInfo: { roomType: 2 } }]]],
  [
    "a caller who cannot be read is named after the room",
    { ...room({ roomType: 3, name: "周会" }), "profile/getUser": { code: 1 } },
    [["showVoipInviteWin", { initiator: { name: "周会" } }]],
  ],
  [
    "one's own meeting",
    room({ roomType: 7, pvConference: { presenterId: "1" } }),
    [["showMeetingInviteWin", { userInfo: ann, isInitiator: true }]],
  ],
  [
    "another's meeting",
    room({ roomType: 8, pvConference: { presenterId: "2" } }),
    [["showMeetingInviteWin", { isInitiator: false }]],
  ],
  [
    "remote assistance",
    room({ roomType: 5 }),
    [["showRemoteInviteWin", { initiator: ann, currentConversation: { conversationId: "S:1_2" } }]],
  ],
  [
    "remote assistance that is switched off",
    { ...room({ roomType: 6 }), "profile/isOpenRemoteAssist": { data: { isOpen: false } } },
    [],
  ],
  ["a call that is answered already", room({ roomType: 2, memberList: [{ userId: "1", status: 2 }] }), []],
  ["a caller who has hung up", room({ code: 1 }), []],
])("the window for an invitation: %s", async (_, answers, windows) => {
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: "1" as UserId });
  // Emptied in place, since the mock holds on to this same array.
  opened.length = 0;
  engineAnswers({ ...usual, ...answers });

  await handleMeetingInvite({ data: JSON.stringify({ invitorId: "2", roomId: "9", conversationId: "S:1_2" }) });
  // Objects may have more fields than expected, but the arrays must be equally long, so `[]` means
  // that no window was opened.
  expect(opened).toMatchObject(windows);
});

test("a late answer about the former call does not replace the next one", async () => {
  const invite = (roomId: string) =>
    handleMeetingInvite({ data: JSON.stringify({ invitorId: "2", roomId, conversationId: "S:1_2" }) });
  setActivePinia(createPinia());
  opened.length = 0;
  // Keeps the first invitation waiting until the second has its window.
  const late = Promise.withResolvers<EngineAnswer<"voip/getCurrentRoom">>();
  engineAnswers({ ...usual, "voip/getCurrentRoom": late.promise });
  const former = invite("9");
  // The first invitation has sent its requests by now, because they go out before its first await;
  // the new answers serve only the second.
  engineAnswers({ ...usual, ...room({ roomId: "10", roomType: 2 }) });
  await invite("10");
  late.resolve({ memberList: [], roomId: "9", roomType: 2 });
  await former;
  expect(opened).toMatchObject([["showVoipInviteWin", { currentRoomInfo: { roomId: "10" } }]]);
});
