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

/** Functions of an application whose figures and answers are computed. For all others they are stored in tables. */
export interface LiveApp {
  /** Figures on the workbench. When they may have changed, announce "appsChanged". */
  figures?(organisation: Reader, person: UserId): KeyFigure[];
  /** The answer to an item of the menu. Undefined for unknown items. */
  answer?(press: MenuPress): MessageContent | undefined;
}

export interface MenuPress {
  change: Change;
  person: UserId;
  /** Key of the item. */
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
