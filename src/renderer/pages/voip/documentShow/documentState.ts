import { reactive } from "vue";
import type { Size } from "../../../../bridge/geometry.ts";
import type { ValueOf } from "../../../../common/valueOf.ts";

export const DocumentStatus = { kUploading: 0, kLoaded: 1, kLoading: 2 } as const;
type DocumentStatus = ValueOf<typeof DocumentStatus>;

/** The state of a presented document. Each presentation starts with a new one. */
export interface DocumentState {
  documentStatus: DocumentStatus;
  /** The address of each page's picture; empty until it is downloaded. */
  docImgPathList: string[];
  docCurPage: number;
  pageCount: number;
  /** The zoom in percent. */
  documentSizeRate: number;
  /** The largest zoom is reached. */
  biggest: boolean;
  smallest: boolean;
  isDrawMode: boolean;
  isSidebarVisible: boolean;
  roomMemberModalVisible: boolean;
  /** The size of all pages at 100 %. */
  imgSize: Size;
  /** No page was shown yet. */
  isFirstShow: boolean;
  /** No page was downloaded yet. */
  isFirstDownload: boolean;
  /** In bytes. */
  docUploadProgress: { current: number; total: number };
  /** The page to open when its picture is there. */
  awaitedPage?: number;
}

const WHOLE_SIZE = 100;

const firstPage = () => ({
  docImgPathList: [],
  docCurPage: 0,
  documentSizeRate: WHOLE_SIZE,
  biggest: false,
  smallest: false,
  isDrawMode: false,
  isSidebarVisible: true,
});

export const createDocumentState = (): DocumentState =>
  reactive({
    ...firstPage(),
    documentStatus: DocumentStatus.kUploading,
    pageCount: 0,
    roomMemberModalVisible: true,
    imgSize: { width: 0, height: 0 },
    isFirstShow: true,
    isFirstDownload: true,
    docUploadProgress: { current: 0, total: 0 },
  });

/** `isFull`: also removes what another presentation could use. */
export function clearFiles(state: DocumentState, isFull: boolean): void {
  Object.assign(state, firstPage());
  if (isFull) Object.assign(state, { isFirstShow: true, awaitedPage: undefined, imgSize: { width: 0, height: 0 } });
}

export function clearUploadProgress(state: DocumentState): void {
  state.docUploadProgress = { current: 0, total: 0 };
  state.isFirstDownload = true;
}

const RATES = [25, 50, 75, 100, 125, 150, 200, 300, 400];

/** Changes the zoom by one step. */
export function changeDocRate(state: DocumentState, to: "larger" | "smaller"): void {
  const rate = RATES[RATES.indexOf(state.documentSizeRate) + (to === "larger" ? 1 : -1)] ?? state.documentSizeRate;
  state.documentSizeRate = rate;
  state.biggest = rate === RATES.at(-1);
  state.smallest = rate === RATES[0];
}
