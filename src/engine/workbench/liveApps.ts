import type { UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import type { AppId, KeyFigure } from "../../bridge/workbench.ts";
import { ContentType } from "../../common/codes/message.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { unreadFigures } from "../sites/announcements.ts";
import { leaveFigures } from "../sites/leave/requests.ts";
import { attendanceAnswer } from "./attendance.ts";
import { SampleApp } from "./sampleApps.ts";

/** What an application works out for each person. All others have it in tables. */
export interface LiveApp {
  /** Whoever changes what they follow from announces "appsChanged": those who see other ones now are told. */
  figures?(organisation: Reader, person: UserId): KeyFigure[];
  /** To an item of the menu. Nothing when there is no such item. */
  answer?(press: MenuPress): MessageContent | undefined;
}

export interface MenuPress {
  change: Change;
  person: UserId;
  /** Of the item. */
  key: string;
}

export const liveApps: Partial<Record<AppId, LiveApp>> = {
  [SampleApp.leave]: { figures: leaveFigures },
  [SampleApp.attendance]: { answer: attendanceAnswer },
  [SampleApp.news]: { figures: unreadFigures },
};

export function answerOf(app: AppId, press: MenuPress): MessageContent | undefined {
  const answer = liveApps[app]?.answer;
  if (answer) return answer(press);
  const stored = press.change.row<{ text: string }>`
    SELECT text FROM app_answers WHERE app = ${app} AND key = ${press.key}`;
  return stored && { contentType: ContentType.TEXT, richMessage: [{ text: stored.text }] };
}
