/*
 * Drives contacts between companies through client commands, from applying and agreeing to
 * removing and refusing. The tests run in order on one organisation: lin and wu stay signed in,
 * and the second and third tests start from the contact that the test before has left. Contact
 * rules and policies are written straight to the organisation's file through a second opening.
 */
import { afterAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { ExternalOperateType } from "../../common/codes/user.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const { kAdd, kAgree, kCheckContact, kDeleteFriend, kDeleteApply } = ExternalOperateType;
const organisation = createOrganisation();
const [LIN, TANG, WU, KANG] = ["20000001", "20000009", "20000057", "20000064"] as [UserId, UserId, UserId, UserId];

const [COLLEAGUE, MOBILE] = ["20000055" as UserId, "15400001001"];

afterAll(() => organisation.close());
const lin = await organisation.signedIn("linxiaoyu");
const wu = await organisation.signedIn("wuchangkong");

type Operation = (typeof ExternalOperateType)[keyof typeof ExternalOperateType];
const operate = (client: Client, operateType: Operation, userId: UserId, more = {}) =>
  client.ask("profile/operateExternalUserOrApply", { operateType, userId, ...more });
/**
 * Reads one person's own side. Somebody listed here can still count as a stranger, because being
 * contacts takes both sides.
 */
const contactsOf = async (client: Client) =>
  (await client.ask("profile/getAllExternalUsers")).data.lists.map(({ user }) => user.userId);

test("an accepted application makes both people contacts, and each can remove the other", async () => {
  // -2013 says that consent is needed. The check itself files no application.
  expect((await operate(lin, kCheckContact, WU)).code).toBe(-2013);
  await operate(lin, kAdd, WU, { reason: "一起做年报", addSource: 4 });
  await wu.news();
  expect(wu.heard("profile/applyUserChange")).toEqual([{ unreadCount: 1 }]);
  expect((await wu.ask("profile/getAllExternalApplys")).data.lists).toMatchObject([
    { userId: LIN, applyReason: "一起做年报", isAccepted: false, friendSourceInfo: { sourceTips: "来自手机号搜索" } },
  ]);
  expect(await contactsOf(lin)).not.toContain(WU);

  // Agreeing writes both directions at once, so each list gains the other person.
  await operate(wu, kAgree, LIN);
  expect(await contactsOf(lin)).toContain(WU);
  expect(await contactsOf(wu)).toEqual([LIN]);
  expect(await lin.news()).toEqual(expect.arrayContaining(["profile/externalListChange", "profile/usersUpdateEnd"]));

  await operate(lin, kDeleteFriend, WU);
  // Removal deletes lin's side alone, so wu's list stays as it was.
  expect(await contactsOf(wu)).toEqual([LIN]);
  expect((await lin.ask("profile/isOnlyOtherSideFriend", { userId: WU })).data.isOnlyOtherSideFriend).toBe(true);
  // Whoever is a contact of the other side already needs nobody's consent.
  expect((await operate(lin, kCheckContact, WU)).data.isStranger).toBe(true);
  // wu still has lin, so this restores the missing side at once, without an application.
  await operate(lin, kAdd, WU);
  expect(await contactsOf(lin)).toContain(WU);
});

test("somebody who was removed as a contact is treated as a stranger and can apply again", async () => {
  const seen = async () => (await wu.ask("profile/getUser", { userId: LIN })).data.mobile;
  const revealed = async () => (await wu.ask("profile/queryUserMobile", { userIds: [LIN] })).data.mobileMap.length;
  const found = async () =>
    (await wu.ask("profile/search", { searchType: "user", keyword: MOBILE, userCount: 5 })).data;
  const drawIn = () => wu.ask("conversation/createConversation", { userIds: [LIN, COLLEAGUE], conversationName: "" });
  const asked = async () => (await lin.ask("profile/getAllExternalApplys")).data.lists.map(({ userId }) => userId);
  expect([await seen(), await revealed(), (await found()).userIdList]).toEqual([MOBILE, 1, [LIN]]);
  expect((await drawIn()).code).toBe(0);
  // Takes the pushes caused so far, so that the exact list after the removal holds only what the
  // removal sent.
  await wu.news();

  await operate(lin, kDeleteFriend, WU);
  // The push about the changed list goes to lin alone; wu only gets lin's record anew.
  expect(await wu.news()).toEqual(["profile/usersUpdateEnd"]);
  expect([await seen(), await revealed(), (await found()).userIdList]).toEqual(["", 0, []]);
  expect((await drawIn()).message).toContain("林晓雨");
  expect((await wu.ask("profile/isStranger", { userId: LIN })).data.isStranger).toBe(true);
  expect(await asked()).not.toContain(WU);

  // The search by full number does not depend on contacts and still finds lin, but `isContact`
  // needs both sides.
  const byNumber = (await wu.ask("profile/searchUserFromNet", { keyword: MOBILE })).data;
  expect(byNumber).toMatchObject([{ userId: LIN, isContact: false }]);
  // wu still has lin but was removed, and this one-sided state calls for consent whatever lin's
  // rule is.
  expect((await operate(wu, kCheckContact, LIN)).code).toBe(-2013);
  await operate(wu, kAdd, LIN, { reason: "又有一个项目" });
  expect(await asked()).toContain(WU);
  await operate(lin, kAgree, WU);
  expect([await seen(), await revealed(), (await found()).userIdList]).toEqual([MOBILE, 1, [LIN]]);
});

test("people who can be added without asking are asked by those whom they have removed", async () => {
  const rule = (text: string) => {
    const file = openOrganisation(organisation.file);
    file.commit((change) => change.run`UPDATE people SET contact_rule = ${text} WHERE id = ${LIN}`);
    file.close();
  };
  rule("open");
  await operate(lin, kDeleteFriend, WU);
  // Both sides have to go. If wu still had lin, the add below would need consent despite the open
  // rule.
  await operate(wu, kDeleteFriend, LIN);
  await operate(wu, kAdd, LIN);
  expect(await contactsOf(lin)).toContain(WU);
  // Now only lin's side is gone, so wu has to ask although the rule is still open.
  await operate(lin, kDeleteFriend, WU);
  expect((await operate(wu, kCheckContact, LIN)).code).toBe(-2013);
  await operate(wu, kAdd, LIN, { reason: "还有一个问题" });
  expect(await contactsOf(lin)).not.toContain(WU);
  await operate(lin, kAgree, WU);
  // Later tests share this organisation, so the open rule must not outlast this one.
  rule("ask");
});

test("the number of unread applications leaves out removed ones, and all where nobody may have contacts outside", async () => {
  await operate(wu, kAdd, TANG, { reason: "你好", addSource: 4 });
  const tang = await organisation.signedIn("tangyutong");
  const unread = () => tang.ask("profile/getUnReadExternalApplyCount");
  expect(await unread()).toEqual({ code: 0, result: 1, data: { result: 1 } });
  const file = openOrganisation(organisation.file);
  const allow = (value: string) =>
    file.commit((change) => change.run`UPDATE policies SET value = ${value} WHERE key = 'allowsOutsideContacts'`);
  // Turning the policy off hides the count but keeps the application, so there is still something
  // to delete below.
  allow("false");
  expect((await unread()).data.result).toBe(0);
  // Has to be on again before the deletion: with the policy off the count would be 0 anyway and
  // prove nothing.
  allow("true");
  file.close();

  await operate(tang, kDeleteApply, WU);

  expect((await tang.ask("profile/getAllExternalApplys")).data.lists).toEqual([]);
  expect((await unread()).data.result).toBe(0);
});

test("adding somebody is refused with the reason's own code", async () => {
  const file = openOrganisation(organisation.file);
  // The closed rule is the last thing checked, so other codes for wu below show which check came
  // earlier or which source was given.
  file.commit((change) => change.run`UPDATE people SET contact_rule = 'closed' WHERE id = ${WU}`);
  file.close();
  const tang = await organisation.signedIn("tangyutong");
  const zhou = await organisation.signedIn("zhouruotong");
  const code = async (client: Client, userId: UserId, addSource?: number) =>
    (await operate(client, kAdd, userId, { addSource })).code;

  // tang has not authorised the service yet, which is checked before the closed rule. Once that is
  // done, the same call gets -18000043.
  expect(await code(tang, WU)).toBe(-18000088);
  // KANG belongs to the company that demands a verified real name, which zhou lacks.
  expect(await code(zhou, KANG)).toBe(-2016);
  // 3 is not among the known sources and is refused before the closed rule counts.
  expect(await code(zhou, WU, 3)).toBe(-2081);
  // Two sources have their own code for the closed rule; 4 falls back to the general one.
  expect([await code(zhou, WU, 102), await code(zhou, WU, 101), await code(zhou, WU, 4)]).toEqual([
    -3509, -3510, -18000043,
  ]);
  // `personMeant` finds only people of other companies, so this fails before contacts or rules are
  // looked at.
  expect(await code(zhou, TANG)).toBe(1);

  await tang.ask("profile/authSaasService");
  expect((await tang.ask("profile/isSaasServiceLogin")).data.isLogin).toBe(true);
  expect(await code(tang, WU)).toBe(-18000043);
});
