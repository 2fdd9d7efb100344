/*
 * Plays through the life of a code under a faked Date, so that minutes and days pass at once. Each
 * test has a fresh database in a temporary folder; send() requests a code and reads it back from
 * the notice, and pass() moves the time.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Organisation, openOrganisation } from "../data/organisation.ts";
import { steadyClock } from "../timekeeping.ts";
import { isCode, sendCode } from "./codes.ts";
import { newSession } from "./session.ts";

const PHONE = "+86 15400001001";

let folder: string;
let organisation: Organisation;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-codes-"));
  organisation = openOrganisation(join(folder, "organisation.db"));
  vi.useFakeTimers({ toFake: ["Date"] });
  steadyClock.trust();
});

afterEach(() => {
  vi.useRealTimers();
  organisation.close();
  rmSync(folder, { recursive: true });
});

function pass(ms: number): void {
  vi.advanceTimersByTime(ms);
  steadyClock.trust();
}

/**
 * Each call has its own session, so codes do not replace one another, but the requests are counted
 * in the shared organisation. The colon in the pattern keeps the phone number from being read as
 * the code.
 */
function send() {
  const context = { session: newSession(), organisation, emit: vi.fn() };
  sendCode(context, "signIn", PHONE);
  const code = /：(\d{6})/.exec(context.session.notice!.text)![1]!;
  const wrong = code === "000000" ? "000001" : "000000";
  return { context, code, wrong };
}

test("a code is valid once, for its number and purpose", () => {
  const { context, code } = send();

  // Another purpose or number gives another key, so these two misses cost the code no try.
  expect(isCode(context, "binding", PHONE, code)).toBe(false);
  expect(isCode(context, "signIn", "+86 15400001002", code)).toBe(false);
  expect(isCode(context, "signIn", PHONE, ` ${code} `)).toBe(true);
  expect(isCode(context, "signIn", PHONE, code)).toBe(false);
});

test("a code is valid for five minutes and two wrong tries", () => {
  const [late, soon, guessed] = [send(), send(), send()];
  pass(5 * 60_000 - 1000);
  for (const _ of [1, 2]) expect(isCode(soon.context, "signIn", PHONE, soon.wrong)).toBe(false);
  expect(isCode(soon.context, "signIn", PHONE, soon.code)).toBe(true);
  // The third wrong try deletes the code, so even the right one fails afterwards.
  for (const _ of [1, 2, 3]) isCode(guessed.context, "signIn", PHONE, guessed.wrong);
  expect(isCode(guessed.context, "signIn", PHONE, guessed.code)).toBe(false);
  // Exactly 300,000 ms have now passed, and a code needs a time before its end.
  pass(1000);
  expect(isCode(late.context, "signIn", PHONE, late.code)).toBe(false);
});

test("the 37th request for a number in a day is refused, whoever makes it", () => {
  for (let request = 0; request < 36; request++) send();
  expect(send).toThrow("获取验证码过于频繁");
  pass(24 * 60 * 60_000 + 1000);
  expect(send).not.toThrow();
});
