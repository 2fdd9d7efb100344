import { ref, watch } from "vue";
import type { Size } from "../../../../bridge/geometry.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvokeCurrentWindow } from "../../../../bridge/pageHelpers.ts";
import { setTopBarWithConfig } from "../../../../bridge/windowEvent.ts";
import { DeviceError } from "../../../../common/codes/call.ts";
import { createQueue } from "../../../../common/queue.ts";
import { voipDisplayName } from "../../../components/call/members.ts";
import { ownWindow } from "../../../components/topBar/ownWindow.ts";
import { toast } from "../../../lib/appHelper.ts";
import { usePushes } from "../../../lib/listening.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import type { DocumentShow } from "../documentShow/useDocumentShow.ts";
import { isSame, memberOf } from "../members.ts";
import type { CallCore } from "../useCall.ts";
import { fitPresentation, hasOutgrownPanel, PANEL, sizeWithoutPresentation } from "../windowSize.ts";

const LARGE = { width: 1300, height: 834 };

/** The parts of the window for each kind of presentation. */
const LAYOUTS = {
  call: { isShareDesktop: false, screenShowVisible: false, screenMiniShowVisible: false, buttonViewVisible: true },
  panel: { isShareDesktop: true, screenShowVisible: false, screenMiniShowVisible: true, buttonViewVisible: false },
  large: { isShareDesktop: true, screenShowVisible: true, screenMiniShowVisible: false, buttonViewVisible: true },
};

/** The presentation of a screen in a call. */
export function useScreenShow({ call, myId }: CallCore, documents: Pick<DocumentShow, "stopDocumentShow">) {
  /** Starting and stopping run one after the other, so that stopping at once ends what has been started. */
  const inTurn = createQueue(1);

  const showTopBar = (isShown: boolean, showMiniBtn = false) =>
    setTopBarWithConfig({ showTopBar: isShown, showAlwaystop: true, blackMode: true, selfClose: true, showMiniBtn });

  /**
   * The title bar appears only when the window has grown. In the panel its buttons would lie under the pointer, and the
   * second click of a double click would end the call.
   */
  async function growTo(size: Size, showMiniBtn = false): Promise<void> {
    await fitPresentation(call, size);
    await hasOutgrownPanel();
    if (!call.screenMiniShowVisible) showTopBar(true, showMiniBtn);
  }

  const isScreenTaken = ref(false);
  /**
   * The panel stays above all windows, because it is the only sign that others see the screen. Before that it would
   * cover the desktop's question which screen they may see.
   */
  watch(
    () => [call.screenMiniShowVisible, isScreenTaken.value],
    ([isPanel, isTaken]) => ipcInvokeCurrentWindow({ setAlwaysOnTop: isPanel ? isTaken : ownWindow.isPinned }),
  );

  function screenMiniShow(): void {
    Object.assign(call, LAYOUTS.panel);
    showTopBar(false);
    fitPresentation(call, PANEL);
  }

  function screenShow(type: "screen" | "window", sharer?: UserId): void {
    Object.assign(call, LAYOUTS.large);
    call.screenShowType = type;
    if (sharer) call.shareUserId = sharer;
    growTo(LARGE, type === "screen");
  }

  function showMultiCall(): void {
    Object.assign(call, LAYOUTS.call);
    call.isScreenShareInitiate = false;
    call.screenShowType = "";
    if (call.documentShowVisible) {
      showTopBar(true); // a document has replaced the screen
    } else {
      call.shareUserId = "";
      growTo(sizeWithoutPresentation(call, myId));
    }
  }

  // One's own screen

  async function screenShowBtn(): Promise<void> {
    if (call.documentShowVisible && !call.isDocShareInitiate) return refuse(call.shareUserId);
    call.isScreenShareInitiate = true;
    if (call.documentShowVisible) await documents.stopDocumentShow();
    call.shareUserId = myId;
    isScreenTaken.value = false;
    screenMiniShow();
    await inTurn(startShareDesktop);
  }

  const refuse = (presenter: UserId | "") =>
    toast(t("{a}正在演示中", { a: voipDisplayName(memberOf(call, presenter)) }));

  async function startShareDesktop(): Promise<void> {
    const begun = await requestInTime("voip/startShareDesktop", { appName: "" });
    if (begun.code !== 0) return giveUp();
    const sent = await request("voip/captureScreen", { drawMouse: true, end: false }); // the desktop may ask first
    if (sent.code !== 0) {
      await requestInTime("voip/endShareDesktop");
      return giveUp(sent.code);
    }
    isScreenTaken.value = true;
    const { memberList = [] } = await request("voip/getCurrentRoom", { roomId: call.roomId });
    if (!memberList.some(({ userId, isOpenVideo }) => isOpenVideo && isSame(userId, myId))) return;
    call.openScreenAndChangeVideo = true;
    await request("voip/openVideo", { isScreenShare: true, isEnd: true });
  }

  /** Ends a presentation that the others cannot see, so that the presenter does not rely on it. */
  async function giveUp(code?: number): Promise<void> {
    if (call.isScreenShareInitiate) showMultiCall(); // otherwise the screen of somebody else is already shown
    const [screen, document] = await Promise.all([request("voip/getDesktopSharer"), request("voip/getDocShareInfo")]);
    if (screen.code === 0) refuse(screen.data.userId);
    else if (document.code === 0) refuse(document.data.shareUserId);
    else toast(code === DeviceError.kNoScreenGiven ? t("屏幕演示未开始") : t("屏幕演示失败，请重试"));
  }

  async function stopScreenShow(): Promise<void> {
    showMultiCall();
    await inTurn(async () => {
      await requestInTime("voip/endShareDesktop");
      await letGo();
    });
  }

  async function letGo(): Promise<void> {
    await requestInTime("voip/captureScreen", { drawMouse: true, end: true });
    if (!call.openScreenAndChangeVideo) return;
    call.openScreenAndChangeVideo = false;
    await request("voip/openVideo", { isEnd: false });
  }

  // What the engine tells

  function handleShareDesktopStartPush({ userId }: { userId: UserId }): void {
    if (call.isDocShareInitiate) documents.stopDocumentShow(); // the other person has started earlier
    call.isScreenShareInitiate = false;
    screenShow("window", userId);
  }

  usePushes(({ eventName, eventData }) => {
    if (call.endFlag) return;
    if (eventName === "voip/shareDesktopStart") handleShareDesktopStartPush(eventData);
    // The desktop may also have ended this person's own presentation.
    if (eventName === "voip/shareDesktopEnd" && call.isShareDesktop) {
      showMultiCall();
      inTurn(letGo);
    }
  });

  return {
    /** For the button of the control bar. */
    screenShowBtn,
    /** Somebody else presents a screen, perhaps since before this person has joined. */
    handleShareDesktopStartPush,
    /** For the button of the title bar that opens the small panel. */
    screenMiniShow,
    maxScreenMiniShow: () => screenShow("screen"),
    stopScreenShow,
  };
}
