import { expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { differIn, type NamePlace, shownName } from "./shownName.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const NICKNAMES_ALLOWED = 268435456;
const ann = { userId: "1" as UserId, name: "安", englishName: "Ann" };
const group = (flag: number) =>
  ({
    conversationId: "R:1",
    flag,
    externalType: "none",
    memberList: [{ userId: "1", nickName: "小安" }],
  }) as ConversationRecord;
const conversation = group(NICKNAMES_ALLOWED);

test.each<[string, Partial<UserRecord>, NamePlace, string]>([
  ["both names", {}, {}, "安(Ann)"],
  ["one name", {}, { mode: "chatName" }, "安"],
  ["a nickname", {}, { conversation }, "小安"],
  ["a nickname that the group does not allow", {}, { conversation: group(0) }, "安(Ann)"],
  ["a remark before the nickname", { remarkName: "老安" }, { conversation }, "老安"],
  ["somebody who has left", { isUserDeleted: true, remarkName: "老安" }, { conversation }, "安"],
  ["oneself in the folder", {}, { outterFolderConv: true }, "我"],
])("the shown name of a person: %s", (_, fields, place, name) => {
  expect(shownName({ ...ann, ...fields }, { user: ann, isEnglishNameFirst: false }, place)).toBe(name);
});

test("only changes of the shown fields redraw a name", () => {
  const moved = { ...ann, avatarUrl: "new", corpany: { corpShortName: "青禾" } } as UserRecord;
  expect(differIn(["gender"], ann, moved)).toBe(false);
  expect(differIn(["gender", "corpany.corpShortName"], ann, moved)).toBe(true);
});
