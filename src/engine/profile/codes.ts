import { randomInt } from "node:crypto";
import { halfWidth } from "../../common/caseless.ts";
import { customizationConfig } from "../../common/customizationConfig.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import { steadyClock } from "../timekeeping.ts";

/** The purpose for which a code was requested. It is refused for any other. */
type CodePurpose = "signIn" | "binding" | "check";

export interface SentCode {
  code: string;
  until: number;
  triesLeft: number;
}

const VALID_MINUTES = 5;
const TRIES = 3;
const REQUESTS_A_DAY = 36;
const DAY_MS = 24 * 60 * 60_000;

/** Sends a code. There is no connection to phones and mailboxes, so it is shown as a notice on the desktop. */
export function sendCode(
  { session, organisation, emit }: Pick<Context, "session" | "organisation" | "emit">,
  purpose: CodePurpose,
  target: string,
): void {
  const now = steadyClock.now();
  organisation.commit((change) => {
    change.run`DELETE FROM code_requests WHERE time <= ${now - DAY_MS}`;
    const today = change.row<{ count: number }>`SELECT count(*) AS count FROM code_requests WHERE target = ${target}`;
    if (today && today.count >= REQUESTS_A_DAY) throw new Refusal(FAILED, i18n.t("获取验证码过于频繁，请稍后再试"));
    change.run`INSERT INTO code_requests (target, time) VALUES (${target}, ${now})`;
  });
  const code = String(randomInt(1_000_000)).padStart(6, "0");
  session.codes.set(`${purpose} ${target}`, { code, until: now + VALID_MINUTES * 60_000, triesLeft: TRIES });
  session.notice = {
    title: customizationConfig[i18n.locale].appName,
    text: i18n.t("{a} 的验证码：{b}，{c} 分钟内有效", { a: target, b: code, c: VALID_MINUTES }),
  };
  emit("kelvoNotice", session.notice);
}

/** Checks a code and uses it up. */
export function isCode(
  { session }: Pick<Context, "session">,
  purpose: CodePurpose,
  target: string,
  typed: string,
): boolean {
  const key = `${purpose} ${target}`;
  const sent = session.codes.get(key);
  if (!sent) return false;
  const isRight = sent.code === String(typed).trim() && steadyClock.now() < sent.until;
  sent.triesLeft -= 1;
  if (isRight || sent.triesLeft === 0) session.codes.delete(key);
  return isRight;
}

export function wrongCode(): Refusal {
  return new Refusal(FAILED, i18n.t("验证码错误或已失效，请重新获取"));
}

/** One form for all ways to write a number. */
export function phoneTarget(callingCode: string, mobile: string): string {
  return `+${digitsOf(callingCode)} ${digitsOf(mobile)}`;
}

export function digitsOf(text: string): string {
  return halfWidth(String(text)).replace(/\D/g, "");
}
