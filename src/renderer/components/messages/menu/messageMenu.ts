import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { ValueOf } from "../../../../common/valueOf.ts";
import {
  isAppTextCardMsg,
  isArticleMsg,
  isCaboraFileMsg,
  isEmergencyMsg,
  isFileMsg,
  isForwardMsg,
  isImageMsg,
  isLinkMsg,
  isLocationMsg,
  isNotaroMsg,
  isP2pFile,
  isStickerMsg,
  isTextMsg,
  isVideoMsg,
  isVoiceMsg,
} from "../../../lib/message/kinds.ts";
import { isSendFail, isSending } from "../../../lib/message/state.ts";

/** Where the menu is shown. */
export const Scene = {
  message: 0,
  history: 1,
  favorite: 2,
  sideHistory: 3,
  forward: 4,
  downloadFailed: 5,
  meetingAttach: 6,
} as const;
export type Scene = ValueOf<typeof Scene>;

export type MessageAction =
  | "open"
  | "download"
  | "cancel"
  | "preview"
  | "copy"
  | "forward"
  | "fileSaveAs"
  | "openInForder"
  | "translate"
  | "unTranslate"
  | "line";

/** What the message's record does not tell. */
export interface MenuFlags {
  /** The file lies on this machine. */
  isOnDisk?: boolean;
  isLoading?: boolean;
  /** The organisation checks files. */
  isCheckOn?: boolean;
  /** In this organisation nobody turns voices into text. */
  lacksVoiceTexts?: boolean;
  /** Below the voice stands what was said. */
  hasTranslated?: boolean;
}

export interface MessageMenuEntry {
  action: MessageAction;
  isEnabled: boolean;
}

const NEEDS_FILE: MessageAction[] = ["open", "copy", "fileSaveAs", "openInForder"];
const OF_LIMITED: MessageAction[] = ["preview", "forward"];
/** Kinds that can be passed on, beside pictures and files. */
const PASSED_ON = [
  isTextMsg,
  isLocationMsg,
  isLinkMsg,
  isNotaroMsg,
  isArticleMsg,
  isEmergencyMsg,
  isAppTextCardMsg,
  isStickerMsg,
  isForwardMsg,
];

/** What can be done with a message in a list of this kind, from top to bottom. */
export function messageMenu(message: PageMessage, scene: Scene, flags: MenuFlags = {}): MessageMenuEntry[] {
  const actions = withoutLooseLines(actionsOf(message, scene, flags));
  return actions.map((action) => ({ action, isEnabled: isEnabled(action, message, scene, flags) }));
}

function actionsOf(message: PageMessage, scene: Scene, flags: MenuFlags): MessageAction[] {
  const mayGoOn = message.isForwardableMessage && scene !== Scene.forward;
  const listed = listedFor(message, scene, flags).filter((action) => action !== "forward" || mayGoOn);
  return message.isNetworkLimited ? listed.filter((action) => OF_LIMITED.includes(action)) : listed;
}

function listedFor(message: PageMessage, scene: Scene, flags: MenuFlags): MessageAction[] {
  if (isImageMsg(message)) return ofPicture(scene);
  if (isVoiceMsg(message)) return ofVoice(scene, flags);
  const isFile = isFileMsg(message) || isCaboraFileMsg(message) || isVideoMsg(message);
  if (isFile) return ofFile(message, scene, flags);
  const isListed = scene !== Scene.downloadFailed && scene !== Scene.meetingAttach;
  return isListed && PASSED_ON.some((isKind) => isKind(message)) ? ["forward"] : [];
}

function ofVoice(scene: Scene, { lacksVoiceTexts, hasTranslated }: MenuFlags): MessageAction[] {
  if (scene !== Scene.message || lacksVoiceTexts) return [];
  return [hasTranslated ? "unTranslate" : "translate"];
}

function ofPicture(scene: Scene): MessageAction[] {
  if (scene === Scene.downloadFailed || scene === Scene.meetingAttach) return [];
  const isShort = scene === Scene.message;
  return ["open", "copy", "forward", "line", "fileSaveAs", ...(isShort ? ["openInForder" as const] : [])];
}

function ofFile(message: PageMessage, scene: Scene, { isOnDisk, isLoading }: MenuFlags): MessageAction[] {
  if (scene === Scene.downloadFailed || scene === Scene.meetingAttach) return [];
  const { isFileExpired, onlyOnlinePreview, canOnlinePreview, isSaasMessage } = message;
  if (onlyOnlinePreview && !isOnDisk) return ["preview"];
  const isMissing = !isOnDisk && !isFileExpired && !isSendFail(message) && !isSending(message);
  const transfer: MessageAction[] = isLoading ? ["cancel"] : isMissing ? ["download"] : [];
  const isUnreadyVideo = isSaasMessage && isVideoMsg(message) && !isOnDisk;
  return [
    "open",
    ...transfer,
    ...(canOnlinePreview ? ["preview" as const] : []),
    ...(isFileExpired || isUnreadyVideo ? [] : ["copy" as const, "forward" as const]),
    "line",
    "fileSaveAs",
    "openInForder",
  ];
}

/** A line parts two groups: it stands neither at an end nor beside another one. */
function withoutLooseLines(actions: MessageAction[]): MessageAction[] {
  return actions.filter((action, at) => action !== "line" || (at > 0 && (actions[at + 1] ?? "line") !== "line"));
}

function isEnabled(action: MessageAction, message: PageMessage, scene: Scene, flags: MenuFlags): boolean {
  const { isOnDisk = false, isCheckOn } = flags;
  if (isP2pFile(message) && !isOnDisk && NEEDS_FILE.includes(action)) return false;
  if (action === "cancel") return true;
  if ((action === "preview" || action === "forward") && isSending(message)) return false;
  if (scene === Scene.favorite) return true;
  if (message.checkFileResultType) return false;
  if (action === "open" || action === "openInForder") return isOnDisk;
  if (isSendFail(message)) return false;
  if (action === "forward") return true;
  // Another company's file is checked when it is fetched.
  if (isFileMsg(message) && message.isSaasMessage && isCheckOn && NEEDS_FILE.includes(action)) return isOnDisk;
  return !message.isFileExpired || isOnDisk;
}
