import { decide, scan } from "../profile/phone.ts";
import { html, type Markup } from "./html.ts";
import { endVisits } from "./signIns.ts";
import { forPeople, goTo, page } from "./visit.ts";

/** Replaces the app on a phone: it stays signed in, and allows sign-ins on computers. */
export const phoneSite = forPeople((visit, visitor) => {
  const { address, form, organisation } = visit;
  const { person } = visitor;
  const tell = (title: string, text: string, more?: Markup) =>
    page(visit, title, html`<h1>${title}</h1><p>${text}</p>${more}`, visitor);

  if (address.pathname === "/") {
    if (!form) return tell("手机", "已登录。电脑请求登录时，会在这里确认。", LEAVE);
    endVisits(organisation, address.hostname, visitor);
    return goTo("/");
  }
  if (address.pathname !== "/confirm") return undefined;
  const secret = address.searchParams.get("ask") ?? "";
  if (!form) {
    const computer = scan(organisation, secret, person);
    if (!computer) return { ...tell(...NO_LONGER), status: 410 };
    return tell("确认登录", `电脑“${computer}”请求以你的身份登录。如果不是你本人操作，请拒绝。`, CHOICE);
  }
  const isAllowed = form.get("decision") === "allow";
  if (!decide(organisation, secret, person, isAllowed)) return { ...tell(...NO_LONGER), status: 410 };
  return isAllowed ? tell("已确认", "电脑正在登录。") : tell("已拒绝", "电脑没有登录。");
});

const NO_LONGER = ["二维码已失效", "请扫描电脑上最新的二维码。"] as const;

const CHOICE = html`<form method="post">
  <button name="decision" value="allow" autofocus>登录</button>
  <button name="decision" value="refuse">拒绝</button>
</form>`;

const LEAVE = html`<form method="post"><button>退出登录</button></form>`;
