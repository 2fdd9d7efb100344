import { i18n } from "../../common/translator.ts";
import { decide, scan } from "../profile/phone.ts";
import { html, type Markup } from "./html.ts";
import { endVisits } from "./signIns.ts";
import { forPeople, goTo, page } from "./visit.ts";

const { t } = i18n;

/** Replaces the app on a phone: it stays signed in, and allows sign-ins on computers. */
export const phoneSite = forPeople((visit, visitor) => {
  const { address, form, organisation } = visit;
  const { person } = visitor;
  const tell = (title: string, text: string, more?: Markup) =>
    page(visit, title, html`<h1>${title}</h1><p>${text}</p>${more}`, visitor);
  const noLonger = () => ({ ...tell(t("二维码已失效"), t("请扫描电脑上最新的二维码。")), status: 410 });

  if (address.pathname === "/") {
    if (!form) return tell(t("手机"), t("已登录。电脑请求登录时，会在这里确认。"), leave());
    endVisits(organisation, address.hostname, visitor);
    return goTo("/");
  }
  if (address.pathname !== "/confirm") return undefined;
  const secret = address.searchParams.get("ask") ?? "";
  if (!form) {
    const computer = scan(organisation, secret, person);
    if (!computer) return noLonger();
    return tell(
      t("确认登录"),
      t("电脑“{a}”请求以你的身份登录。如果不是你本人操作，请拒绝。", { a: computer }),
      choice(),
    );
  }
  const isAllowed = form.get("decision") === "allow";
  if (!decide(organisation, secret, person, isAllowed)) return noLonger();
  return isAllowed ? tell(t("已确认"), t("电脑正在登录。")) : tell(t("已拒绝"), t("电脑没有登录。"));
});

const choice = () => html`<form method="post">
  <button name="decision" value="allow" autofocus>${t("登录")}</button>
  <button name="decision" value="refuse">${t("拒绝")}</button>
</form>`;

const leave = () => html`<form method="post"><button>${t("退出登录")}</button></form>`;
