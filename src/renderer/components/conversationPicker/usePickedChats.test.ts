/*
 * Runs usePickedChats with a fresh store and the real conversation cache, while dialogs and the
 * creation of chats are mocked. The signed-in person is "1", and the picked people have ids from 2
 * upwards. One test covers the limit and the order of picks, the other the step from picks to
 * chats.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { type AppContext, appHelper } from "../../lib/appHelper.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { handleMemberPickerSubmit } from "../../store/newChats.ts";
import { idOfPick, usePickedChats } from "./usePickedChats.ts";

vi.mock("../../../bridge/ipcBridge.ts");
// Replaces handleMemberPickerSubmit with an empty mock, whose answers the second test sets.
vi.mock("../../store/newChats.ts");

const show = vi.fn();
const person = (id: number) => ({ userId: String(id), name: `P${id}` }) as UserRecord;
/**
 * The name is empty and both members are listed, so the chat can only be matched to a person
 * through its members.
 */
const chatWith = (id: number) =>
  ({
    conversationId: `S:1_${id}` as ConversationId,
    name: "",
    memberList: [{ userId: "1" }, { userId: String(id) }],
  }) as ConversationRecord;

beforeEach(() => {
  setActivePinia(createPinia());
  useUser().setCurrUserInfo({ userId: "1" as UserId } as UserRecord);
  conversation_cache.reset();
  appHelper.init({ $dialog: { show } } as unknown as AppContext);
  // The reset also clears earlier calls, on which the checks for exactly one dialog depend.
  show.mockReset().mockResolvedValue({ index: 0 });
});

test("nine chats can be selected, and a tenth only after one was removed", async () => {
  const { picked, togglePerson, remove } = usePickedChats();
  // These are ten people: 2 to 10 fill the nine places, and 11 is refused with the single dialog.
  for (let id = 2; id <= 11; id++) await togglePerson(person(id));
  expect(picked.value).toHaveLength(9);
  expect(show).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message: "最多选择9个聊天" }));
  // A new object with the same id is enough, because picks are compared by id.
  remove(person(2));
  await togglePerson(person(11));
  expect(picked.value.map(idOfPick)).toEqual(["3", "4", "5", "6", "7", "8", "9", "10", "11"]);
});

test("selected people without a chat get one; those who cannot are named and do not affect the others", async () => {
  vi.spyOn(userPool, "getByUserId").mockResolvedValue(person(4));
  // Only person 4 has a chat already, so only that pick becomes a conversation at once and comes
  // first in the result.
  conversation_cache.setConv(chatWith(4));
  const { togglePerson, chats } = usePickedChats();
  for (const id of [2, 3, 4, 5]) await togglePerson(person(id));
  // Both ways to fail are covered: 2 gets null and 3 throws. The chat of 5 must be created all the
  // same.
  vi.mocked(handleMemberPickerSubmit).mockImplementation(async ([id]) => {
    if (id === "3") throw new Error("No answer");
    return id === "2" ? null : chatWith(Number(id));
  });
  expect((await chats()).map(({ conversationId }) => conversationId)).toEqual(["S:1_4", "S:1_5"]);
  expect(show).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message: expect.stringContaining("P2、P3") }));
});
