import { timingSafeEqual } from "node:crypto";
import { i18n } from "../../../common/translator.ts";
import { Refusal } from "../../answers.ts";
import { policy } from "../../profile/policies.ts";
import { html, pageOf } from "../html.ts";
import { goTo, type Reply, type Site, type Visit } from "../visit.ts";
import { codeFor, redeem } from "./accounts.ts";

/** The link that brings people back to the client. */
const WAY_BACK = "dezaziduze://login";

/** The sign-in page of the identity provider, and the address at which the organisation exchanges codes. */
export const providerSite: Site = async (visit) => {
  const { address, form } = visit;
  if (address.pathname === "/token") return tokenFor(visit);
  if (address.pathname !== "/") return undefined;
  if (!form) return signInPage(visit);
  try {
    const code = await codeFor(visit.organisation, form.get("name") ?? "", form.get("password") ?? "");
    const state = address.searchParams.get("state") ?? "1";
    return goTo(`${WAY_BACK}?${new URLSearchParams({ code, state })}`, {
      "Set-Cookie": "provider=known; Path=/; HttpOnly",
    });
  } catch (error) {
    if (error instanceof Refusal) return { ...signInPage(visit, error.message), status: 403 };
    throw error;
  }
};

function signInPage({ form }: Visit, trouble = ""): Reply {
  const content = html`<h1>${i18n.t("登录")}</h1>
<form method="post">
  ${trouble && html`<p role="alert">${trouble}</p>`}
  <label>${i18n.t("帐号")} <input name="name" value="${form?.get("name") ?? ""}" autocomplete="username" required autofocus></label>
  <label>${i18n.t("密码")} <input name="password" type="password" autocomplete="current-password" required></label>
  <button>${i18n.t("登录并授权")}</button>
</form>`;
  return {
    headers: { "Content-Type": "text/html; charset=utf-8" },
    body: pageOf(i18n.t("登录"), i18n.t("统一认证"), content),
  };
}

function tokenFor({ form, organisation }: Visit): Reply {
  const given = Buffer.from(form?.get("secret") ?? "");
  const secret = Buffer.from(policy(organisation, "providerSecret"));
  const isOrganisation = given.length === secret.length && timingSafeEqual(given, secret);
  const account = isOrganisation ? redeem(organisation, form?.get("code") ?? "") : undefined;
  return {
    status: account ? 200 : 403,
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ account }),
  };
}
