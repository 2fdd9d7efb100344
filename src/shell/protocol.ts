import type { Bounds, Display, Edges, Point, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { EditRole, MenuPlace } from "../bridge/menu.ts";
import type { CopiedFile } from "./clipboard.ts";
import type { DraggedFile } from "./fileDrag.ts";
import type { Sender, WindowOptions } from "./types.ts";
import type { Showing, WindowState } from "./windowSystem.ts";

/** What the host's thread tells the shell's worker to do with one window. */
export interface WindowOrders {
  show: [how: Showing];
  hide: [];
  focus: [];
  present: [];
  minimize: [];
  askMinimizable: [question: number];
  setMaximized: [on: boolean];
  setFullScreen: [on: boolean];
  setAlwaysOnTop: [on: boolean];
  moveTop: [];
  standAbove: [owner: WindowId];
  setVisibleOnAllWorkspaces: [];
  /** Answered with true as soon as the page has time. */
  isResponding: [question: number];
  setSkipTaskbar: [on: boolean];
  setAttention: [on: boolean];
  setBounds: [bounds: Partial<Bounds>];
  roundCorners: [radius: number];
  setSizeLimits: [minimum: Size | undefined, maximum: Size | undefined];
  /** Until the pointer's button is up. With edges the window is stretched, without it is moved. */
  followPointer: [held: Point, edges?: Edges];
  /** Until the button is up. */
  dragFile: [file: DraggedFile];
  navigate: [url: string];
  reload: [];
  destroy: [];
  /** Answered with the picture as PNG in base64, or nothing. */
  capture: [question: number, area: Bounds];
  /** Without a given picture X is asked for one. Answered with the reason why there is none, or nothing. */
  holdScreen: [question: number, what: Display["id"] | Uint8Array];
  /** Answered with the window system's own name for the window. */
  askHandle: [question: number];
  /** Answered with the path of a file that the page holds out, or the empty text. */
  askPath: [question: number, file: number];
  /** Answers a page's file field. */
  setFiles: [field: number, files: string[]];
  /** Shows the window as a menu, or changes what of it is seen. */
  showMenu: [place: MenuPlace];
  takeInMenu: [];
  bindKeys: [accelerators: string[]];
  edit: [role: EditRole];
  /** `text`: what the page's channel reads. */
  send: [text: string];
  /** For the document that asked: the window may show another one by now, and a frame inside it may have asked. */
  answer: [document: number, text: string];
}

export interface Orders {
  open: [id: WindowId, options: WindowOptions];
  answerSynchronous: [request: number, text: string];
  askCursor: [question: number];
  offerSelection: [text: string];
  askIdleMs: [question: number];
  copyFile: [file: CopiedFile];
  finishCopy: [path: string, picture: Uint8Array | undefined];
  writeClipboard: [text: string];
  readClipboard: [question: number];
  hideMenu: [];
  /** Answered with whether the keys were free. */
  bindHotKey: [question: number, accelerator: string];
  releaseHotKey: [question: number, accelerator: string];
  hideOthers: [hidden: boolean];
  quit: [];
}

/** A field for files that was clicked in a page. */
export interface FileField {
  id: number;
  multiple: boolean;
  folder: boolean;
  /** As the page wrote it. */
  accept: string;
}

export type SenderKind = Sender["kind"];

/** What the worker tells the host's thread. */
export interface Reports {
  ready: [displays: Display[], debuggingPort: number | undefined];
  failed: [reason: string];
  displays: [displays: Display[]];
  screenSaved: [isSaved: boolean];
  state: [id: WindowId, state: WindowState];
  focused: [id: WindowId | undefined];
  page: [id: WindowId, title: string, url: string];
  painted: [id: WindowId];
  domReady: [id: WindowId];
  closeAsked: [id: WindowId];
  closed: [id: WindowId];
  pageGone: [id: WindowId, reason: string];
  loadFailed: [id: WindowId, url: string, reason: string];
  /** `document` has to be named with the answer. */
  fromPage: [id: WindowId, from: SenderKind, document: number, text: string];
  synchronous: [id: WindowId, from: SenderKind, request: number, text: string];
  menuLeft: [];
  filesAsked: [id: WindowId, field: FileField];
  acceleratorPressed: [id: WindowId, accelerator: string];
  hotKeyPressed: [accelerator: string];
  answered: [question: number, answer: unknown];
}

export type OrderMessage =
  | { [Name in keyof Orders]: { order: Name; args: Orders[Name] } }[keyof Orders]
  | { [Name in keyof WindowOrders]: { window: WindowId; order: Name; args: WindowOrders[Name] } }[keyof WindowOrders];
export type ReportMessage = { [Name in keyof Reports]: { report: Name; args: Reports[Name] } }[keyof Reports];

/** What a page's channel tells the host. */
export type FromPage =
  | { name: string; args: unknown[] } // one way
  | { request: number; name: string; args: unknown[] };

/** Camera and microphone. */
export interface CallDevices {
  /** Our pages may use them. */
  areAllowed: boolean;
  /** For others than those of the machine. */
  switches: string[];
}

/** Open files of this process. */
export interface BrowserPipes {
  toBrowser: number;
  fromBrowser: number;
}

export interface ShellThreadData {
  options: WorkerOptions;
  pipes: BrowserPipes;
}

export interface WorkerOptions {
  profileDir: string;
  crashDir: string;
  pagesDir: string;
  /** Pages may show the pictures in it, and play what can be played. */
  localDir: string;
  switches: string[];
  callDevices: CallDevices;
  debuggingPort: boolean;
}
