/*
 * Runs the contact store against prepared engine answers, to check that a late answer is dropped
 * and that a repeated application keeps what was added to it.
 */
import { createPinia, setActivePinia } from "pinia";
import { expect, test, vi } from "vitest";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { fileCache } from "../../lib/fileCache.ts";
import { useContact } from "./Contact.ts";

vi.mock("../../../bridge/ipcBridge.ts");

test("applications requested before signing out are not shown to the next person", async () => {
  setActivePinia(createPinia());
  const contact = useContact();
  engineAnswers({
    "profile/getAllExternalApplys": { data: { lists: [{ userId: "7", user: { userId: "7", name: "Ann" } }] } },
  });
  const empty = JSON.stringify(contact.$state);
  // Not awaited, so the session is counted up while the answer is still under way, and
  // getApplyList must then drop it.
  const answer = contact.getApplyList();
  contact.removeAllContactStoreCache();
  await answer;
  expect(JSON.stringify(contact.$state)).toBe(empty);
});

test("an application that is read again keeps its downloaded picture", async () => {
  setActivePinia(createPinia());
  const contact = useContact();
  fileCache.setAvatar("https://a.example/7", "/pictures/7.png");
  // A new object each time, without localAvatar, so the picture can only come from the user
  // already known under id 7.
  const application = () => ({ userId: "7", user: { avatarUrl: "https://a.example/7" } });
  engineAnswers({ "profile/getAllExternalApplys": () => ({ data: { lists: [application()] } }) });
  await contact.getApplyList();
  contact.SET_APPLY_USERS([application() as never]);
  expect(contact.newApplyUsers).toMatchObject([{ user: { localAvatar: "file:///pictures/7.png" } }]);
});
