import type { VoipMember } from "../../../bridge/commands/calls.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { MemberChange, Pushes } from "../../../bridge/pushes.ts";
import { ExitReason, VoipRoomMemberStatus } from "../../../common/codes/meeting.ts";
import { latinName } from "../../lib/conversation/userNames.ts";
import { t } from "../../lib/translator.ts";
import { currentViewer } from "../../store/viewer.ts";

/** A member of a call, with what is known of the person. */
export type CallMember = VoipMember &
  Partial<UserRecord> & {
    userName?: string;
    /** The reason for leaving is shown for a moment. */
    isShowCloseReason?: boolean;
  };

type Named = Partial<UserRecord> & { userName?: string };

/** Whether the person is in the room, and need not be called. */
export const hasEntered = (members: readonly VoipMember[], person: UserId | undefined): boolean =>
  members.some(({ userId, status }) => userId === person && status === VoipRoomMemberStatus.kEnterStatus);

/** Whether the room no longer waits for the person's answer: they are in it, or have left it, or talk elsewhere. */
export const isPastRinging = (members: readonly VoipMember[], person: UserId | undefined): boolean =>
  members.some(({ userId, status }) => userId === person && status !== VoipRoomMemberStatus.kWaitStatus);

/** The name of a person in calls. */
export function voipDisplayName(user: Named | undefined): string {
  if (!user) return "";
  const { remarkName, realName, englishName, userName, name } = user;
  return (
    remarkName ||
    latinName(user) ||
    (realName?.includes("*") ? "" : realName) || // of a masked one only the end can be read
    (currentViewer().isEnglishNameFirst && englishName) ||
    userName ||
    name ||
    ""
  );
}

/** Empty for colleagues. */
export const companyOf = ({ isExternal, externalCompanyName, corpany }: Partial<UserRecord>): string =>
  (isExternal && (externalCompanyName || corpany?.corpShortName)) || "";

/** Empty where there is nothing to say. */
export function exitText(reason: number): string {
  switch (reason) {
    case ExitReason.kREJECT_HANGSUP:
      return t("对方已拒绝");
    case ExitReason.kREJECT_WAITE_TIMEOUT_SVR:
    case ExitReason.kREJECT_WAITE_TIMEOUT_CLIENT:
      return t("对方未接听");
    case ExitReason.kREJECT_SINGLE_VOIP:
    case ExitReason.kREJECT_MULITI_VOIP_TALKING:
    case ExitReason.kBusy:
      return t("对方正在通话中");
    case ExitReason.kAddLOGOUT:
    case ExitReason.kLogout:
      return t("对方未登录");
    case ExitReason.kQUIT_HANGSUP:
      return t("对方已挂断");
    default:
      return "";
  }
}

/** What a member's tile shows beside the name. */
export type TileState = { is: "present" | "ringing" | "callable" } | { is: "absent"; why: string };

export function tileState(
  member: Pick<CallMember, "status" | "exitReason" | "isShowCloseReason"> & { isPstn: boolean; isInsyscall: boolean },
  isMeeting = false,
): TileState {
  const { status, exitReason, isShowCloseReason, isPstn, isInsyscall } = member;
  switch (status) {
    case VoipRoomMemberStatus.kEnterStatus:
      return { is: "present" };
    case VoipRoomMemberStatus.kExitStatus:
      if (!isShowCloseReason) return { is: "callable" };
      // A meeting cannot be refused for all.
      return {
        is: "absent",
        why: isMeeting && exitReason === ExitReason.kQUIT_HANGSUP ? t("已离开会议") : exitText(exitReason),
      };
    case VoipRoomMemberStatus.kWaitStatus:
      return isPstn || isInsyscall ? { is: "absent", why: t("正在转电话接入") } : { is: "ringing" };
    default:
      return { is: "absent", why: t("对方未登录") };
  }
}

/** True before the engine confirms it, because the person's own camera opens with the call. */
export const hasPicture = ({ video, isOpenVideo }: Pick<CallMember, "video" | "isOpenVideo">): boolean =>
  video || isOpenVideo;

/** The change of members in a push, which may have been parsed already. */
export function memberChangeIn(data: Pushes["voip/memberChange"]["data"], roomId: string): MemberChange | undefined {
  const change = typeof data === "string" ? readChange(data) : data;
  const isOfAnother = change?.roomId && roomId && String(change.roomId) !== String(roomId);
  return isOfAnother ? undefined : change;
}

function readChange(text: string): MemberChange | undefined {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
