import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { MeetingAppoingType as Kind } from "../../../common/codes/meeting.ts";
import { getTimeStrHourAndMins, getTimeStrWithConfig, isSameDay } from "../times.ts";
import { t } from "../translator.ts";
import { isMeetingMsg_Prompt } from "./kinds.ts";

const SECONDS_BELOW = 1e10;

export function meetingTimes({ meetingBeginTime = 0, meetingEndTime = 0 }: PageMessage): [begin: number, end: number] {
  const inMs = (time: number) => (time < SECONDS_BELOW ? time * 1000 : time);
  return [inMs(meetingBeginTime), inMs(meetingEndTime)];
}

/** What has happened to the meeting, or who invites to it. Messages of other programs bring their own title. */
export function meetingNews(message: PageMessage, reader: UserId | undefined): string {
  const { meetingAppoingType, isVideo, creator = "", creatorId } = message;
  if (isMeetingMsg_Prompt(message)) return t("未接听");
  switch (meetingAppoingType) {
    case Kind.MAShowTypeCreate:
    case Kind.MAShowTypeAdd:
      if (creatorId === reader) return isVideo ? t("你预约了视频会议") : t("你预约了语音会议");
      return isVideo ? t("{a}邀请你参加视频会议", { a: creator }) : t("{a}邀请你参加语音会议", { a: creator });
    case Kind.MAShowTypeNotify:
      return t("{a}开始", { a: beginningOf(message) });
    case Kind.MAShowTypeQuit:
      return t("已取消");
    case Kind.MAShowTypeUpdate:
      return t("已修改");
    case Kind.MAShowTypeRemove:
      return t("你已被移出");
    case Kind.MAShowTypeAttachAdd:
      return t("新增附件");
    case Kind.MAShowTypeAttachDel:
      return t("附件已删除");
    default:
      return "";
  }
}

/** Date and time instead of "in five minutes", because the line can be read later. */
function beginningOf(message: PageMessage): string {
  const [begin] = meetingTimes(message);
  if (isSameDay(message.sendTime * 1000, begin)) return getTimeStrHourAndMins(begin, false);
  return getTimeStrWithConfig(begin, false, false, true, false);
}

/** In one line with the topic, because there may be several meetings. */
export function meetingLine(message: PageMessage, reader: UserId | undefined): string {
  const news = meetingNews(message, reader);
  return news ? news + t("：") + (message.theme ?? "") : (message.meetingTitle ?? "");
}
