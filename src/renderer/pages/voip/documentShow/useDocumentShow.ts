/*
 * Runs the presentation of documents in a call, for the person who presents and for those who
 * follow. One's own document goes from the file dialog through the pushes about upload and
 * conversion to "voip/startShareDoc", and only then are its pages downloaded; somebody else's
 * starts directly with the download. The call object holds who presents and what, while the
 * document state, shared with the page helper, holds progress and files. Pushes enter through
 * hear, and closing the presentation resets both objects, so that whatever arrives later finds
 * nothing to act on.
 */
import type { SharedDocument } from "../../../../bridge/commands/calls.ts";
import type { OpenDialogResult } from "../../../../bridge/fileDialogs.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { DocumentShowError } from "../../../../common/codes/call.ts";
import { ask, toast } from "../../../lib/appHelper.ts";
import { usePushes } from "../../../lib/listening.ts";
import { error } from "../../../lib/log.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { t } from "../../../lib/translator.ts";
import type { CallCore } from "../useCall.ts";
import { fitPresentation, sizeWithoutPresentation } from "../windowSize.ts";
import { clearFiles, clearUploadProgress, createDocumentState, DocumentStatus } from "./documentState.ts";
import { useDocumentPages } from "./useDocumentPages.ts";

/**
 * The first entry joins the extensions of all the entries below it, so an extension added to one
 * of them has to be added here too.
 */
const FILTERS = [
  {
    name: "All files",
    extensions: ["doc", "docx", "xls", "xlsx", "ppt", "pptx", "jpg", "jpeg", "png", "bmp", "pdf", "txt"],
  },
  { name: "Word", extensions: ["doc", "docx"] },
  { name: "Excel", extensions: ["xls", "xlsx"] },
  { name: "PowerPoint", extensions: ["ppt", "pptx"] },
  { name: "image", extensions: ["png", "jpg", "jpeg", "bmp"] },
  { name: "pdf", extensions: ["pdf"] },
  { name: "TXT", extensions: ["txt"] },
];

export type DocumentShow = ReturnType<typeof useDocumentShow>;

