import type { Bounds, Display, Edges, Point, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { EditRole, MenuPlace } from "../bridge/menu.ts";
import type { CopiedFile } from "./clipboard.ts";
import type { FaultReports } from "./faults.ts";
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
  /** Answered with true as soon as the page is not busy. */
  isResponding: [question: number];
  setSkipTaskbar: [on: boolean];
  setAttention: [on: boolean];
  setBounds: [bounds: Partial<Bounds>];
  roundCorners: [radius: number];
  setSizeLimits: [minimum: Size | undefined, maximum: Size | undefined];
  /** Moves the window with the pointer until the button is released, or with `edges` changes its size. */
  followPointer: [held: Point, edges?: Edges];
  /** Ends when the button is released. */
  dragFile: [file: DraggedFile];
  navigate: [url: string];
  reload: [];
  destroy: [];
  /** Answered with the picture as PNG in base64, or nothing. */
  capture: [question: number, area: Bounds];
  /**
   * Holds a picture of the screen for the page: the given one, or one taken by X. Answered with the reason if that
   * fails, otherwise with nothing.
   */
  holdScreen: [question: number, what: Display["id"] | Uint8Array];
  /** Answered with the window system's own name for the window. */
  askHandle: [question: number];
  /** Answered with the path of a file that the page has, or an empty text. */
  askPath: [question: number, file: number];
  /** Answers a page's file field. */
  setFiles: [field: number, files: string[]];
  /** Gives all keys to the menu in this window. Answered once it has them. */
  takeKeysForMenu: [question: number];
  /** Shows the window as a menu, or changes its visible part. */
  showMenu: [place: MenuPlace];
  takeInMenu: [];
  bindKeys: [accelerators: string[]];
  releaseKeys: [accelerators: string[]];
  edit: [role: EditRole];
  /** `text`: what the page's channel reads. */
  send: [text: string];
  /**
   * Sent to the document that has asked, which can be in a frame, or may have been replaced in its window by another
   * one.
   */
  answer: [document: number, text: string];
}

export interface Orders {
  open: [id: WindowId, options: WindowOptions];
  answerSynchronous: [request: number, text: string];
  askCursor: [question: number];
  offerSelection: [text: string];
  askIdleMs: [question: number];
  /** Answered with the reason if that fails, otherwise with nothing, like `writeClipboard`. */
  copyFile: [question: number, file: CopiedFile];
  finishCopy: [path: string, picture: Uint8Array | undefined];
  writeClipboard: [question: number, text: string, marks: CopiedFile["marks"]];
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
  /** The value of the field's attribute `accept`. */
  accept: string;
}

export type SenderKind = Sender["kind"];

/** What the worker tells the host's thread. */
export interface Reports extends FaultReports {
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
  /** The answer has to name the same `document`. */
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

/** What the channel of a page sends to the host. */
export type FromPage =
  | { name: string; args: unknown[] } // without an answer
  | { request: number; name: string; args: unknown[] };

/** The camera and microphone for calls. */
export interface CallDevices {
  /** Our pages may use them. */
  areAllowed: boolean;
  /** For other devices than those of the machine. */
  switches: string[];
}

/** File descriptors of this process. */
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
  /** The folder whose pictures, sounds and videos pages may show. */
  localDir: string;
  switches: string[];
  callDevices: CallDevices;
  debuggingPort: boolean;
}
