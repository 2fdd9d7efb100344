import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { ValueOf } from "../../../../common/valueOf.ts";
import {
  isAppTextCardMsg,
  isArticleMsg,
  isCaboraFileMsg,
  isCommunicationMsg,
  isEmergencyMsg,
  isFileMsg,
  isForwardMsg,
  isImageMsg,
  isLinkMsg,
  isLocationMsg,
  isMeetingInviteMsg,
  isNotaroMsg,
  isP2pFile,
  isPersonalCardMsg,
  isStickerMsg,
  isTextMsg,
  isVideoMsg,
  isVoiceMsg,
  isWithoutContent,
  type MessageRule,
} from "../../../lib/message/kinds.ts";
import { isSelectable } from "../../../lib/message/selectable.ts";
import { isSendFail, isSending } from "../../../lib/message/state.ts";
import { addressOf } from "../../../lib/messageAccess/opening.ts";
import { isNotUploaded } from "../cards/fileState.ts";

/** The kinds of lists in which a menu opens. */
export const Scene = {
  message: 0,
  history: 1,
  favorite: 2,
  sideHistory: 3,
  forward: 4,
  downloadFailed: 5,
  meetingAttach: 6,
  /** A list of files or pictures, without other messages. */
  files: 7,
} as const;
export type Scene = ValueOf<typeof Scene>;

export type MessageAction =
  | "open"
  | "download"
  | "cancel"
  | "preview"
  | "copy"
  | "forward"
  | "favorite"
  | "unFavorite"
  | "reference"
  | "multiSelect"
  | "fileSaveAs"
  | "openInForder"
  | "saveToDrive"
  | "addCustomEmotion"
  | "translate"
  | "unTranslate"
  | "recall"
  | "delete"
  | "copyFileId"
  | "copyMsgId"
  | "line";

/** Facts that are not in the record of the message. */
export interface MenuFlags {
  /** The file is on this computer. */
  isOnDisk?: boolean;
  isLoading?: boolean;
  /** The organisation checks files for safety. */
  isCheckOn?: boolean;
  /** The organisation does not offer to turn voice messages into text. */
  lacksVoiceTexts?: boolean;
  /** The text of the voice message is shown. */
  hasTranslated?: boolean;
  /** Set when the pointer is on that text, or on the note that says why there is none. */
  pointsAt?: "words" | "note";
  /** The sender can still recall the message for everybody. */
  canRecall?: boolean;
  /** The message can still be recalled in its conversation, so histories do not offer to delete it. */
  isJustWritten?: boolean;
  /** The message is in an application's conversation, where nothing can be quoted. */
  isOfApplication?: boolean;
  /** The file is in the drive, and this person has no access to it. */
  isRefused?: boolean;
  /** The message can be saved to the drive. */
  hasDrive?: boolean;
  /** Debugging is switched on, which adds entries that copy ids. */
  isDebugging?: boolean;
}

export interface MessageMenuEntry {
  action: MessageAction;
  isEnabled: boolean;
}

const NEEDS_FILE: MessageAction[] = ["open", "copy", "fileSaveAs", "openInForder"];
const NEEDS_SENT: MessageAction[] = ["preview", "forward", "favorite"];
/** The actions for a message whose content may not be seen in this network. */
const OF_LIMITED: MessageAction[] = [
  "preview",
  "forward",
  "favorite",
  "unFavorite",
  "multiSelect",
  "recall",
  "delete",
  "copyFileId",
  "copyMsgId",
];

/** Actions that a kind of list does not offer. */
const NOT_IN: Record<Scene, MessageAction[] | "any"> = {
  [Scene.message]: [],
  [Scene.history]: ["reference", "multiSelect"],
  [Scene.sideHistory]: ["reference", "multiSelect"],
  [Scene.favorite]: ["saveToDrive", "reference", "multiSelect", "addCustomEmotion", "recall", "delete"],
  [Scene.forward]: [
    "saveToDrive",
    "forward",
    "favorite",
    "reference",
    "multiSelect",
    "addCustomEmotion",
    "recall",
    "delete",
  ],
  [Scene.downloadFailed]: "any",
  [Scene.meetingAttach]: "any",
  [Scene.files]: [],
};

/** Kinds that can always be deleted. */
const NEVER_JUST_WRITTEN: MessageRule[] = [
  isVoiceMsg,
  isArticleMsg,
  isEmergencyMsg,
  isAppTextCardMsg,
  isCommunicationMsg,
  isMeetingInviteMsg,
  isWithoutContent,
];

