import { MeetingStatus } from "../../../common/codes/meeting.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";

/** State and buttons of a meeting, the same on all its cards. */

const { InProgress, Finished, Quit, ReadyToProgress } = MeetingStatus;

export const isSelfCreateFun = (userId: string): boolean => userId === useUser().currUserInfo.userId;

export function getStatusText(status: MeetingStatus, isSelfCreate: boolean): string {
  if (status === InProgress) return ` ${t("进行中")}`;
  if (status === Finished) return t("已结束");
  if (status === Quit) return t("已取消");
  return status === ReadyToProgress && isSelfCreate ? t("已到开始时间") : "";
}

/** The round button: green enters a running meeting, blue starts the person's own one, grey shows that it is over. */
export function meetingCardButtonFun(
  status: MeetingStatus,
  isSelfCreate: boolean,
): { style: "running" | "ready" | "over"; text: string } | undefined {
  if (status === InProgress) return { style: "running", text: "" };
  if (status === ReadyToProgress && isSelfCreate) return { style: "ready", text: "" };
  return status === Finished ? { style: "over", text: t("已结束") } : undefined;
}

export const isCanEnterMeetingFun = (status: MeetingStatus, isSelfCreate: boolean): boolean =>
  status === InProgress || (isSelfCreate && status === ReadyToProgress);
