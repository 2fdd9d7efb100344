import type { Invitation, VoipRoom } from "../../../bridge/commands/calls.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { ResultOf } from "../../../bridge/native.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { ipcGetConversationById } from "../../lib/conversation/requests.ts";
import { error } from "../../lib/log.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { useUser } from "../../store/modules/User.ts";
import { isPastRinging } from "../call/members.ts";

/** Opens the window for an incoming call, meeting or remote help. */
export async function handleMeetingInvite({ data }: Pushes["voip/invite"]): Promise<void> {
  try {
    if (data) await showInvitation(JSON.parse(data));
  } catch (cause) {
    error(`[invite] ${cause}`);
  }
}

async function showInvitation({ invitorId, roomId, conversationId }: Invitation): Promise<unknown> {
  const [user, room] = await Promise.all([
    request("profile/getUser", { userId: invitorId }),
    request("voip/getCurrentRoom", { roomId }),
  ]);
  if (!isOpen(room)) throw new Error(`room ${roomId} is not open`);
  if (isPastRinging(room.memberList, useUser().currUserInfo.userId)) return undefined;
  const initiator = user.code === 0 ? user.data : { name: room.name || t("未知"), avatarLocalPath: "" };

  switch (room.roomType) {
    case VoipRoomType.kConference:
    case VoipRoomType.kConferenceVideo: {
      const isInitiator = room.pvConference?.presenterId === useUser().currUserInfo.userId;
      return windowManager.showMeetingInviteWin({ roomData: room, userInfo: initiator, isInitiator });
    }
    case VoipRoomType.kRemoteAssistAsk:
    case VoipRoomType.kRemoteAssistInvite: {
      const { data: assistance } = await request("profile/isOpenRemoteAssist");
      if (!assistance?.isOpen) return undefined;
      const currentConversation = await ipcGetConversationById(conversationId);
      return windowManager.showRemoteInviteWin({
        roomData: room,
        initiator,
        currentRoomInfo: room,
        currentConversation,
      });
    }
    default:
      return windowManager.showVoipInviteWin({ currentRoomInfo: room, initiator });
  }
}

const isOpen = (answer: ResultOf<"voip/getCurrentRoom">): answer is typeof answer & VoipRoom => answer.code === 0;