const OF_CARDS: MessageAction[] = ["open", "copy", "forward", "favorite", "multiSelect"];

/** The actions for kinds without a file. All of them can also be deleted. */
const PLAIN: [MessageRule, MessageAction[]][] = [
  [isTextMsg, ["copy", "forward", "favorite", "reference", "multiSelect"]],
  [isLocationMsg, OF_CARDS],
  [isNotaroMsg, [...OF_CARDS, "line", "saveToDrive"]],
  [isLinkMsg, OF_CARDS],
  [isForwardMsg, OF_CARDS],
  [isArticleMsg, OF_CARDS],
  [isEmergencyMsg, OF_CARDS],
  [isAppTextCardMsg, OF_CARDS],
  [isPersonalCardMsg, ["open", "multiSelect"]],
  [isCommunicationMsg, []],
  [isMeetingInviteMsg, []],
  [isWithoutContent, ["copy"]],
];

/** For important notices. Deleting comes before selecting several, because people mostly want to get rid of them. */
const OF_NOTICES: MessageAction[] = ["open", "copy", "forward", "favorite", "delete", "line", "multiSelect"];

const leadsToPage: MessageRule = (message) =>
  [isLinkMsg, isNotaroMsg, isArticleMsg, isEmergencyMsg, isAppTextCardMsg].some((isKind) => isKind(message));

export const isWithoutFile: MessageRule = (message) => PLAIN.some(([isKind]) => isKind(message));

/** The menu of a message in a kind of list, from top to bottom. */
export function messageMenu(message: PageMessage, scene: Scene, flags: MenuFlags = {}): MessageMenuEntry[] {
  const actions = withoutLooseLines(actionsOf(message, scene, flags));
  if (flags.isDebugging) actions.push(...(isFileMsg(message) ? ["copyFileId" as const] : []), "copyMsgId");
  return actions.map((action) => ({ action, isEnabled: isEnabled(action, message, scene, flags) }));
}

function actionsOf(message: PageMessage, scene: Scene, flags: MenuFlags): MessageAction[] {
  const unwanted = NOT_IN[scene];
  const own = unwanted === "any" ? undefined : ofKind(message, scene, flags);
  return listedIn(scene, message, own, flags).filter(
    (action) =>
      !unwanted.includes(action) &&
      (action !== "forward" || message.isForwardableMessage) &&
      (action !== "saveToDrive" || (flags.hasDrive && !message.isFileExpired)) &&
      (action !== "delete" || !flags.isJustWritten || NEVER_JUST_WRITTEN.some((isKind) => isKind(message))) &&
      (action !== "multiSelect" || isSelectable(message)) &&
      (action !== "reference" || !flags.isOfApplication) &&
      (!message.isNetworkLimited || OF_LIMITED.includes(action)),
  );
}

function listedIn(scene: Scene, message: PageMessage, own: MessageAction[] | undefined, flags: MenuFlags) {
  if (scene === Scene.favorite) return ofFavourite(message, own);
  if (!own || scene === Scene.files) return own ?? [];
  return [...own, ...endOf(own, flags)];
}

/** Favourites can always be removed, and those with text or voice always be opened. */
function ofFavourite(message: PageMessage, own: MessageAction[] = []): MessageAction[] {
  const hasOwnWindow = isTextMsg(message) || isVoiceMsg(message);
  const actions = own.filter((action) => action !== "favorite");
  const end = actions.includes("line") ? actions.indexOf("line") : actions.length;
  return [...(hasOwnWindow ? ["open" as const] : []), ...actions.toSpliced(end, 0, "unFavorite")];
}

function endOf(own: MessageAction[], { canRecall, pointsAt }: MenuFlags): MessageAction[] {
  if (own.includes("delete") || (pointsAt && !canRecall)) return [];
  return ["line", canRecall ? "recall" : "delete"];
}

/** Nothing for kinds without a menu. */
function ofKind(message: PageMessage, scene: Scene, flags: MenuFlags): MessageAction[] | undefined {
  if (scene === Scene.files) return ofEntry(message, flags);
  if (isImageMsg(message)) return ofPicture(scene);
  if (isStickerMsg(message)) return ["copy", "forward", "multiSelect", "line", "addCustomEmotion", "fileSaveAs"];
  if (isVoiceMsg(message)) return ofVoice(scene, flags);
  // A record inside another one opens in the same window, by a click.
  if (isForwardMsg(message) && scene === Scene.forward) return ["copy"];
  if (isEmergencyMsg(message) && scene === Scene.message) return OF_NOTICES;
  const isFile = isFileMsg(message) || isCaboraFileMsg(message) || isVideoMsg(message);
  return isFile ? ofFile(message, flags) : PLAIN.find(([isKind]) => isKind(message))?.[1];
}

