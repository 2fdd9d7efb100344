/*
 * Carries a request for remote help from its first step to the handover to the session windows.
 * The side that asks or invites creates a room, remembers its id and waits for the push that the
 * other person has entered, while the side that accepted starts from the room it was given. Both
 * then pass through the same steps, which share the screen if this computer is the controlled one,
 * open the next window and close this one. A shared flag marks the request as over, so that
 * cancelling and handing over exclude each other. Failures show a reason first and cancel after a
 * delay.
 */
import { onScopeDispose, ref } from "vue";
import type { RemoteCalling } from "../../../bridge/callWindows.ts";
import { ipcGetCurrentWinId, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { MemberChange } from "../../../bridge/pushes.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { VoipRoomMemberStatus } from "../../../common/codes/meeting.ts";
import { REMOTE_CALLING_TYPE } from "../../../common/codes/remote.ts";
import { showRoom } from "../../components/call/enteredRoom.ts";
import { whyNotRung } from "../../components/call/refusals.ts";
import { readingTimeOf } from "../../components/toast/toast.ts";
import { toast } from "../../lib/appHelper.ts";
import { askBeforeClosing } from "../../lib/closing.ts";
import { getUserIdFromSingleConv } from "../../lib/conversation/conversationNames.ts";
import { inConversation, userShowName } from "../../lib/conversation/userNames.ts";
import { error } from "../../lib/log.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { userPool } from "../../lib/userPool.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { useUser } from "../../store/modules/User.ts";
import { unitMixin } from "../../store/unitMixin.ts";
import { currentViewer } from "../../store/viewer.ts";
import { useRoomNews } from "./roomNews.ts";
import { captureScreen, closeForGood, endRemoteSession } from "./session.ts";

const { ASK_ACCEPT, ASK_CONTROL, INVITE_CONTROL } = REMOTE_CALLING_TYPE;
/** Leaves time for reading the reason. */
const FAILS_FOR_MS = 2000;
/** The time after which the other side sends its screen. */
const CONTROLS_AFTER_MS = 500;

/** A request for remote help, from its beginning until the windows of the session are open. */
export function useCalling(params: RemoteCalling) {
  const { currentConversation: conversation, type } = params;
  const peerId = getUserIdFromSingleConv(conversation, useUser().currUserInfo.userId);
  const sentence = ref("");
  let roomId = type === ASK_ACCEPT ? params.roomId : undefined;
  // Stays undefined on the accepting side, where awaiting it passes at once because the room id is
  // known from the start.
  let ringing: Promise<void> | undefined;
  // Is never reset, so a repeated push about the same person entering cannot open a second session
  // window.
  let isOpening = false;
  let isOver = false;
  const timers: ReturnType<typeof setTimeout>[] = [];

  /** Tells the other person, even if the room does not exist yet. */
  async function cancel(): Promise<void> {
    if (isOver) return;
    isOver = true;
    // The room id is only set once the creation has been answered. Without this wait, a quick
    // cancel would find no id and leave the new room open.
    await ringing;
    await endRemoteSession(roomId);
  }

  // The request is not over yet while the reason is shown, so the person can still cancel earlier,
  // and the timer then finds nothing to do. A reading time of 1200 ms gives a delay of 2000, one
  // of 3500 gives 3500.
  function fail(why: string): void {
    toast(why);
    if (!roomId) ipcSend("retireWindow"); // another session can begin while the person is reading this
    timers.push(setTimeout(cancel, Math.max(FAILS_FOR_MS, readingTimeOf(why))));
  }

  async function ring(voipType: typeof ASK_CONTROL | typeof INVITE_CONTROL): Promise<void> {
    const { conversationId, memberList = [] } = conversation;
    const userIds = memberList.map(({ userId }) => userId);
    // The window that has opened this one also sets the id, but perhaps after the first answer.
    ipcSend("setRemoteCallingWinId", await ipcGetCurrentWinId());
    const room = await requestInTime("voip/createVoipRoom", { conversationId, userIds, voipType, roomId: 0 });
    if (room.code !== 0) return fail(whyNotRung(room));
    roomId = room.roomId;
    // leaveRoom clears this value only while it still equals the room being left.
    await ipcSetGlobalAttr("remoteRoomId", roomId);
  }

  const findPeer = async () => (peerId ? userPool.getByUserId(peerId) : undefined);
  const nameOf = (user: UserRecord) =>
    userShowName(inConversation(user, conversation), currentViewer(), { conversation }) + unitMixin.unitName(user);

  async function describe(): Promise<void> {
    if (type === ASK_ACCEPT) {
      sentence.value = t("已接受 {a} 的远程控制请求，正在建立连接", { a: params.userName });
      return;
    }
    // If the person is not found, the sentence has only the company part, or a gap when that is
    // empty too.
    const peer = await findPeer();
    const company = conversation.convcorpname ? `@${conversation.convcorpname}` : "";
    const a = (peer ? nameOf(peer) : "") + company;
    sentence.value =
      type === ASK_CONTROL
        ? t("你正在请求远程控制 {a} 的电脑，请等待回应", { a })
        : t("你正在邀请 {a} 远程控制你的电脑，请等待回应", { a });
  }

  /** The banner is requested first, because the new window may remove it as soon as it is open. */
  async function open(controls: boolean): Promise<void> {
    const userInfo = await findPeer();
    // Looking up the person takes time, and a cancel during it must not be followed by a new
    // window.
    if (isOver || !roomId) return;
    if (!userInfo) return fail(t("呼叫失败"));
    const userName = nameOf(userInfo);
    const { conversationId } = conversation;
    ipcSend("showRemoteTip", true, { ...(controls && { type: "control_side" }), userName, userInfo, conversationId });
    const session = { roomId, userName, userInfo };
    const isShown = await showRoom(roomId, () =>
      controls
        ? windowManager.showRemoteWin({ type: ASK_CONTROL, ...session })
        : windowManager.showRemoteInviteBarWin({ type: INVITE_CONTROL, ...session }),
    );
    if (!isShown) return fail(t("呼叫失败"));
    // A cancel that came while the window was opening already leaves the room and closes this
    // window.
    if (isOver) return;
    // Set before closing, because a later cancel would leave the room that the new window now
    // uses.
    isOver = true;
    closeForGood();
  }

  // `controls` is true on the side that will operate the other computer. That side has no screen
  // to send, so it skips the capture.
  async function begin(controls: boolean): Promise<void> {
    if (isOpening || isOver) return;
    isOpening = true;
    if (controls || (await captureScreen())) await open(controls);
    else fail(t("无法获取屏幕画面，远程协助已结束"));
  }

  function hear({ eventType, memberList }: MemberChange): void {
    if (eventType === 2) cancel();
    if (eventType !== 5) return;
    // A push that does not list the other person gives undefined, which matches neither status.
    // Entering is ignored on the accepting side, which starts by itself below.
    const status = memberList.find(({ userId }) => userId === peerId)?.status;
    if (status === VoipRoomMemberStatus.kExitStatus) cancel();
    if (status === VoipRoomMemberStatus.kEnterStatus && type !== ASK_ACCEPT) begin(type === ASK_CONTROL);
  }

  // The other person may accept before the engine's answer arrives.
  useRoomNews(async () => {
    await ringing;
    return roomId;
  }, hear);
  askBeforeClosing(() => true, cancel, { isKept: true });
  onScopeDispose(() => timers.forEach(clearTimeout));
  describe();
  // The window cannot be closed by the person, so every failure has to close it.
  if (type !== ASK_ACCEPT) {
    // Because rejections are caught here, cancel and the room news can await this promise without
    // handling errors.
    ringing = ring(type).catch((cause) => {
      error(`[remote] nobody was rung: ${cause}`);
      fail(t("呼叫失败"));
    });
  } else {
    ipcSetGlobalAttr("remoteRoomId", params.roomId);
    // In this room type the other person asked for control, so this computer shares its screen at
    // once. Otherwise it will control, and `true` reaches begin as the timer's extra argument.
    if (params.roomType === VoipRoomType.kRemoteAssistAsk) begin(false);
    else timers.push(setTimeout(begin, CONTROLS_AFTER_MS, true));
  }

  return { sentence, cancel };
}
