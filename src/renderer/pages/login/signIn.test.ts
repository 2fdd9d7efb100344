/*
 * Checks how the sign-in treats answers that come late, after a newer attempt, or with a refusal.
 * Each test builds a fresh page state through start, lets the mocked engine answer "profile/login"
 * and then looks at the page and at the calls of enterHome or ipcInvoke. Time is simulated, so the
 * 30 seconds of a slow server only pass when a test advances the clock.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { Router } from "vue-router";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import { type EngineAnswer, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { enterHome } from "./enterHome.ts";
import { startState } from "./loginState.ts";
import { createSignIn } from "./signIn.ts";

vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("./enterHome.ts");

function start() {
  const page = startState();
  return { page, ...createSignIn(page, {} as Router, vi.fn()) };
}

beforeEach(() => {
  setActivePinia(createPinia());
  vi.resetAllMocks();
  vi.useFakeTimers();
  vi.mocked(enterHome).mockResolvedValue(true);
  return () => vi.useRealTimers();
});

/**
 * The delay starts with this call and not with the sign-in, so it belongs directly before doLogin.
 */
const answersAfter = (seconds: number, answer: EngineAnswer<"profile/login">) =>
  engineAnswers({ "profile/login": new Promise((resolve) => setTimeout(resolve, seconds * 1000, answer)) });
const welcome = { data: { loginUserId: "1" } };

test("if the server takes 30 seconds, the form can be used meanwhile, and the answer still signs in", async () => {
  const { page, doLogin } = start();
  answersAfter(30, welcome);
  doLogin("lin", "right");
  await vi.advanceTimersByTimeAsync(25_000);
  expect(page).toMatchObject({ isLogining: false, errMsg: "服务器没有响应，请稍后重试" });
  await vi.advanceTimersByTimeAsync(5000);
  expect(enterHome).toHaveBeenCalledOnce();
});

test("a late answer does not sign in after somebody has tried again", async () => {
  const { page, doLogin } = start();
  answersAfter(30, welcome);
  doLogin("lin", "right");
  await vi.advanceTimersByTimeAsync(25_000);
  // This answer is due at 26 seconds and the first one at 30. Advancing by 10 seconds reaches 35,
  // so both have arrived and the older one is seen to be dropped.
  answersAfter(1, { code: 20 });
  doLogin("chen", "right");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(enterHome).not.toHaveBeenCalled();
  expect(page.errMsg).toContain("帐号已禁用");
});

test("cookies of an identity provider are passed on although its code is refused", async () => {
  const { page, doLoginCode } = start();
  engineAnswers({ "profile/login": { code: 1, message: "已失效" } });
  await doLoginCode({ code: "c", cookies: [{ name: "sid" }] });
  expect(page.errMsg).toBe("已失效");
  expect(ipcInvoke).toHaveBeenCalledWith("invoke_session_manager", { injectCookies: [[{ name: "sid" }]] });
});
