import { computed, nextTick, onMounted, onScopeDispose } from "vue";
import type { CallParams } from "../../../bridge/callWindows.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { MainWindowTask } from "../../../bridge/meetings.ts";
import {
  ipcCloseCurrentWindow,
  ipcGetCurrentWinId,
  ipcGetGlobalAttr,
  ipcGetMainWinId,
  ipcSend,
  ipcSendMsgByWinId,
  ipcSetGlobalAttr,
} from "../../../bridge/pageHelpers.ts";
import { setTopBarStatus, setTopBarWithConfig } from "../../../bridge/windowEvent.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { holdCallMedia } from "../../lib/callMedia/callMedia.ts";
import { askBeforeClosing } from "../../lib/closing.ts";
import { useEscapeAnywhere } from "../../lib/escapeKey.ts";
import { useBus } from "../../lib/listening.ts";
import { closePicker, onAddMember } from "./addingPeople.ts";
import type { CallState } from "./callState.ts";
import { useDocumentShow } from "./documentShow/useDocumentShow.ts";
import { agreesToLeave, askPerson, isLastInMeeting } from "./meeting.ts";
import { listed } from "./members.ts";
import { watchNetwork } from "./networkWatch.ts";
import { createPostponed } from "./postponed.ts";
import { useScreenShow } from "./screenShow/useScreenShow.ts";
import { titleStrip } from "./titleStrip.ts";
import { useCall } from "./useCall.ts";

export type CallWindow = ReturnType<typeof useCallWindow>;

/** The call together with its window: presentations, title and closing. */
export function useCallWindow(params: CallParams) {
  const core = useCall(params, closeVoipWin);
  onScopeDispose(holdCallMedia("voip", core.myId, core.onDeviceLost));
  const { call, onEndVoip, initVoipRoom, getShareUserName } = core;
  const documents = useDocumentShow(core);
  const screens = useScreenShow(core, documents);

  setTopBarWithConfig({ showTopBar: true, showAlwaystop: true, blackMode: true, selfClose: true, showMiniBtn: false });
  ipcGetCurrentWinId().then((id) => ipcSetGlobalAttr("meetingWebContentId", id));
  // Closing the window hangs up first.
  askBeforeClosing(() => true, hangUp, { isKept: true });
  useBus("onWinClose", hangUp);
  useBus("onShowMiniClick", screens.screenMiniShow);
  watchNetwork(call, onEndVoip);
  watchFocus();
  // It ends no call, and only makes a large window small again.
  useEscapeAnywhere(() => setTopBarStatus("unmax"));

  onMounted(async () => {
    await initVoipRoom();
    if ("roomId" in params && !call.isLeft) await findPresentation();
  });

  /** Asks before leaving a meeting, because a click may be an accident. */
  async function hangUp(): Promise<void> {
    if (isLastInMeeting(call) && !(await agreesToLeave())) return;
    await onEndVoip();
  }

  /** Finds a presentation that has started before this person joined. */
  async function findPresentation(): Promise<void> {
    await nextTick();
    const [document, sharer] = await Promise.all([request("voip/getDocShareInfo"), request("voip/getDesktopSharer")]);
    if (document.code === 0) documents.handleDocShareStarted(document.data);
    else if (sharer.code === 0) screens.handleShareDesktopStartPush(sharer.data);
  }

  /** Hides the control bar while another window is used. */
  function watchFocus(): void {
    const change = createPostponed();
    const follow = (isShown: boolean, ms: number) => () => {
      const isHideable = call.roomStatus && call.changeVoice && call.meetingType !== VoipRoomType.kSingleVoiceType;
      if (!isHideable || call.winFocus === isShown) return;
      change.in(ms, () => {
        call.winFocus = isShown;
      });
    };
    const blur = follow(false, 1500);
    const focus = follow(true, 1000);
    addEventListener("blur", blur);
    addEventListener("focus", focus);
    onScopeDispose(() => {
      change.drop();
      removeEventListener("blur", blur);
      removeEventListener("focus", focus);
    });
  }

  return {
    ...core,
    documents,
    screens,
    hangUp,
    members: computed(() => listed(call)),
    askPerson: (task: MainWindowTask) => askPerson(call, task),
    title: computed(() => titleStrip(call, getShareUserName())),
    onAddMember: () => onAddMember(call),
  };
}

async function closeVoipWin(call: CallState): Promise<void> {
  const mainId = await ipcGetMainWinId();
  if (mainId) ipcSendMsgByWinId(mainId, "voipWindowClosed", call.meeting !== undefined);
  closePicker(call);
  // Somebody may have called again while this window told why the call was over.
  const isLatest = (await ipcGetGlobalAttr("meetingWebContentId")) === (await ipcGetCurrentWinId());
  if (isLatest) await ipcSetGlobalAttr("meetingWebContentId", null);
  ipcSend("decidesClosing", false);
  ipcCloseCurrentWindow();
}
