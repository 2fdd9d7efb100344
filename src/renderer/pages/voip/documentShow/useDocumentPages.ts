import { request } from "../../../../bridge/ipcBridge.ts";
import type { Pushes } from "../../../../bridge/pushes.ts";
import { toast } from "../../../lib/appHelper.ts";
import { fileInLocal } from "../../../lib/filePathUtil.ts";
import { loadPicture } from "../../../lib/localPicture.ts";
import { t } from "../../../lib/translator.ts";
import type { CallState } from "../callState.ts";
import { clearFiles, type DocumentState, DocumentStatus } from "./documentState.ts";

const PAGES_AT_FIRST = 10;
/** The room between the thumbnails and the members. */
const WIDEST = 930;
const THUMBNAIL = { width: 120, below: 30 } as const;
/** The height of the column of thumbnails. */
const COLUMN_HEIGHT = 652;
const LOADED_AHEAD = 1200;

/** The pages of a document: those that are downloaded, and the open one. */
export function useDocumentPages(
  call: CallState,
  state: DocumentState,
  handleError: (error: { code: number; message: string }) => void,
) {
  /** The last requested page that has not arrived. */
  let asked = -1;

  async function download(endIndex: number): Promise<void> {
    if (endIndex <= asked) return;
    asked = endIndex;
    await request("voip/docShareDownloadPage", { startIndex: 0, endIndex });
    if (asked === endIndex) asked = -1;
  }

  function downloadFirstDoc(pageCount: number): void {
    state.pageCount = pageCount;
    asked = -1;
    download(Math.min(pageCount, PAGES_AT_FIRST) - 1);
  }

  type Images = Pushes["voip/docSharePageDownloadFinished"]["images"];

  async function handleDocSharePageDownLoadFinished(images: Images): Promise<void> {
    const isFirst = state.isFirstDownload;
    if (isFirst) {
      clearFiles(state, false);
      state.isFirstDownload = false;
      state.docImgPathList = Array(state.pageCount).fill("");
      state.isSidebarVisible = call.isDocShareInitiate;
    }
    for (const { pageIndex, path } of images) state.docImgPathList[pageIndex] = fileInLocal(path) ?? "";
    const { awaitedPage } = state;
    if (awaitedPage !== undefined && state.docImgPathList[awaitedPage]) open(awaitedPage);
    if (isFirst) await measure(state.docImgPathList);
  }

  /** All pages have the size of the first one. */
  async function measure(pages: readonly string[]): Promise<void> {
    const picture = await loadPicture(pages[0] ?? "").catch(() => undefined);
    if (pages !== state.docImgPathList) return; // that presentation has ended
    state.isFirstShow = false;
    if (!picture) return handleError({ code: 0, message: t("文件格式错误") });
    const { naturalWidth, naturalHeight } = picture;
    const width = Math.min(naturalWidth, WIDEST);
    state.imgSize = { width, height: (naturalHeight * width) / naturalWidth };
    state.documentStatus = DocumentStatus.kLoaded;
  }

  function open(pageIndex: number): void {
    state.docCurPage = pageIndex;
    state.awaitedPage = undefined;
  }

  /** Opens a page. In a presentation, only the presenter can do this, for everybody. */
  function changeCurPage(pageIndex: number): void {
    if (call.isDocShareInitiate) {
      open(pageIndex);
      request("voip/docShareJumpToPage", { pageIndex });
    } else {
      toast(t("仅支持演示人翻页"));
    }
  }

  function followPresenter(pageIndex: number): void {
    if (state.docImgPathList[pageIndex]) {
      open(pageIndex);
    } else {
      state.awaitedPage = pageIndex;
      download(pageIndex);
    }
  }

  /** The height of a thumbnail with its number. */
  const thumbnailHeight = () => (THUMBNAIL.width / state.imgSize.width) * state.imgSize.height + THUMBNAIL.below;

  /** The scroll position of the column at which the open page is visible. */
  function columnPlace(scrollTop: number): number {
    const height = thumbnailHeight();
    const top = state.docCurPage * height;
    if (top < scrollTop) return top;
    return Math.max(scrollTop, top + height - COLUMN_HEIGHT);
  }

  /** Downloads pages before they are scrolled into view. */
  function fetchAhead(scrollTop: number): void {
    const near = Math.min(Math.ceil((scrollTop + LOADED_AHEAD) / thumbnailHeight()), state.pageCount);
    if (state.docImgPathList.slice(0, near).includes("")) download(near - 1);
  }

  return {
    downloadFirstDoc,
    handleDocSharePageDownLoadFinished,
    changeCurPage,
    followPresenter,
    columnPlace,
    fetchAhead,
  };
}
