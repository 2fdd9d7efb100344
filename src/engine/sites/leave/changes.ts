/*
 * Stores leave requests and decisions and tells the people concerned. Callers pass the Change they
 * get from the organisation's commit. Each statement returns a row only if it changed something,
 * and messages depend on that row, so a repeated form or decision notifies nobody again.
 */
import type { UserId } from "../../../bridge/ids.ts";
import { ContentType } from "../../../common/codes/message.ts";
import type { Change } from "../../data/organisation.ts";
import { SampleApp } from "../../workbench/sampleApps.ts";
import { sayAsApp } from "../../workbench/speaking.ts";
import { lastingAddress } from "../addresses.ts";
import { html } from "../html.ts";
import { type Asked, type Leave, leaveAskedBy, leaveNumbered } from "./requests.ts";
import { daysIn, STATES } from "./words.ts";

export function askForLeave(change: Change, person: UserId, superior: UserId, form: number, asked: Asked): Leave {
  const { kind, firstDay, lastDay, reason, deputy, picture } = asked;
  const isNew = change.row`
    INSERT INTO leave_requests (form, person, superior, kind, first_day, last_day, reason, deputy, picture)
    VALUES (${String(form)}, ${person}, ${superior}, ${kind}, ${firstDay}, ${lastDay}, ${reason}, ${deputy}, ${picture})
    ON CONFLICT DO NOTHING RETURNING id`;
  // Looked up by person and form, because the INSERT returns no row when this form was stored
  // before. The first request is then returned unchanged, whatever the second sending contained.
  const { id } = leaveAskedBy(change, person, form)!;
  const leave = leaveNumbered(change, id)!;
  if (isNew) tellAsked(change, leave);
  return leave;
}

/** The first decision counts: the page may be open in several windows. */
export function decide(change: Change, id: number, state: "approved" | "refused", answer: string): void {
  // A refusal after an approval matches no row here and changes nothing. Whether the visitor may
  // decide has to be checked by the caller.
  const isNew = change.row`
    UPDATE leave_requests SET state = ${state}, answer = ${answer} WHERE id = ${id} AND state = 'waiting' RETURNING id`;
  if (isNew) tellDecided(change, leaveNumbered(change, id)!);
}

function tellAsked(change: Change, leave: Leave): void {
  tell(change, leave.superior, leave, `${leave.name}申请${leave.kind}`, `事由：${leave.reason}`, "去审批");
  change.announce("appsChanged", {});
}

/**
 * The deputy hears of the leave only once it is approved.
 */
function tellDecided(change: Change, leave: Leave): void {
  const { person, name, kind, state, answer, deputy } = leave;
  tell(change, person, leave, `${kind}${STATES[state]}`, answer && `审批意见：${answer}`);
  if (deputy && state === "approved") tell(change, deputy, leave, `${name}请假期间，工作交接给你`);
  change.announce("appsChanged", {});
}

function tell(change: Change, to: UserId, leave: Leave, title: string, more = "", btnText = "查看"): void {
  sayAsApp(change, SampleApp.leave, [to], {
    contentType: ContentType.APP_TEXT_CARD,
    title,
    // The text of the card may contain HTML, so the values are escaped.
    description: html`${[daysIn(leave), more].filter(Boolean).join("\n")}`.text,
    url: lastingAddress("leave", `/${leave.id}`),
    btnText,
  });
}
