/*
 * Handles an incoming request until it is accepted, declined, answered elsewhere, withdrawn or
 * left unanswered. Accepting enters the room and opens the calling window, and declining rejects
 * the request and leaves the room. Whichever of an answer or an ending push comes first sets a
 * shared flag and takes over the closing timer, so what follows has no effect.
 */
import { computed, onScopeDispose, shallowRef } from "vue";
import type { RemoteInvitation } from "../../../bridge/callWindows.ts";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import { ipcInvokeCurrentWindow } from "../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { REMOTE_CALLING_TYPE } from "../../../common/codes/remote.ts";
import { closeRinging } from "../../components/call/closeRinging.ts";
import { showRoom } from "../../components/call/enteredRoom.ts";
import { playVoipSound, VoipSound } from "../../components/call/sounds.ts";
import { stillRings } from "../../components/call/stillRings.ts";
import { ipcGetConversationById } from "../../lib/conversation/requests.ts";
import { inConversation, userShowName } from "../../lib/conversation/userNames.ts";
import { usePushes } from "../../lib/listening.ts";
import { error } from "../../lib/log.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { userPool } from "../../lib/userPool.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { currentViewer } from "../../store/viewer.ts";
import { leaveRoom } from "./session.ts";

/**
 * When this time runs out, the window is only closed, and no refusal is sent.
 */
const WAITS_FOR_MS = 65_000;
/** Leaves time for seeing that the request was answered elsewhere, or withdrawn. */
const GOES_AFTER_MS = 800;

/** An incoming request to control this computer, or an offer of the other one. */
export function useInvitation({ roomData, currentRoomInfo, initiator, currentConversation }: RemoteInvitation) {
  const { roomId, conversationId } = currentRoomInfo;
  // Shows what came with the request at first, until the full record with the avatar is found.
  const person = shallowRef<Partial<UserRecord>>(initiator);
  const name = computed(() =>
    userShowName(inConversation(person.value, currentConversation), currentViewer(), {
      conversation: currentConversation,
    }),
  );
  let isAnswered = false;
  /** False when another request is shown in this window: then it stays. */
  let isShown = true;
  // Passes a function instead of the value, so that a change of the flag after this call can still
  // be seen.
  const close = () => void closeRinging(() => isShown);
  let timer = setTimeout(close, WAITS_FOR_MS);

  /** For a request that nobody can answer any more. */
  function goAfter(ms: number): void {
    // An answer in progress closes the window itself, so a push that arrives meanwhile must not
    // close it early.
    if (isAnswered) return;
    isAnswered = true;
    clearTimeout(timer);
    timer = setTimeout(close, ms);
  }

  /** Runs the first answer. Later ones and later pushes are ignored. */
  async function answer(act: () => Promise<void>): Promise<void> {
    if (isAnswered) return;
    isAnswered = true;
    clearTimeout(timer);
    try {
      await act();
    } finally {
      // Runs after a failure too, because the closing timer was cleared above and nothing else
      // would close the window.
      close();
    }
  }

  async function enter(): Promise<void> {
    const room = await requestInTime("voip/enterVoipRoom", {
      reenter: false,
      deviceType: 64,
      isOpenVideo: false,
      roomId,
    });
    // Nothing was entered in this case, so there is no room to leave.
    if (room.code !== 0 || !room.roomType) return error(`[remote] room ${roomId} cannot be entered: ${room.code}`);
    const conversation: ConversationRecord | undefined =
      currentConversation ?? (await ipcGetConversationById(conversationId));
    // The room has been entered by now, and without a conversation no window would take it over.
    if (!conversation) return leaveRoom(roomId);
    const call = {
      type: REMOTE_CALLING_TYPE.ASK_ACCEPT,
      roomType: room.roomType,
      roomId,
      currentConversation: conversation,
      currUserInfo: initiator,
      userName: name.value,
    };
    await showRoom(roomId, () => windowManager.showRemoteCallingWin(call));
  }

  async function refuse(): Promise<void> {
    playVoipSound(VoipSound.HANG_UP);
    const { code } = await requestInTime("voip/rejectEnterVoipRoom", { reason: 1, roomId });
    if (code === 0) await leaveRoom(roomId);
    else error(`[remote] room ${roomId} cannot be refused: ${code}`);
    // The window is hidden first and closed later, because the sound would end with it.
    if (isShown) await ipcInvokeCurrentWindow("hide");
    // Keeps the hidden window alive for another 800 ms, after which answer closes it.
    await new Promise((resolve) => setTimeout(resolve, GOES_AFTER_MS));
  }

  usePushes(({ eventName, eventData }) => {
    const isOver = eventName === "voip/roomClearWithId" || eventName === "voip/roomInviteTimeOut";
    if (!isOver && eventName !== "voip/roomHasHandle") return;
    // A push without a room id counts as meant for this request. The id is compared as text, so 42
    // matches "42".
    if (eventData.roomId && String(eventData.roomId) !== roomId) return;
    // A timeout closes the window without delay, the other two events after 800 ms.
    goAfter(eventName === "voip/roomInviteTimeOut" ? 0 : GOES_AFTER_MS);
  });
  // Covers a request that ended before this window began to listen.
  stillRings(roomId).then((rings) => rings || goAfter(0));
  // From here on, closing and hiding no longer concern this request, as the window may show
  // another one.
  onScopeDispose(() => {
    isShown = false;
  });
  if ("userId" in initiator) {
    userPool.getByUserId(initiator.userId, { needAvatar: true }).then((found) => {
      if (found) person.value = found;
    });
  }

  return {
    person,
    name,
    isOffer: roomData.roomType === VoipRoomType.kRemoteAssistInvite,
    accept: () => answer(enter),
    decline: () => answer(refuse),
  };
}
