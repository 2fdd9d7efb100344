import type { UserId } from "../../../bridge/ids.ts";
import { peopleInRoom, presentationIn } from "../../calls/meetingRooms.ts";
import { meetingFor } from "../../meetings/rights.ts";
import { html } from "../html.ts";
import type { Visitor } from "../signIns.ts";
import { forPeople, page, type Reply, type Visit } from "../visit.ts";
import { requestFor } from "./requests.ts";

/** Where people of a meeting are while it runs. It stands in for the program that has their sound and pictures. */
export const meetingSite = forPeople((visit, visitor) => {
  const { address, form, organisation } = visit;
  const [, id = "", part = ""] = /^\/(\d+)(\/state)?$/.exec(address.pathname) ?? [];
  const meeting = meetingFor(organisation, visitor.person, id);
  if (!meeting) return undefined;
  const people = meeting.room ? peopleInRoom(organisation, meeting.room) : [];
  // Also a computer that has slept has left: the others may go on.
  if (!people.includes(visitor.person)) {
    const isOver = people.length === 0;
    const outcome = html`<h1>${meeting.topic}</h1><p>${isOver ? "会议已结束" : "你已离开会议"}</p>`;
    return part ? { body: "over" } : page(visit, meeting.topic, outcome);
  }
  if (form) {
    const asked = requestFor(form.get("do") ?? "", meeting, people, form);
    if (asked) {
      organisation.commit((change) => change.announce("pushTo", { userIds: [visitor.person], push: asked }));
    }
    return { status: 204, body: "" };
  }
  const shown = contentOf(visit, visitor, meeting.room, people);
  return part ? { headers: { "Content-Type": "text/html; charset=utf-8" }, body: shown.text } : whole(visit, visitor);

  function whole(visit: Visit, visitor: Visitor): Reply {
    const buttons = [
      ["invite", "邀请"],
      ["share", "分享到聊天"],
      ["screen", "共享屏幕"],
      ["summary", "会议纪要"],
    ].map(([what, label]) => html`<button type="button" class="second" data-do="${what}">${label}</button> `);
    const kind = meeting!.isVideo ? "视频会议" : "语音会议";
    const content = html`<h1>${meeting!.topic}</h1><p class="note">${kind}。关闭窗口即离开会议。</p>
<nav>${buttons}</nav><div id="state">${shown}</div><script type="module" src="/scripts/meeting.js"></script>`;
    return page(visit, meeting!.topic, content, visitor);
  }
});

function contentOf({ organisation }: Visit, { person }: Visitor, room: string, people: readonly UserId[]) {
  const { host, presenter, screen } = presentationIn(organisation, room);
  const names = new Map(
    organisation.rows<{ id: UserId; name: string }>`
      SELECT id, name FROM people WHERE id IN (SELECT value FROM json_each(${JSON.stringify(people)}))`.map(
      ({ id, name }) => [id, name],
    ),
  );
  const list = people.map(
    (
      one,
    ) => html`<li><button type="button" class="second" data-do="card" data-person="${one}">${names.get(one)}</button>
      ${one === host ? html`<span class="state">主持人</span>` : ""}</li>`,
  );
  const transfer = host === person && people.length > 1;
  return html`<h2>参会人（${people.length}）</h2><ul class="list">${list}</ul>
${presenter ? html`<p role="status">${names.get(presenter)}正在共享：${screen ?? ""}</p>` : ""}
${transfer ? html`<p><button type="button" class="second" data-do="host">转让主持人</button></p>` : ""}`;
}
