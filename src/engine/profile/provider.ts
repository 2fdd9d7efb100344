import type { UserId } from "../../bridge/ids.ts";
import type { LoginResult } from "../../bridge/signIn.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal, UNREACHABLE } from "../answers.ts";
import type { Context } from "../context.ts";
import { lastingAddress, realAddress } from "../sites/addresses.ts";
import { policy } from "./policies.ts";
import { continueSignIn } from "./signIn.ts";

const PATIENCE_MS = 10_000;

/** Signs somebody in by a code from the identity provider. */
export async function signInByProvider(context: Context, code: string): Promise<LoginResult> {
  const { organisation, session } = context;
  const account = await accountBehind(context, code);
  const person = organisation.row<{ userId: UserId }>`SELECT id AS userId FROM people WHERE account = ${account}`;
  if (!account || !person) throw new Refusal(FAILED, i18n.t("登录授权已失效，请重新登录"));
  session.signIn = { ...person, account, method: "thirdApp", isProven: true };
  return continueSignIn(context);
}

async function accountBehind({ organisation, sites }: Context, code: string): Promise<string> {
  const address = new URL(realAddress(lastingAddress("provider", "/token"), await sites.port()));
  const body = new URLSearchParams({ code, secret: policy(organisation, "providerSecret") });
  const how = { method: "POST", body, headers: { Origin: address.origin }, signal: AbortSignal.timeout(PATIENCE_MS) };
  const answer = await fetch(address, how).catch(() => {
    throw new Refusal(UNREACHABLE);
  });
  const { account = "" } = (await answer.json().catch(() => ({}))) as { account?: string };
  return answer.ok ? account : "";
}
