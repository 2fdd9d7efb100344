/*
 * Starts a new call from the message of an earlier one. callBack first rules out what makes any
 * call impossible, then clears the red dot of the message, finds the other person and asks for
 * permission. Only then does begin open the window that fits the kind of call. The order matters,
 * because each check that fails ends the whole attempt.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { ipcSend } from "../../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { VoipRoomType } from "../../../../common/codes/call.ts";
import { REMOTE_CALLING_TYPE } from "../../../../common/codes/remote.ts";
import { appHelper, toast } from "../../../lib/appHelper.ts";
import { canCarryCalls } from "../../../lib/callMedia/ability.ts";
import { isGroupConversation } from "../../../lib/conversation/rules.ts";
import { error } from "../../../lib/log.ts";
import { hasUnRead, hasUnTake } from "../../../lib/message/state.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";
import { busyWith, mayCall } from "../../../store/voipUtil.ts";

const { kSingleVideoType, kSingleVoiceType, kMultiVideoType, kRemoteAssistAsk, kRemoteAssistInvite } = VoipRoomType;

/** Calls the other person of a past call in the same way, for example by video. */
export async function callBack(message: PageMessage, conversation: ConversationRecord | undefined): Promise<void> {
  if (useUser().isNetWorkUnavailable) return ipcSend("showNoNetworkTips");
  if (!canCarryCalls()) return toast(t("暂不支持"));
  // Awaited before anything is changed, so somebody in a call or meeting gets the notice and the
  // message keeps its dot.
  const busy = await busyWith();
  if (busy) {
    const message = busy === "meeting" ? t("当前正在会议中") : t("当前正在通话中");
    appHelper.getContext().$dialog.show({ title: t("提示"), message, buttons: [t("确定")] });
    return;
  }
  // Stands before the search for a peer and the permission, so the dot also goes in a group or
  // when the call is refused.
  if (message.messageId && hasUnTake(message) && hasUnRead(message)) useMessage().refreshRedPointStatus({ message });

  const peer = conversation && peerIn(conversation);
  // A group has no peer and ends here without a text.
  if (!peer || !(await mayCall(peer))) return;
  if (!message.inviteType) {
    error(`messageCommunication invalid message. default single voice ${message.messageId}`);
  }
  // A kind of 0 is logged as well but not replaced here. It still ends as a voice call, through
  // the default branch of begin.
  begin(message.inviteType ?? kSingleVoiceType, conversation);
}

/** The other person of a single conversation. */
function peerIn(conversation: ConversationRecord): UserId | undefined {
  const { memberList = [] } = conversation;
  // Without a member list the length is 0, so this also covers conversations whose members are
  // unknown.
  if (isGroupConversation(conversation) || memberList.length !== 2) return undefined;
  return memberList.find(({ userId }) => userId !== useUser().currUserInfo.userId)?.userId;
}

/**
 * Expects that the peer and the permission have been checked, as it opens a window straight away.
 */
function begin(kind: number, currentConversation: ConversationRecord): void {
  const currUserInfo = useUser().currUserInfo as UserRecord;
  const { ASK_CONTROL, INVITE_CONTROL } = REMOTE_CALLING_TYPE;
  switch (kind) {
    case kRemoteAssistAsk:
      windowManager.showRemoteCallingWin({ type: ASK_CONTROL, currUserInfo, currentConversation });
      break;
    case kRemoteAssistInvite:
      windowManager.showRemoteCallingWin({ type: INVITE_CONTROL, currUserInfo, currentConversation });
      break;
    default: {
      // Calls of several people come back as calls of two: kMultiVideoType turns into
      // kSingleVideoType, and every kind that is neither video nor remote help into voice.
      const isVideo = kind === kSingleVideoType || kind === kMultiVideoType;
      const meetingType = isVideo ? kSingleVideoType : kSingleVoiceType;
      windowManager.showVoipWin({ meetingType, convId: currentConversation.conversationId });
    }
  }
}
