/*
 * Turns a pushed invitation into the window that suits the room's type. The inviter and the room
 * are read first, and a room that cannot be read or that the person has already dealt with opens
 * none. Calls and remote help also pass `isOvertaken` right before their window opens, so slow
 * answers cannot bring back an earlier invitation.
 */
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
  // Unreadable JSON and failed requests end here in the log, so the caller gets no rejection.
  try {
    if (data) await showInvitation(JSON.parse(data));
  } catch (cause) {
    error(`[invite] ${cause}`);
  }
}

let count = 0;
/** The last call and the last request for help that have got their window. Each kind has only one. */
const last = { call: 0, help: 0 };

/** Whether the answers about this invitation have come after a later one was shown, which it would replace. */
function isOvertaken(kind: keyof typeof last, number: number): boolean {
  // Asking also claims the place, so ask only when the window follows at once. If invitation 2 was
  // shown, `last.call` is 2; a late invitation 1 leaves it at 2, and 2 > 1 means overtaken.
  last[kind] = Math.max(last[kind], number);
  return last[kind] > number;
}

async function showInvitation({ invitorId, roomId, conversationId }: Invitation): Promise<unknown> {
  // Taken before the first await, so that numbers follow the order of arrival and not that of the
  // answers.
  const number = ++count;
  const [user, room] = await Promise.all([
    request("profile/getUser", { userId: invitorId }),
    request("voip/getCurrentRoom", { roomId }),
  ]);
  if (!isOpen(room)) throw new Error(`room ${roomId} is not open`);
  if (isPastRinging(room.memberList, useUser().currUserInfo.userId)) return undefined;
  // An unreadable inviter does not stop the invitation: the room's name stands in, or a general
  // word if that is empty.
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
      // Checked after the last await, since a later request may get its window during the two
      // reads above.
      if (isOvertaken("help", number)) return undefined;
      return windowManager.showRemoteInviteWin({
        roomData: room,
        initiator,
        currentRoomInfo: room,
        currentConversation,
      });
    }
    // Every other room type is treated as a call, with or without video.
    default:
      if (isOvertaken("call", number)) return undefined;
      return windowManager.showVoipInviteWin({ currentRoomInfo: room, initiator });
  }
}

const isOpen = (answer: ResultOf<"voip/getCurrentRoom">): answer is typeof answer & VoipRoom => answer.code === 0;
