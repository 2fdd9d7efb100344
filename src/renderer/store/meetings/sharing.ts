/*
 * Passes a meeting on, as a card sent to chats or as an invitation text on the clipboard. Both
 * ways ask the switch first and stop with a toast if sharing is off. They return nothing to the
 * caller: success and refusals by the engine are told by toast.
 */
import type { Meeting } from "../../../bridge/meetings.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { toast } from "../../lib/appHelper.ts";
import { copyText } from "../../lib/clipboard.ts";
import { isSingleConversation } from "../../lib/conversation/rules.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { getSwitch } from "../../lib/switches.ts";
import { getMeetingRangeTime } from "../../lib/times.ts";
import { t } from "../../lib/translator.ts";
import { chooseChats } from "../chatChoice.ts";
import { useUser } from "../modules/User.ts";

/** The time at which the meeting took place, or is planned. */
export function timeTextOf({ beginTime, endTime, realBeginTime, realEndTime }: Meeting): string {
  // The two pairs are never mixed: with a real begin but a real end of 0, both planned times are
  // used.
  const [begin, end] = realBeginTime > 0 && realEndTime > 0 ? [realBeginTime, realEndTime] : [beginTime, endTime];
  // The meeting's times are in seconds, hence the factor: 60 becomes 60000 milliseconds.
  return getMeetingRangeTime(begin * 1000, end * 1000, "date");
}

const isSharingOff = () => getSwitch(FeatureSwitchKey.saasServiceLoginOpt);

export async function sendToChats({ meetingId }: Pick<Meeting, "meetingId">): Promise<void> {
  if (await isSharingOff()) return toast(t("暂不支持分享"));
  const chats = await chooseChats({ option: { pickerType: "meetingInviteType" } });
  // Nothing was chosen, so it ends without a toast.
  if (chats.length === 0) return;
  const me = useUser().currUserInfo.userId;
  // Group chats go by conversation id, single chats by the other person's user id. A single chat
  // in which nobody else is found is left out.
  const answer = await requestInTime("message/meetingcard", {
    meetingid: meetingId,
    conid: chats.filter((chat) => !isSingleConversation(chat)).map(({ conversationId }) => conversationId),
    userid: chats
      .filter(isSingleConversation)
      .flatMap(({ memberList }) => memberList.find(({ userId }) => userId !== me)?.userId ?? []),
    type: "forward",
  });
  toast(answer.code === 0 ? t("已发送") : reasonOf(answer, t("发送失败")));
}

export async function copyInvitation(meeting: Meeting): Promise<void> {
  if (await isSharingOff()) return toast(t("暂不支持复制"));
  const shared = await requestInTime("meeting/shareUrl", { meetingid: meeting.meetingId });
  // An answer with code 0 but without a link counts as a failure too.
  if (shared.code !== 0 || !shared.data.url_ptr) return toast(reasonOf(shared, t("复制邀请链接失败")));
  const place = { a: meeting.topic, b: timeTextOf(meeting), c: shared.data.url_ptr };
  const invitation = t("邀请你参加会议\n会议主题：{a}\n会议时间：{b}\n点击链接参会：{c}", place);
  if (await copyText(invitation)) toast(t("已复制邀请链接"));
}
