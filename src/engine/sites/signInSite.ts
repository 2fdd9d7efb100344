import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import { withParam } from "../../common/urlHelper.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Organisation } from "../data/organisation.ts";
import { accountOf, isLocked, personWith } from "../profile/accounts.ts";
import { ANY_BROWSER } from "../profile/tables.ts";
import { lastingAddress, siteAt } from "./addresses.ts";
import { html } from "./html.ts";
import { storeSecret, type Visitor } from "./signIns.ts";
import { goTo, page, type Reply, type Site, signInVisitor, type Visit, visitorOf } from "./visit.ts";

/**
 * The sign-in page. It sends visitors back to the site from which they came, with a code by which that site learns who
 * they are.
 */
export const signInSite: Site = async (visit) => {
  const { address, organisation, form } = visit;
  if (address.pathname !== "/") return undefined;
  const from = address.searchParams.get("redirect_uri");
  // The organisation's name at the top of the page leads here.
  if (from === null) return goTo(visit.realAddress(lastingAddress("home", "/")));
  const wanted = URL.parse(visit.realAddress(from));
  if (!wanted || !mayAsk(visit, wanted)) {
    const title = i18n.t("无法登录");
    return { ...page(visit, title, html`<h1>${title}</h1><p>${i18n.t("此网站不属于本单位。")}</p>`), status: 400 };
  }
  const known = visitorOf(visit);
  if (known) return sendBack(visit, known, wanted);
  if (!form) return formPage(visit);
  try {
    const person = await personWith(organisation, form.get("account") ?? "", form.get("password") ?? "");
    refuseUnready(organisation, person);
    organisation.commit(
      (change) =>
        change.run`INSERT OR IGNORE INTO devices (person, device, is_known) VALUES (${person}, ${ANY_BROWSER}, 1)`,
    );
    return sendBack(visit, { person, session: "" }, wanted);
  } catch (error) {
    if (error instanceof Refusal) return { ...formPage(visit, error.message), status: 403 };
    throw error;
  }
};

/** Only sites and applications of the organisation learn who somebody is. */
function mayAsk({ organisation, address }: Visit, wanted: URL): boolean {
  if (siteAt(wanted.href, Number(address.port))) return true;
  const homes = organisation.rows<{ url: string }>`SELECT home_url AS url FROM apps WHERE home_url <> ''`;
  return homes.some(({ url }) => URL.parse(url)?.host === wanted.host);
}

/** Refuses people who first have to do something in the client, such as setting a new password. */
function refuseUnready(organisation: Organisation, person: UserId): void {
  const account = accountOf(organisation, person);
  const isReady = !account.isDisabled && !isLocked(account) && ["good", "weak"].includes(account.passwordState);
  if (!isReady) throw new Refusal(FAILED, i18n.t("请先在客户端登录"));
}

function sendBack(visit: Visit, visitor: Visitor, wanted: URL): Reply {
  const code = storeSecret(visit.organisation, "code", { host: wanted.hostname, user: visit.user }, visitor);
  return signInVisitor(visit, visitor, withParam(wanted, "code", code));
}

function formPage(visit: Visit, trouble = ""): Reply {
  const account = visit.form?.get("account") ?? "";
  return page(
    visit,
    i18n.t("登录"),
    html`<h1>${i18n.t("登录")}</h1>
<form method="post">
  ${trouble && html`<p role="alert">${trouble}</p>`}
  <label>${i18n.t("帐号")} <input name="account" value="${account}" autocomplete="username" required autofocus></label>
  <label>${i18n.t("密码")} <input name="password" type="password" autocomplete="current-password" required></label>
  <button>${i18n.t("登录")}</button>
</form>`,
  );
}
