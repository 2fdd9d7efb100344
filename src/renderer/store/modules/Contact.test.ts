import { createPinia, setActivePinia } from "pinia";
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { fileCache } from "../../lib/fileCache.ts";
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

test("what was asked for before a sign-out does not fill the next person's lists", async () => {
  setActivePinia(createPinia());
  const contact = useContact();
  const user = userPool.set({ userId: "7" as UserId, name: "Ann" } as UserRecord);
  const data = { userIdList: ["7"], departmentIdList: ["3"], conversations: [{}], lists: [{ userId: "7", user }] };
  vi.mocked(request).mockResolvedValue({ code: 0, data } as never);
  const empty = JSON.stringify(contact.$state);
  const answers = [
    contact.getFrequentContacts(),
    contact.getFrequentDepartments(),
    contact.getCollectedConversation(),
    contact.getExternalUsers(),
    contact.getApplyList(),
  ];
  contact.removeAllContactStoreCache();
  await Promise.all(answers);
  expect(JSON.stringify(contact.$state)).toBe(empty);
});

test("an application that is read again keeps the picture that was fetched for it", async () => {
  setActivePinia(createPinia());
  const contact = useContact();
  fileCache.setAvatar("https://a.example/7", "/pictures/7.png");
  const application = () => ({ userId: "7", user: { avatarUrl: "https://a.example/7" } });
  vi.mocked(request).mockImplementation(async () => ({ code: 0, data: { lists: [application()] } }) as never);
  await contact.getApplyList();
  contact.SET_APPLY_USERS([application() as never]);
  expect(contact.newApplyUsers).toMatchObject([{ user: { localAvatar: "file:///pictures/7.png" } }]);
});