function ofVoice(scene: Scene, { lacksVoiceTexts, hasTranslated, pointsAt }: MenuFlags): MessageAction[] {
  if (pointsAt) return pointsAt === "words" ? ["copy", "favorite"] : [];
  if (scene !== Scene.message || lacksVoiceTexts) return ["favorite", "multiSelect"];
  return ["favorite", "multiSelect", "line", hasTranslated ? "unTranslate" : "translate"];
}

function ofPicture(scene: Scene): MessageAction[] {
  const isShort = scene === Scene.message;
  const ofItsFile: MessageAction[] = [
    "fileSaveAs",
    ...(isShort ? ["openInForder" as const] : []),
    "saveToDrive",
    "addCustomEmotion",
  ];
  return ["open", "copy", "forward", "favorite", "multiSelect", "line", ...ofItsFile];
}

function ofFile(message: PageMessage, { isOnDisk, isLoading }: MenuFlags): MessageAction[] {
  const { isFileExpired, onlyOnlinePreview, canOnlinePreview, isSaasMessage } = message;
  if (onlyOnlinePreview && !isOnDisk) return ["preview", "forward", "favorite", "multiSelect", "line", "saveToDrive"];
  const isMissing = !isOnDisk && !isFileExpired && !isSendFail(message) && !isSending(message);
  const transfer: MessageAction[] = isLoading ? ["cancel"] : isMissing ? ["download"] : [];
  const isUnreadyVideo = isSaasMessage && isVideoMsg(message) && !isOnDisk;
  return [
    "open",
    ...transfer,
    ...(canOnlinePreview ? ["preview" as const] : []),
    ...(isFileExpired || isUnreadyVideo ? [] : ["copy" as const, "forward" as const]),
    ...(isFileExpired ? [] : ["favorite" as const]),
    "multiSelect",
    "line",
    "fileSaveAs",
    "openInForder",
    "saveToDrive",
  ];
}

function ofEntry(message: PageMessage, { isOnDisk }: MenuFlags): MessageAction[] {
  if (isNotaroMsg(message)) return ["open", "copy", "forward", "favorite", "saveToDrive"];
  const { onlyOnlinePreview, canOnlinePreview } = message;
  return [
    ...(onlyOnlinePreview || canOnlinePreview ? ["preview" as const] : []),
    ...(onlyOnlinePreview && !isOnDisk ? [] : ["open" as const, "copy" as const]),
    "forward",
    "favorite",
    "fileSaveAs",
    "saveToDrive",
    "openInForder",
  ];
}

/** Removes separators at an end of the menu or beside another one. */
function withoutLooseLines(actions: MessageAction[]): MessageAction[] {
  return actions.filter((action, at) => action !== "line" || (at > 0 && (actions[at + 1] ?? "line") !== "line"));
}

function isEnabled(action: MessageAction, message: PageMessage, scene: Scene, flags: MenuFlags): boolean {
  const { isOnDisk = false, isCheckOn } = flags;
  if (["delete", "cancel", "copyFileId", "copyMsgId"].includes(action)) return true;
  if (action === "saveToDrive" && (isSending(message) || isNotUploaded(message))) return false;
  if (leadsToPage(message) && (action === "open" || action === "copy") && !addressOf(message)) return false;
  if (isP2pFile(message) && !isOnDisk && [...NEEDS_FILE, "favorite", "saveToDrive"].includes(action)) return false;
  if (action === "favorite" && flags.isRefused) return false;
  if (NEEDS_SENT.includes(action) && isSending(message)) return false;
  if (scene === Scene.favorite) return action !== "openInForder" || isOnDisk;
  if (message.checkFileResultType) return false;
  if ((action === "open" && !isWithoutFile(message)) || action === "openInForder") return isOnDisk;
  if (scene === Scene.files && action === "fileSaveAs") return isOnDisk;
  if (isSendFail(message)) return false;
  // Files of other companies are only checked when they are downloaded.
  if (isFileMsg(message) && message.isSaasMessage && isCheckOn && NEEDS_FILE.includes(action)) return isOnDisk;
  const needsContent = NEEDS_FILE.includes(action) || action === "preview";
  return !needsContent || !message.isFileExpired || isOnDisk;
}
