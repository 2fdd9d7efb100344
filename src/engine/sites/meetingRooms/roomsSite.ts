import { SampleApp } from "../../workbench/sampleApps.ts";
import { lastingAddress } from "../addresses.ts";
import { lookingAgain, scriptOf } from "../appSite.ts";
import { addDays, type Day, isDay, timeNow, today, wordsFor } from "../days.ts";
import { html, type Markup } from "../html.ts";
import type { Visitor } from "../signIns.ts";
import { forPeople, goTo, page, type Reply, type Visit } from "../visit.ts";
import {
  type Booking,
  book,
  bookingNumbered,
  bookingsOf,
  bookingsOn,
  cancel,
  HOURS,
  type MeetingRoom,
  meetingRooms,
} from "./bookings.ts";

const DAYS_AHEAD = 7;

/** Pages on which people book meeting rooms by the hour. */
export const roomsSite = forPeople((visit, visitor) => {
  const place = visit.address.pathname.slice(1);
  if (place === "") return visit.form ? booking(visit, visitor, visit.form) : plan(visit, visitor);
  if (place === "mine") return ownBookings(visit, visitor);
  const found = bookingNumbered(visit.organisation, place);
  if (found) return one(visit, visitor, found);
  return /^\d+$/.test(place) ? cancelled(visit, visitor) : undefined;
});

function dayOf({ address }: Visit): Day {
  const day = address.searchParams.get("day") ?? "";
  return isDay(day) ? day : firstDay();
}

/** After the last hour of a day, tomorrow is the first day that can be booked. */
const firstDay = () => (isOver(today(), HOURS.at(-1)!) ? addDays(today(), 1) : today());

const isOver = (day: Day, hour: number) => day < today() || (day === today() && hour < Number.parseInt(timeNow(), 10));

const whenAndWhere = ({ day, hour, roomName }: Booking) => `${wordsFor(day)} ${hour}:00–${hour + 1}:00 ${roomName}`;

function booking(visit: Visit, visitor: Visitor, form: URLSearchParams): Reply {
  const { organisation } = visit;
  const day = dayOf(visit);
  const [room, hour] = (form.get("slot") ?? "").split("-").map(Number);
  const isOffered = meetingRooms(organisation).some(({ id }) => id === room) && HOURS.some((one) => one === hour);
  if (!isOffered) return { status: 400, body: "" };
  if (isOver(day, hour!)) return { ...plan(visit, visitor, "这个时间已经过去，请另选时间"), status: 409 };
  const booked = organisation.commit((change) => book(change, visitor.person, { room: room!, day, hour: hour! }));
  if (booked.person === visitor.person) return goTo(`/${booked.id}`);
  return { ...plan(visit, visitor, `${whenAndWhere(booked)}刚刚被${booked.name}预订，请另选时间`), status: 409 };
}

function plan(visit: Visit, visitor: Visitor, trouble?: string): Reply {
  const asked = dayOf(visit);
  const day = isOver(asked, HOURS.at(-1)!) ? firstDay() : asked; // the page may have been left open over night
  const rooms = meetingRooms(visit.organisation);
  const bookings = bookingsOn(visit.organisation, day);
  const days = Array.from({ length: DAYS_AHEAD }, (_, count) => addDays(firstDay(), count)).map((one) => {
    const mark = one === day ? html` aria-current="page"` : undefined;
    return html`<a href="/?day=${one}"${mark}>${one === today() ? "今天" : wordsFor(one).replace(/^.*月/, "")}</a>`;
  });
  const cell = (hour: number, { id, name }: MeetingRoom): Markup => {
    const booked = bookings.find((one) => one.room === id && one.hour === hour);
    if (booked) {
      const mark = booked.person === visitor.person ? html` class="own"` : undefined;
      return html`<td${mark}><a href="/${booked.id}">${booked.name}</a></td>`;
    }
    if (isOver(day, hour)) return html`<td></td>`;
    return html`<td><button name="slot" value="${id}-${hour}" aria-label="预订${name} ${hour}:00">预订</button></td>`;
  };
  const heads = rooms.map(({ name, seats }) => html`<th scope="col">${name}<small>${seats} 人</small></th>`);
  const lines = HOURS.map(
    (hour) => html`<tr><th scope="row">${hour}:00</th>${rooms.map((room) => cell(hour, room))}</tr>`,
  );
  const content = html`<h1>会议室预订</h1>
<nav>${days}</nav>
${trouble && html`<p role="alert">${trouble}</p>`}
<form method="post" action="/?day=${day}"><table><tr><td></td>${heads}</tr>${lines}</table></form>
${chatWith(visit, visitor, bookings, `${wordsFor(day)} 会议室`)}
<p><a href="/mine">我的预订</a></p>${lookingAgain(visit)}`;
  return page(visit, "会议室预订", content, visitor);
}

/** A link to a chat with everybody who has booked this room, so that they can swap. */
function chatWith(visit: Visit, { person }: Visitor, bookings: Booking[], name: string): Markup | undefined {
  const others = new Set(bookings.filter((booking) => booking.person !== person).map(({ account }) => account));
  if (others.size === 0) return undefined;
  return html`<p><button type="button" class="second" id="chat" data-people="${[...others].join(";")}" data-name="${name}">
与预订人聊天</button> <span class="note" id="notice" role="status"></span></p>
${scriptOf(visit, SampleApp.rooms, "meetingRooms")}`;
}

function ownBookings(visit: Visit, visitor: Visitor): Reply {
  const entries = bookingsOf(visit.organisation, visitor.person, today()).map(
    (booking) => html`<li><a href="/${booking.id}"><strong>${whenAndWhere(booking)}</strong></a></li>`,
  );
  const list = entries.length > 0 ? html`<ul class="list">${entries}</ul>` : html`<p class="note">没有预订</p>`;
  return page(
    visit,
    "我的预订",
    html`<h1>我的预订</h1>${list}<p><a href="/">预订会议室</a></p>${lookingAgain(visit)}`,
    visitor,
  );
}

/** Whoever has cancelled a booking can go back to it, and its link may be in chats. */
function cancelled(visit: Visit, visitor: Visitor): Reply {
  const content = html`<h1>预订已取消</h1><p><a href="/">预订会议室</a></p>`;
  return { ...page(visit, "会议室预订", content, visitor), status: 404 };
}

function one(visit: Visit, visitor: Visitor, booked: Booking): Reply {
  const isOwn = booked.person === visitor.person;
  const { day } = booked;
  if (visit.form) {
    if (!isOwn) return { status: 403, body: "" };
    visit.organisation.commit((change) => cancel(change, booked.id));
    return goTo(`/?day=${day}`);
  }
  const title = whenAndWhere(booked);
  const link = lastingAddress("rooms", `/${booked.id}`);
  const owns = html`<form method="post" class="choices">
  <button type="button" id="share" data-title="${title}" data-text="${booked.name}预订" data-link="${link}">分享到聊天</button>
  <button class="second">取消预订</button>
</form>
<p class="note" id="notice" role="status"></p>
${scriptOf(visit, SampleApp.rooms, "meetingRooms")}`;
  const content = html`<h1>${title}</h1>
<p>${booked.name}预订</p>
${isOwn ? owns : chatWith(visit, visitor, [booked], title)}
<p><a href="/?day=${day}">返回</a></p>`;
  return page(visit, title, content, visitor);
}
