/*
 * Turns a press on the attendance menu into a text message. The key selects either clocking, which
 * writes to the table, or a summary of the week or month, which only reads it. Both work through
 * the change that the caller hands in. An unknown key yields undefined instead of a message.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { addDays, type Day, timeNow, today, wordsFor } from "../sites/days.ts";
import type { MenuPress } from "./liveApps.ts";

/** Times of arrival and departure, such as "08:57". */
export const attendanceTable = `
  CREATE TABLE attendance (
    person TEXT NOT NULL REFERENCES people,
    day TEXT NOT NULL,
    came TEXT NOT NULL,
    /** Empty until then. */
    went TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (person, day)
  ) STRICT, WITHOUT ROWID;`;

interface Attended {
  day: Day;
  came: string;
  went: string;
}

/**
 * Times are compared as text, which works because hours and minutes have two digits: "09:00" is
 * still punctual, "09:01" is late.
 */
const BEGIN = "09:00";

/** Answers the menu of the attendance application, which has no pages. */
export function attendanceAnswer({ change, person, key }: MenuPress): MessageContent | undefined {
  const text = wordsOn(change, person, key);
  return text === undefined ? undefined : { contentType: ContentType.TEXT, richMessage: [{ text }] };
}

function wordsOn(change: Change, person: UserId, key: string): string | undefined {
  const day = today();
  // Days since Monday: getUTCDay() counts from Sunday, so Wednesday gives (3 + 6) % 7 = 2 and
  // Sunday 6. A date without a time is parsed as UTC, hence the UTC getter; the local one could
  // return the day before.
  const weekday = (new Date(day).getUTCDay() + 6) % 7;
  if (key === "clock") return clock(change, person, day);
  if (key === "week") return summary(change, person, "本周", addDays(day, -weekday));
  // For "2030-05-17" the summary begins at "2030-05-01".
  return key === "month" ? summary(change, person, "本月", `${day.slice(0, 7)}-01`) : undefined;
}

/** Records the time. The first one of a day is the arrival, the last one the departure. */
function clock(change: Change, person: UserId, day: Day): string {
  const now = timeNow();
  // The primary key allows one row per person and day. The first press inserts it; each later
  // press conflicts and overwrites only the departure, so came keeps the first time. RETURNING
  // gives the row in both cases.
  const { came, went } = change.row<Attended>`
    INSERT INTO attendance (person, day, came) VALUES (${person}, ${day}, ${now})
    ON CONFLICT DO UPDATE SET went = ${now} RETURNING came, went`!;
  // An empty departure means that the row has just been inserted, so this press was the arrival.
  return went ? `下班打卡成功：${went}\n今天 ${came} 上班。` : `上班打卡成功：${came}${came > BEGIN ? "（迟到）" : ""}`;
}

function summary(organisation: Reader, person: UserId, span: string, first: Day): string {
  const attended = organisation.rows<Attended>`
    SELECT day, came, went FROM attendance WHERE person = ${person} AND day >= ${first} ORDER BY day`;
  if (attended.length === 0) return `${span}还没有打卡记录。`;
  const late = attended.filter(({ came }) => came > BEGIN).length;
  // A day without a departure ends with the dash.
  const days = attended.map(({ day, came, went }) => `${wordsFor(day)}　${came}–${went}`);
  return [`${span}出勤 ${attended.length} 天，迟到 ${late} 次。`, ...days].join("\n");
}
