/*
 * Routes the pages of the leave site by the first segment of the path: the form for a new request,
 * one of three lists, or a single request by its number. Requests are read through the queries in
 * requests.ts, and a decision is written by decide within a commit. A single request is shown only
 * to the person, the superior and the deputy; for others the answer is the same as for a number
 * that does not exist.
 */
import { mediaNamed } from "../../workbench/media.ts";
import { askingWhenLeft, lookingAgain, NOTHING_BY_ENTER } from "../appSite.ts";
import { html, paragraphs } from "../html.ts";
import { pictureIn } from "../pictures.ts";
import type { Visitor } from "../signIns.ts";
import { forPeople, goTo, page, type Reply, type Visit } from "../visit.ts";
import { decide } from "./changes.ts";
import { asking } from "./leaveForm.ts";
import { type Leave, leaveNumbered, leaveOf, leaveToDecide } from "./requests.ts";
import { daysIn, STATES } from "./words.ts";

/** Pages on which people request leave and their superiors decide. */
export const leaveSite = forPeople((visit, visitor) => {
  const { address, organisation } = visit;
  // "/12/picture" gives the place "12" and the part "picture"; "/12" leaves the part undefined.
  const [, place = "", part] = address.pathname.split("/");
  if (place === "new") return asking(visit, visitor);
  // hasOwn keeps inherited names such as "constructor" from counting as lists, which also
  // justifies the cast.
  if (Object.hasOwn(LISTS, place)) return list(visit, visitor, place as keyof typeof LISTS);
  const leave = leaveNumbered(organisation, place);
  if (!leave || ![leave.person, leave.superior, leave.deputy].includes(visitor.person)) return undefined;
  const picture = mediaNamed(organisation, leave.picture);
  if (part === "picture") return picture && pictureIn(organisation, picture);
  return part === undefined ? one(visit, visitor, leave) : undefined;
});

/**
 * The keys are path segments as well as keys of the objects in list, so a new list needs an entry
 * in each. Their order is that of the tabs.
 */
const LISTS = { "": "我的请假", waiting: "审批中", decide: "待我审批" };

function list(visit: Visit, visitor: Visitor, shown: keyof typeof LISTS): Reply {
  const toDecide = leaveToDecide(visit.organisation, visitor.person);
  const own = leaveOf(visit.organisation, visitor.person);
  const waiting = own.filter(({ state }) => state === "waiting");
  const listed = { "": own, waiting, decide: toDecide }[shown];
  const tabs = Object.entries(LISTS).map(([place, name]) => {
    // A count of 0 is not printed, so the first tab never shows a number.
    const count = { "": 0, waiting: waiting.length, decide: toDecide.length }[place];
    const mark = place === shown ? html` aria-current="page"` : undefined;
    return html`<a href="/${place}"${mark}>${name}${count ? ` ${count}` : ""}</a>`;
  });
  const entries = listed.map((leave) => {
    const name = shown === "decide" ? `${leave.name} · ` : "";
    return html`<li><a href="/${leave.id}"><strong>${name}${leave.kind}${stateOf(leave)}</strong>
<small>${daysIn(leave)}</small></a></li>`;
  });
  const content = html`<h1>${LISTS[shown]}</h1>
<nav>${tabs}<a class="button" href="/new">申请请假</a></nav>
${entries.length > 0 ? html`<ul class="list">${entries}</ul>` : html`<p class="note">没有记录</p>`}
${lookingAgain(visit)}`;
  return page(visit, "请假", content, visitor);
}

const stateOf = ({ state }: Leave) => html`<span class="state ${state}">${STATES[state]}</span>`;

function one(visit: Visit, visitor: Visitor, leave: Leave): Reply {
  const { id, name, kind, reason, deputyName, superiorName, picture, answer } = leave;
  const mayDecide = leave.superior === visitor.person;
  const { form } = visit;
  if (form) {
    const state = form.get("state");
    // Besides refusing other visitors, this narrows state to the two values that decide accepts.
    if (!mayDecide || (state !== "approved" && state !== "refused")) return { status: 403, body: "" };
    const said = (form.get("answer") ?? "").trim().slice(0, LONGEST_ANSWER);
    // If the request was decided meanwhile, this changes nothing, and the page that follows shows
    // the decision that counted.
    visit.organisation.commit((change) => decide(change, id, state, said));
    return goTo(`/${id}`);
  }
  const title = `${name}的${kind}`;
  const content = html`<h1>${title}${stateOf(leave)}</h1>
<dl>
  <dt>时间</dt><dd>${daysIn(leave)}</dd>
  <dt>事由</dt><dd>${paragraphs(reason)}</dd>
  ${deputyName && html`<dt>工作交接</dt><dd>${deputyName}</dd>`}
  <dt>审批人</dt><dd>${superiorName}</dd>
  ${answer && html`<dt>审批意见</dt><dd>${answer}</dd>`}
</dl>
${picture && html`<img src="/${id}/picture" alt="附图">`}
${mayDecide && leave.state === "waiting" ? decision : lookingAgain(visit)}
<p><a href="${mayDecide ? "/decide" : "/"}">返回</a></p>`;
  return page(visit, title, content, visitor);
}

const LONGEST_ANSWER = 200;

/**
 * Built once on loading, as it contains nothing about a request, and so it must stand below
 * LONGEST_ANSWER. Both buttons are named state, and the one pressed sends its value.
 */
const decision = html`<form method="post">
  ${NOTHING_BY_ENTER}
  <label>审批意见（可不填） <input name="answer" maxlength="${LONGEST_ANSWER}" autocomplete="off"></label>
  <div class="choices"><button name="state" value="approved">批准</button>
  <button name="state" value="refused" class="second">不批准</button></div>
</form>
${askingWhenLeft()}`;
