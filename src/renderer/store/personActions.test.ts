import { expect, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { UserProfileFromType } from "../../common/codes/user.ts";
import { externalContactTool } from "./externalContactTool.ts";
import { actOnPerson } from "./personActions.ts";

vi.mock("../../bridge/ipcBridge.ts");
const operate = vi.spyOn(externalContactTool, "doExternalPermissionOperation").mockResolvedValue(undefined);

const { addNewExternal, external, group, normal, personCard } = UserProfileFromType;
const fromConversationId = "R:1" as ConversationId;
const person = { userId: "2", MVOpenId: "mv-2", senderOfPersonalCard: "3" as UserId } as UserRecord;

test.each([
  ["anywhere", normal, { addFrom: 104 }],
  ["in a group", group | external, { addFrom: 102, conversationId: "R:1" }],
  [
    "on a card that somebody has shared",
    group | personCard,
    { addFrom: 101, senderUserId: "3", conversationId: "R:1" },
  ],
  ["by number", addNewExternal, { addFrom: 4 }],
])("somebody found %s is added with that origin", (_, isFrom, way) => {
  actOnPerson("add", person, { isFrom, fromConversationId });

  expect(operate).toHaveBeenLastCalledWith(expect.objectContaining({ uid: "2", openId: "mv-2", type: 1 }), {
    action: 5,
    userId: "2",
    openId: "mv-2",
    ...way,
  });
});