/** The presentation of a document in a call. */
export function useDocumentShow({ call, myId, getShareUserName }: CallCore) {
  const state = createDocumentState();
  // handleError is hoisted, so it can be passed on here, but it reads begun, which is declared
  // below. It must not be called before this setup has passed that line.
  const pages = useDocumentPages(call, state, handleError);
  /** Counts the presentations, so that a late event does not end a newer one. */
  let begun = 0;

  // Beginning

  /** The button of the control bar. A presented screen of this person is ended first. */
  async function documentShowBtn(stopScreenShow: () => Promise<void>): Promise<void> {
    // isTaken reads call.isShareDesktop right after this, so it has to be cleared by the time the
    // promise resolves. Otherwise the person is told about their own screen and no dialog opens.
    if (call.isShareDesktop && call.isScreenShareInitiate) await stopScreenShow();
    if (!isTaken()) await documentSharePickFile();
  }

  function isTaken(): boolean {
    const isPresented = call.isShareDesktop || call.documentShowVisible;
    // The check itself tells the person who is presenting, so each call that finds a presentation
    // shows a toast.
    if (isPresented) toast(presenterText());
    return isPresented;
  }

  const presenterText = () => t("{a}正在演示中", { a: getShareUserName() });

  async function documentSharePickFile(): Promise<void> {
    const param = { properties: ["openFile" as const], filters: FILTERS };
    const chosen = await ipcInvoke("invoke_dailog", { mothed: "showOpenDialog", param });
    const { canceled, filePaths } = chosen as OpenDialogResult;
    const [filePath] = filePaths;
    // Somebody else may have started a presentation meanwhile.
    if (canceled || !filePath || call.endFlag || isTaken()) return;
    // From here on, an error message still open from an earlier presentation no longer closes this
    // one.
    begun += 1;
    clearUploadProgress(state);
    // The answer is not awaited, because progress and outcome come as pushes. hear drops those
    // until documentShowVisible is set, which openDocShareWin does below without any await in
    // between.
    request("voip/docShareFromFile", { filePath });
    call.shareUserId = myId;
    call.isDocShareInitiate = true;
    // "C:\docs\a.pdf" has no slash, is split at backslashes and gives "a.pdf"; "/home/docs/a.pdf"
    // is split at slashes. split returns at least one part here, so the assertion holds.
    call.docShareFileName = filePath.split(filePath.includes("/") ? "/" : "\\").at(-1)!;
    openDocShareWin();
  }

  function openDocShareWin(): void {
    call.documentShowVisible = true;
    // Callers set isDocShareInitiate before they come here, since it decides whether the window
    // starts with an upload or waits for pages.
    state.documentStatus = call.isDocShareInitiate ? DocumentStatus.kUploading : DocumentStatus.kLoading;
    fitPresentation(call, { width: 1270, height: 830 });
  }

  /** Somebody else presents a document, perhaps since before this person has joined. */
  function handleDocShareStarted({ topic, shareUserId, pageCount }: SharedDocument): void {
    if (call.isDocShareInitiate) request("voip/stopShareDoc", {}); // they have started earlier
    begun += 1;
    call.isDocShareInitiate = false;
    clearFiles(state, true);
    clearUploadProgress(state);
    openDocShareWin();
    if (topic) call.docShareFileName = topic;
    call.shareUserId = String(shareUserId) as UserId;
    pages.downloadFirstDoc(pageCount);
  }

  // Runs when the conversion has finished. The flag is tested again after the request, because a
  // stop or somebody else's presentation can clear it meanwhile; a late answer then neither loads
  // pages nor shows an error.
  async function startOwn(topic: string, pageCount: number): Promise<void> {
    if (!call.isDocShareInitiate) return; // it was stopped while it was being prepared
    const answer = await request("voip/startShareDoc", { topic: topic || call.docShareFileName });
    if (!call.isDocShareInitiate) return;
    if (answer.code === 0) pages.downloadFirstDoc(pageCount);
    else await handleError(answer);
  }

  // The end

  async function stopDocumentShow(): Promise<void> {
    // The window closes first, so a "voip/docShareStopped" push that follows the request finds no
    // visible document and is ignored.
    await closeDocShareWin();
    await request("voip/stopShareDoc", {});
  }

  async function closeDocShareWin(): Promise<void> {
    // Closing twice is harmless: the second time nothing is reset and the window is not resized
    // again.
    if (!call.documentShowVisible) return;
    call.documentShowVisible = false;
    call.docShareFileName = "";
    call.isDocShareInitiate = false;
    clearFiles(state, true);
    clearUploadProgress(state);
    // Comes after the resets, so that the size is worked out from a call that no longer shows a
    // document.
    await fitPresentation(call, sizeWithoutPresentation(call, myId));
  }

  async function handleError(answer: Parameters<typeof reasonOf>[0]): Promise<void> {
    const { code } = answer;
    // Remembered before anything is awaited. If begun is 1 here and another presentation starts
    // while the message is open, it is 2 afterwards, and the new one is left alone.
    const failed = begun;
    // Must finish before the message is built, because errorText names the presenter from what the
    // call holds at that moment.
    if (code === DocumentShowError.somebodyPresents) await learnPresenter();
    await ask({
      type: "info",
      title: t("提示"),
      message: reasonOf(answer, errorText(code)),
      buttons: [t("确定")],
      showMask: true,
    });
    if (begun !== failed) return;
    // The window stays open in one case only: somebody else presents and isFirstShow is already
    // false. The person then goes on as a follower of the pages that are there.
    if (code !== DocumentShowError.somebodyPresents || state.isFirstShow) return closeDocShareWin();
    state.documentStatus = DocumentStatus.kLoaded;
    call.isDocShareInitiate = false;
  }

  /** Asks who is presenting, because the push about it may come later. */
  async function learnPresenter(): Promise<void> {
    const { code, data } = await request("voip/getDocShareInfo");
    // If the question fails, the presenter known so far stays, and the message uses that name.
    if (code === 0) call.shareUserId = data.shareUserId;
  }

  function errorText(code: number): string {
    switch (code) {
      case DocumentShowError.somebodyPresents:
        return presenterText();
      case DocumentShowError.unreadable:
        return t("打开文件失败");
      case DocumentShowError.notUploaded:
        return t("文档上传失败");
      case DocumentShowError.tooLarge:
        return t("文档大小超过限制，暂不支持演示");
      default:
        return t("文档共享失败");
    }
  }

  // What the engine tells

  function hear({ eventName, eventData }: AnyPush): unknown {
    // Handled before the test of visibility, because this push is what opens the window for a
    // follower.
    if (eventName === "voip/docShareStarted") return handleDocShareStarted(eventData);
    if (!call.documentShowVisible) return;
    switch (eventName) {
      case "voip/docShareStopped":
        return closeDocShareWin();
      case "voip/docShareError":
        return handleError(eventData);
      case "voip/docShareUploadProgress":
        state.docUploadProgress = eventData;
        return;
      case "voip/docShareUploadFinish":
        state.documentStatus = DocumentStatus.kLoading;
        return;
      case "voip/docShareConvertFinish":
        return startOwn(eventData.topic, eventData.pageCount);
      case "voip/docSharePageDownloadFinished":
        return pages.handleDocSharePageDownLoadFinished(eventData.images);
      case "voip/docShareJumpToPage":
        return pages.followPresenter(eventData.pageIndex);
    }
  }

  usePushes(async (push) => {
    try {
      // The await matters: without it, a rejected promise from one of the handlers would escape
      // the catch below.
      if (!call.endFlag) await hear(push);
    } catch (cause) {
      error(`[document] ${push.eventName}: ${cause}`);
    }
  });

  return { state, pages, documentShowBtn, handleDocShareStarted, stopDocumentShow };
}
