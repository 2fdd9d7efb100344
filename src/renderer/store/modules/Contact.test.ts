import { createPinia, setActivePinia } from "pinia";
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { userPool } from "../../lib/userPool.ts";
import { useContact } from "./Contact.ts";

vi.mock("../../../bridge/ipcBridge.ts");

test("what the person has marked stays when it cannot be read again", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  setActivePinia(createPinia());
  const contact = useContact();
  userPool.set({ userId: "7" as UserId, name: "Ann" } as UserRecord);
  const answers: Record<string, unknown> = {
    "conversation/getFrequentContacts": { userIdList: ["7"] },
    "conversation/getFrequentDepartments": { departmentIdList: ["3"] },
    "profile/getDepartmentInfo": { departmentId: 3, name: "Sales" },
    "conversation/getAllCollected": { conversations: [{ conversationId: "R:1" }] },
  };
  for (const code of [0, 4]) {
    vi.mocked(request).mockImplementation(async (command) => ({ code, data: code ? {} : answers[command] }) as never);
    await contact.getFrequentContacts();
    await contact.getFrequentDepartments();
    await contact.getCollectedConversation();
    expect(contact.frequentContacts).toMatchObject([{ nodeKey: "COLL:7", name: "Ann" }]);
    expect(contact.frequentDepartments).toMatchObject([{ nodeKey: "COLL:3", name: "Sales" }]);
    expect(contact.collectedConversation).toEqual([{ conversationId: "R:1", leaf: true }]);
  }
});
