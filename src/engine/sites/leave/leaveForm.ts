/*
 * Answers both the opening and the sending of the form for a new request. Without a superior or a
 * form number it stops early, and a form already sent leads to the stored request. Otherwise it
 * reads the fields and checks them. Valid input is committed through askForLeave and the visitor
 * goes on to the request; in all other cases the form is drawn, with the values given and the
 * error found.
 */
import type { UserId } from "../../../bridge/ids.ts";
import type { Reader } from "../../data/database.ts";
import { mediaNamed } from "../../workbench/media.ts";
import { SampleApp } from "../../workbench/sampleApps.ts";
import { askingWhenLeft, formNumber, scriptOf, sentBefore, toNewForm } from "../appSite.ts";
import { daysBetween, isDay, today } from "../days.ts";
import { html } from "../html.ts";
import type { Visitor } from "../signIns.ts";
import { goTo, page, type Reply, type Visit } from "../visit.ts";
import { askForLeave } from "./changes.ts";
import { type Asked, KINDS, leaveAskedBy, superiorOf } from "./requests.ts";

/**
 * Used twice: as the limit of the text field and again in troubleWith, since a sent form need not
 * come from that field.
 */
const LONGEST_REASON = 500;
const MOST_DAYS = 366;

/** With this as the limit, the browser goes on to the month after four digits of the year. */
const LAST_DAY = "9999-12-31";

/** The form: empty, or with what was filled in and the errors found in it. */
export function asking(visit: Visit, visitor: Visitor): Reply {
  const { organisation, form } = visit;
  const { person } = visitor;
  const superior = superiorOf(organisation, person);
  if (!superior) {
    const content = html`<h1>申请请假</h1><p>您没有可以审批的上级，请联系管理员。</p>`;
    return page(visit, "请假", content, visitor);
  }

  const number = formNumber(visit);
  if (!number) return toNewForm(visit);
  // Only for opening the page. A form sent twice goes on to askForLeave, which returns the request
  // already stored.
  const sent = !form && leaveAskedBy(organisation, person, number);
  if (sent) return sentBefore(visit, visitor, "申请已提交", `/${sent.id}`);

  // Browsers send line breaks as two characters but count one against maxlength. Without the
  // replacement, a reason of 500 characters with 10 breaks would arrive as 510 and be refused.
  const given = (name: string) => (form?.get(name) ?? "").replaceAll("\r\n", "\n").trim();
  const deputy = colleagueCalled(organisation, person, given("deputy"));
  // An unknown kind becomes the first of KINDS, and empty dates become today. A deputy or picture
  // that is not found is left out without an error.
  const asked: Asked = {
    kind: KINDS.find((kind) => kind === given("kind")) ?? KINDS[0],
    firstDay: given("firstDay") || today(),
    lastDay: given("lastDay") || today(),
    reason: given("reason"),
    deputy: deputy?.id ?? "",
    picture: mediaNamed(organisation, given("picture"))?.id ?? "",
  };
  // Stays undefined when the page is merely opened, so the empty form does not complain about a
  // missing reason.
  const trouble = form && troubleWith(asked);
  if (form && !trouble) {
    const leave = organisation.commit((change) => askForLeave(change, person, superior.id, number, asked));
    return goTo(`/${leave.id}`);
  }

  const kinds = KINDS.map((kind) => {
    const mark = kind === asked.kind ? html` checked` : undefined;
    return html`<label><input type="radio" name="kind" value="${kind}"${mark}> ${kind}</label>`;
  });
  // The hidden deputy field carries the account, not the id in asked, because colleagueCalled
  // searches by account when the form comes back.
  const content = html`<h1>申请请假</h1>
<form method="post">
  ${trouble && html`<p role="alert">${trouble}</p>`}
  <div class="pick" role="radiogroup" aria-labelledby="kind"><span id="kind">类型</span> ${kinds}</div>
  <div class="pair"><label>开始日期 <input type="date" name="firstDay" value="${asked.firstDay}" max="${LAST_DAY}" required></label>
  <label>结束日期 <input type="date" name="lastDay" value="${asked.lastDay}" max="${LAST_DAY}" required></label></div>
  <label>事由 <textarea name="reason" maxlength="${LONGEST_REASON}" required>${asked.reason}</textarea></label>
  <div class="pair"><div class="pick"><span id="deputy-label">工作交接给（可不选）</span>
    <input type="hidden" name="deputy" value="${deputy && given("deputy")}">
    <output id="deputy-name">${deputy?.name}</output>
    <button type="button" class="second" id="choose-deputy" aria-describedby="deputy-label deputy-name">选择同事</button></div>
  <div class="pick"><span id="picture-label">证明图片（可不选）</span>
    <input type="hidden" name="picture" value="${asked.picture}">
    <output id="picture-state">${asked.picture && "已添加"}</output>
    <button type="button" class="second" id="choose-picture" aria-describedby="picture-label picture-state">选择图片</button>
    <img id="picture-shown" alt="选择的图片" hidden></div></div>
  <p class="note" id="notice" role="status"></p>
  <p class="note">由${superior.name}审批</p>
  <button>提交</button>
</form>
${askingWhenLeft()}
${scriptOf(visit, SampleApp.leave, "leaveForm")}`;
  return page(visit, "请假", content, visitor);
}

/**
 * Returns the first error only, and the order matters: days are compared as text, which agrees
 * with the calendar only once both have passed isDay.
 */
function troubleWith({ firstDay, lastDay, reason }: Asked): string | undefined {
  if (!isDay(firstDay) || !isDay(lastDay)) return "请填写开始和结束日期";
  if (lastDay < firstDay) return "结束日期不能早于开始日期";
  if (daysBetween(firstDay, lastDay) > MOST_DAYS) return "一次请假不能超过一年";
  if (reason === "") return "请填写事由";
  return reason.length > LONGEST_REASON ? `事由不能超过 ${LONGEST_REASON} 字` : undefined;
}

/** The client's picker returns accounts. */
const colleagueCalled = (organisation: Reader, person: UserId, account: string) =>
  organisation.row<{ id: UserId; name: string }>`
    SELECT id, name FROM people WHERE account = ${account} AND account <> '' AND status = 'member' AND id <> ${person}
      AND company = (SELECT company FROM people WHERE id = ${person})`;
