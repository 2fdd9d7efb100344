/*
 * Opens the context menus of messages, of rows in file lists, and of picked messages or selected
 * words. Menus of a single message go through show, which hands showMenu a promise of the items:
 * itemsOf gathers the facts, messageMenu chooses and orders the entries, and LABELS and PERFORM
 * supply the words and the click for each action. Menus for a selection skip all that and build
 * their one or two entries at once in showWordsMenu.
 */
import type { MenuItem } from "../../../../bridge/menu.ts";
import type { FavoriteMessage, PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { inTime } from "../../../../common/inTime.ts";
import { showMenu } from "../../../lib/contextMenu.ts";
import { isAppConversation } from "../../../lib/conversation/rules.ts";
import { isCaboraFileHasPermission } from "../../../lib/drive/messages.ts";
import { addToFavourites } from "../../../lib/favouriteLabel.ts";
import { hasFile } from "../../../lib/message/files.ts";
import { isNotaroMsg, isPersonalCardMsg, isTextMsg } from "../../../lib/message/kinds.ts";
import { getCurrConv } from "../../../lib/message/rights.ts";
import { needShowDownloadProgress } from "../../../lib/message/transferTasks.ts";
import { presentFile } from "../../../lib/messageAccess/files.ts";
import { openOtherMsg, previewFileOnline } from "../../../lib/messageAccess/opening.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { copyMessages } from "../../../store/copying.ts";
import { openFavourite } from "../../../store/favourites.ts";
import {
  cancelTransfer,
  copyMsgFile,
  downloadMsg,
  openMsg,
  saveMsgAs,
  showMsgInFolder,
  tellExpired,
} from "../../../store/fileActions.ts";
import { forwardMessages } from "../../../store/forwarding.ts";
import {
  addMsgToStickers,
  canRecallMsg,
  copyNames,
  deleteMsg,
  favoriteMsg,
  isJustWritten,
  recallMsg,
  selectMsg,
  unFavoriteMsg,
} from "../../../store/messageActions.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Shown } from "../../../store/modules/message/downloading.ts";
import { useSetting } from "../../../store/modules/Setting.ts";
import { canSaveToDrive, saveToDrive } from "../../../store/savingToDrive.ts";
import { hideVoiceText, showVoiceText, voiceTextOf } from "../../../store/voiceTexts.ts";
import { openPersonOfCard } from "../cards/personOfCard.ts";
import { isWithoutFile, type MessageAction, messageMenu, Scene } from "./messageMenu.ts";

/**
 * Functions, so that t runs when a menu is built and not when the module loads. The Record type
 * makes the compiler ask for a label whenever an action is added. showWordsMenu calls some of them
 * without a message, hence the optional parameter.
 */
const LABELS: Record<Exclude<MessageAction, "line">, (message?: PageMessage) => string> = {
  open: () => t("打开"),
  download: () => t("下载"),
  cancel: () => t("取消下载"),
  preview: () => t("预览"),
  copy: () => t("复制"),
  forward: () => t("转发"),
  favorite: addToFavourites,
  unFavorite: () => t("取消收藏"),
  reference: () => t("引用"),
  multiSelect: () => t("多选"),
  fileSaveAs: () => t("另存为..."),
  openInForder: () => t("打开文件夹"),
  saveToDrive: (message) => (isNotaroMsg(message) ? t("添加到Cabora") : t("保存到Cabora")),
  addCustomEmotion: () => t("添加到表情"),
  translate: () => t("转文字"),
  unTranslate: () => t("收起文字"),
  recall: () => t("撤回"),
  delete: () => t("删除"),
  copyFileId: () => t("复制FileId"),
  copyMsgId: () => t("复制MsgId"),
};

/** Shown beside the entries. The keys work on a picked message. */
const KEYS: Partial<Record<MessageAction, string>> = { copy: "CommandOrControl+C" };

/** What each action does to a message. */
const PERFORM: Record<Exclude<MessageAction, "line">, (shown: Shown, event: MouseEvent) => unknown> = {
  // The order matters. A favourite of whatever kind goes to openFavourite, and a personal card
  // must be caught before isWithoutFile, which is also true for cards and would send them to
  // openOtherMsg.
  open: (shown, event) => {
    const { message } = shown;
    if (isFavourite(message)) return openFavourite(message);
    if (isPersonalCardMsg(message)) return openPersonOfCard(event, message, getCurrConv(message));
    return isWithoutFile(message) ? openOtherMsg(message) : openMsg(shown);
  },
  download: downloadMsg,
  cancel: (shown) => cancelTransfer(shown, "download"),
  preview: ({ message }) => previewFileOnline(message),
  // Messages with a file have it copied; others go through copyMessages as a list of one.
  copy: (shown) => (hasFile(shown.message) ? copyMsgFile(shown) : copyMessages([shown.message])),
  // The entry can be enabled for an expired message, such as a picture, so expiry is checked again
  // on the click. A `forward` that came with the shown message takes the place of the usual
  // forwarding.
  forward: ({ message, forward }) => {
    if (message.isFileExpired) return tellExpired();
    return forward ? forward({ message }) : forwardMessages([message], "oneByOne");
  },
  favorite: ({ message, source }) => favoriteMsg(message, source),
  unFavorite: ({ message }) => unFavoriteMsg(message),
  reference: ({ message }) => useMessage().setQuotedMessage(message),
  multiSelect: ({ message }) => selectMsg(message),
  fileSaveAs: saveMsgAs,
  openInForder: showMsgInFolder,
  saveToDrive: ({ message }) => saveToDrive(message),
  addCustomEmotion: ({ message }) => addMsgToStickers(message),
  translate: ({ message }) => showVoiceText(message),
  unTranslate: ({ message }) => hideVoiceText(message),
  recall: ({ message }) => recallMsg(message),
  delete: ({ message }) => deleteMsg(message),
  copyFileId: ({ message }) => copyNames(message, "fileId"),
  copyMsgId: ({ message }) =>
    copyNames(message, "messageId", "clientId", "serverId", "conversationId", "sendTime", "sender", "sequence"),
};

/**
 * Tests that the key is present, not its value: a message with an undefined collectionId would
 * count as a favourite too.
 */
const isFavourite = (message: PageMessage): message is FavoriteMessage => "collectionId" in message;

type Place = { x?: number; y?: number; closeCallback?: () => void };

/** Opens the menu of a message if it has one, at the pointer, or at the card if a key was used. */
export function openMessageMenu(event: MouseEvent, shown: Shown, scene: Scene): void {
  // Asked without the other flags, because preventDefault only works while the event is being
  // handled and itemsOf answers later. A message with no entries, such as a line of the chat,
  // leaves the event alone; in debug mode there is at least "copyMsgId".
  if (event.defaultPrevented || messageMenu(shown.message, scene, { isDebugging: useSetting().debugMode }).length === 0)
    return;
  event.preventDefault();
  // The browser clears currentTarget once the event has been handled, so it is read before
  // anything asynchronous.
  const card = event.currentTarget as Element;
  const place = placeAt(event, card);
  const selection = getSelection();
  // The second argument makes a card that is only partly selected count as well.
  const hasSelectedWords = selection?.isCollapsed === false && selection.containsNode(card, true);
  // Selected words get their own menu only on a text message or on the text or note of a voice
  // message. On other kinds the message's menu opens despite a selection.
  if (!hasSelectedWords || !(isTextMsg(shown.message) || pointedAt(event))) show(shown, scene, event, place);
  else showWordsMenu(scene, place, () => selectMsg(shown.message));
}

/** Opens the menu of an entry in a list of files or pictures, at the pointer unless a place is given. */
export function openFileMenu(shown: Shown, place?: Place): void {
  openRowMenu(shown, Scene.files, place);
}

/** For lists that know which message is meant without an event. */
export function openRowMenu(shown: Shown, scene: Scene, place: Place = {}): void {
  // This event is never dispatched, so it has no target and pointedAt finds neither words nor a
  // note.
  show(shown, scene, new MouseEvent("contextmenu"), place);
}

/**
 * Opens the menu of several picked messages, which `copy` copies, or of selected words. The list ticks the messages when
 * it shows check boxes.
 */
export function openSelectionMenu(event: MouseEvent, card: Element, scene: Scene, copy?: () => unknown): void {
  event.preventDefault();
  event.stopPropagation();
  showWordsMenu(scene, placeAt(event, card), () => useMessage().setShowMultiSelectCheckbox(true), copy);
}

function showWordsMenu(scene: Scene, place: Place, select: () => void, copy?: () => unknown): void {
  // Without a `copy` function the entry uses the built-in role, which copies the selected words.
  const items: MenuItem<() => void>[] = [{ label: LABELS.copy(), ...(copy ? { click: copy } : { role: "copy" }) }];
  // Selecting several messages is offered in the conversation itself only, as NOT_IN does for
  // histories, favourites and records.
  if (scene === Scene.message) items.push({ label: LABELS.multiSelect(), click: select });
  showMenu(items, place);
}

/** The part of a voice message on which the pointer is: its text, or the note that says why there is none. */
function pointedAt({ target }: MouseEvent): "words" | "note" | undefined {
  // The pointer may be on an element nested inside the marked one, so the search goes upwards from
  // the target.
  const text = target instanceof HTMLElement ? target.closest<HTMLElement>("[data-said]") : undefined;
  if (!text) return undefined;
  // Whatever value other than "done" counts as the note.
  return text.dataset.said === "done" ? "words" : "note";
}

/**
 * Button 2 is the right mouse button, for which no coordinates are given. Otherwise the lower left
 * corner of the card is used in whole pixels: left 12.4 and bottom 87.6 give x 12 and y 88.
 */
function placeAt({ button }: MouseEvent, card: Element): Place {
  const { left, bottom } = card.getBoundingClientRect();
  return button === 2 ? {} : { x: Math.round(left), y: Math.round(bottom) };
}

/** The menu opens after this time, even if not everything about the message is known. */
const LONGEST_WAIT_MS = 1000;

const show = (shown: Shown, scene: Scene, event: MouseEvent, place: Place) =>
  showMenu(itemsOf(shown, scene, event), place);

async function itemsOf(shown: Shown, scene: Scene, event: MouseEvent): Promise<MenuItem<() => void>[]> {
  const { message, source = MessageSource.main } = shown;
  const pointsAt = pointedAt(event);
  const task = useMessage().findInFileMsgRetreatmentQueue(message);
  // The questions run side by side, so the menu waits for the slowest and not for their sum.
  // Recalling is only asked about in the conversation; elsewhere canRecall is false. The names on
  // the left must keep the order of the calls.
  const [path, isCheckOn, hasVoiceTexts, isEncrypted, canRecall, isGranted] = await Promise.all([
    presentFile(message),
    getSwitch(FeatureSwitchKey.isOpenFileCheck),
    getSwitch(FeatureSwitchKey.translateVoiceMenu),
    getSwitch(FeatureSwitchKey.partyencryption3rd),
    scene === Scene.message && canRecallMsg(message),
    inTime(isCaboraFileHasPermission(message), LONGEST_WAIT_MS),
  ]);
  // Only downloads count. A task of another type leaves isLoading false, so "cancel" is not
  // offered for it.
  const isLoading = task?.type === "download" && needShowDownloadProgress(source, message, task);
  const entries = messageMenu(message, scene, {
    isOnDisk: path !== "",
    isLoading,
    isCheckOn: isCheckOn === true,
    lacksVoiceTexts: !hasVoiceTexts || isEncrypted === true,
    canRecall,
    isJustWritten: (scene === Scene.sideHistory || scene === Scene.history) && isJustWritten(message),
    isOfApplication: isAppConversation(getCurrConv(message)),
    hasTranslated: voiceTextOf(message) !== undefined,
    pointsAt,
    isRefused: !isGranted,
    hasDrive: canSaveToDrive(message),
    isDebugging: useSetting().debugMode,
  });
  // Enabled states are those at the time of opening; a file that arrives while the menu is open
  // does not change them.
  return entries.map(
    ({ action, isEnabled }): MenuItem<() => void> =>
      action === "line"
        ? { type: "separator" }
        : {
            label: LABELS[action](message),
            enabled: isEnabled,
            accelerator: KEYS[action],
            // The action gets the same shown object and event that opened the menu; `void`
            // discards its result.
            click: () => void PERFORM[action](shown, event),
          },
  );
}
