/*
 * Checks what a call shows of its members: the name, the state of the tile and the company. Names
 * depend on the person, on the name rules in the contact store and on the language of the client,
 * so the tests change these one at a time.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import { i18n } from "../../lib/translator.ts";
import { useContact } from "../../store/modules/Contact.ts";
import { type CallMember, companyOf, tileState, voipDisplayName } from "./members.ts";

vi.mock("../../../bridge/ipcBridge.ts");

// A new store for each test keeps nameRules, which a case below switches on, from reaching the
// next one.
beforeEach(() => setActivePinia(createPinia()));

/**
 * All five names differ, so the result tells which field was taken.
 */
const whole = { remarkName: "老安", realName: "安真", englishName: "Ann", userName: "an", name: "安" };

// The last two columns are the name by the usual rules and the name once nameRules is set. The
// masked *真 is passed over, so the usual result is the user name an, and Ann comes before it when
// English is first.
test.each<[string, Parameters<typeof voipDisplayName>[0], string, string]>([
  ["nobody", undefined, "", ""],
  ["their own name for the person first", whole, "老安", "老安"],
  ["then the real one", { ...whole, remarkName: "" }, "安真", "安真"],
  ["unless it is masked", { ...whole, remarkName: "", realName: "*真" }, "an", "Ann"],
  ["the name alone", { name: "安" }, "安", "安"],
])("the names of people in a call: %s", (_, user, usual, englishFirst) => {
  expect(voipDisplayName(user)).toBe(usual);
  useContact().nameRules = true;
  expect(voipDisplayName(user)).toBe(englishFirst);
});

test("in a call too, readers of English get the name that they can read", () => {
  i18n.locale = "en_US";
  expect(voipDisplayName({ ...whole, remarkName: "" })).toBe("Ann");
  expect(voipDisplayName({ ...whole, remarkName: "", englishName: "" })).toBe("安真");
  // The language belongs to the translator and not to the store, so beforeEach does not reset it.
  // The tile texts expected below are Chinese.
  i18n.locale = "zh_CN";
});

/**
 * By default a member is ringing, and each case overrides only the fields it is about.
 */
const member = { status: 1, exitReason: 0, isPstn: false, isInsyscall: false } as CallMember;
const left = { ...member, status: 3 } as const;

test.each<[string, Partial<CallMember>, ReturnType<typeof tileState>]>([
  ["in the call", { status: 2, isShowCloseReason: true }, { is: "present" }],
  ["ringing", {}, { is: "ringing" }],
  ["reached by telephone", { isInsyscall: true as never }, { is: "absent", why: "正在转电话接入" }],
  [
    "busy, a moment ago",
    { ...left, exitReason: 5001, isShowCloseReason: true },
    { is: "absent", why: "对方正在通话中" },
  ],
  ["gone without a reason", { ...left, exitReason: 104, isShowCloseReason: true }, { is: "absent", why: "" }],
  ["gone for a while", { ...left, exitReason: 5001 }, { is: "callable" }],
  ["never there", { status: 0 as never }, { is: "absent", why: "对方未登录" }],
])("the tile in a call of somebody %s", (_, fields, state) => {
  expect(tileState({ ...member, ...fields })).toEqual(state);
});

// The colleague has a company name too, which shows that isExternal alone decides whether it
// appears.
test.each([
  ["a colleague", { isExternal: false, externalCompanyName: "云麓" }, ""],
  ["somebody outside", { isExternal: true, corpany: { corpShortName: "云麓设计" } }, "云麓设计"],
  ["somebody of nowhere", { isExternal: true }, ""],
])("the company shown in a call for %s", (_, user, company) => {
  expect(companyOf(user as Partial<CallMember>)).toBe(company);
});
