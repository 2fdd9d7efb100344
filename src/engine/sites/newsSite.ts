import type { UserId } from "../../bridge/ids.ts";
import { SpecialConversationId } from "../../common/codes/conversation.ts";
import { ContentType } from "../../common/codes/message.ts";
import { organisationTime } from "../clock.ts";
import type { RoomId } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Reader } from "../data/database.ts";
import { storedFile } from "../message/files.ts";
import { post } from "../message/posting.ts";
import { type Announcement, articleOf } from "./announcements.ts";
import { askingWhenLeft, formNumber, lookingAgain, NOTHING_BY_ENTER, sentBefore, toNewForm } from "./appSite.ts";
import { html, paragraphs } from "./html.ts";
import { pictureIn } from "./pictures.ts";
import type { Visitor } from "./signIns.ts";
import { forPeople, goTo, page, type Reply, type Visit } from "./visit.ts";

/** Pages with the organisation's announcements. Each is sent to everybody as a message too. */
export const newsSite = forPeople((visit, visitor) => {
  const { address, organisation } = visit;
  const [, place = "", name = ""] = address.pathname.split("/");
  if (place === "") return list(visit, visitor);
  if (place === "pictures") return picture(organisation, name);
  if (place === "new") return mayPublish(organisation, visitor) ? publishing(visit, visitor) : undefined;
  const announcement = organisation.row<Announcement>`SELECT * FROM announcements WHERE id = ${place}`;
  return announcement && article(visit, visitor, announcement);
});

const dayOf = (seconds: number) => new Date(seconds * 1000).toLocaleDateString("zh-CN", { dateStyle: "long" });

function list(visit: Visit, visitor: Visitor): Reply {
  const isForUnread = visit.address.searchParams.has("unread");
  const announcements = visit.organisation.rows<Announcement>`
    SELECT * FROM announcements WHERE NOT ${Number(isForUnread)} OR id NOT IN (
      SELECT announcement FROM announcement_readers WHERE person = ${visitor.person}) ORDER BY time DESC`;
  const entries = announcements.map(
    ({ id, title, time }) => html`<li><a href="/${id}"><strong>${title}</strong><small>${dayOf(time)}</small></a></li>`,
  );
  const publish = mayPublish(visit.organisation, visitor) ? html`<p><a href="/new">发布公告</a></p>` : undefined;
  const title = isForUnread ? "未读公告" : "公告";
  const content = entries.length > 0 ? html`<ul class="list">${entries}</ul>` : html`<p>没有未读的公告。</p>`;
  return page(visit, title, html`<h1>${title}</h1>${content}${publish}${lookingAgain(visit)}`, visitor);
}

function article(visit: Visit, visitor: Visitor, announcement: Announcement): Reply {
  const { id, title, time, summary, text, picture } = announcement;
  visit.organisation.commit((change) => {
    const isNew = change.row`
      INSERT OR IGNORE INTO announcement_readers (announcement, person)
      VALUES (${id}, ${visitor.person}) RETURNING person`;
    if (isNew) change.announce("appsChanged", {});
  });
  const { readers } = visit.organisation.row<{ readers: number }>`
    SELECT count(*) AS readers FROM announcement_readers WHERE announcement = ${id}`!;
  const content = html`<meta name="description" content="${summary}"><h1>${title}</h1>
<p class="note">${dayOf(time)} · ${readers} 人已读</p>
${picture && html`<img src="/pictures/${picture}" alt="">`}
${paragraphs(text)}`;
  return page(visit, title, content, visitor);
}

function picture(organisation: Reader, file: string): Reply | undefined {
  const isShown = organisation.row`SELECT 1 FROM announcements WHERE picture = ${file} AND picture <> ''`;
  const stored = isShown ? storedFile(organisation, file) : undefined;
  return stored && pictureIn(organisation, stored);
}

const mayPublish = (organisation: Reader, { person }: Visitor) =>
  organisation.row`SELECT 1 FROM people WHERE id = ${person} AND is_administrator` !== undefined;

function publishing(visit: Visit, visitor: Visitor): Reply {
  const id = formNumber(visit);
  if (!id) return toNewForm(visit);
  const wasSent = !visit.form && visit.organisation.row`SELECT 1 FROM announcements WHERE id = ${id}`;
  if (wasSent) return sentBefore(visit, visitor, "公告已发布", `/${id}`);

  const [title = "", summary = "", text = ""] = ["title", "summary", "text"].map((name) =>
    (visit.form?.get(name) ?? "").replaceAll("\r\n", "\n").trim(),
  );
  if (title && text) {
    publish(visit, { id, title, summary, text });
    return goTo(`/${id}`);
  }
  const content = html`<h1>发布公告</h1>
<form method="post">
  ${NOTHING_BY_ENTER}
  ${visit.form && html`<p role="alert">请填写标题和正文</p>`}
  <label>标题 <input name="title" value="${title}" maxlength="60" required autofocus></label>
  <label>摘要 <input name="summary" value="${summary}" maxlength="120"></label>
  <label>正文 <textarea name="text" required>${text}</textarea></label>
  <button>发布</button>
</form>
${askingWhenLeft()}`;
  return page(visit, "发布公告", content, visitor);
}

function publish({ organisation }: Visit, written: Omit<Announcement, "time" | "picture">): void {
  organisation.commit((change) => {
    const { id, title, summary, text } = written;
    const isNew = change.row`
      INSERT INTO announcements (id, time, title, summary, text, picture)
      VALUES (${id}, ${organisationTime(change)}, ${title}, ${summary}, ${text}, '') ON CONFLICT DO NOTHING RETURNING id`;
    if (!isNew) return;
    const articles = [articleOf({ id, title, summary, picture: "" })];
    const rooms = change.rows<{ id: RoomId }>`
      SELECT id FROM rooms WHERE id GLOB ${`${SpecialConversationId.ANNOUNCE}@*`}`;
    for (const { id: room } of rooms) {
      const sender = SpecialConversationId.ANNOUNCE as string as UserId;
      post(change, { room, sender, content: { contentType: ContentType.APPNEWS, articles }, session: undefined });
      tellRoom(change, room);
    }
    change.announce("appsChanged", {});
  });
}
