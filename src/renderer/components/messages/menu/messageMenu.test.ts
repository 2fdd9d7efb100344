/*
 * Runs messageMenu over a table of messages, flags and scenes and compares each menu with one line
 * of text. The helper below joins the actions with spaces and puts disabled ones in brackets, so a
 * row checks presence, order and enabled state together. The fixtures carry few fields and are
 * cast to PageMessage; rows vary them by spreading, so a field that is absent counts as unset in
 * the menu's rules.
 */
import { expect, test, vi } from "vitest";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { type MenuFlags, messageMenu, Scene } from "./messageMenu.ts";

// Vitest hoists this call above the imports, so modules behind messageMenu that load the bridge
// get the mock.
vi.mock("../../../../bridge/ipcBridge.ts");

/**
 * Has no isForwardableMessage, so "forward" is filtered out of its menus unless a row sets that
 * field.
 */
const file = { contentType: ContentType.FILE, fileId: "f" } as PageMessage;
/**
 * Rows with this picture also set isOnDisk, because "open" on a picture is enabled only when its
 * file is on the disk.
 */
const picture = { contentType: ContentType.IMAGE, url: "p" } as PageMessage;
/**
 * Whether its words are shown, and where the pointer is, comes from the flags and not from the
 * message.
 */
const voice = { contentType: ContentType.VOICE } as PageMessage;
/**
 * Enables "open" and "openInForder" for files, and takes "download" out of their menus.
 */
const here = { isOnDisk: true };

/** Disabled entries are in brackets. */
const shown = (message: PageMessage, flags?: MenuFlags, scene: Scene = Scene.message) =>
  messageMenu(message, scene, flags)
    .map(({ action, isEnabled }) => (isEnabled || action === "line" ? action : `(${action})`))
    .join(" ");

const text = { contentType: ContentType.TEXT, isForwardableMessage: true } as PageMessage;
/**
 * Needs neither a file on the disk nor a page address: its kind is in PLAIN, but not among those
 * that leadsToPage names.
 */
const place = { contentType: ContentType.LOCATION, isForwardableMessage: true } as PageMessage;
/**
 * The counterpart of the notice below: addressOf finds a page here, so "open" and "copy" stay
 * enabled.
 */
const article = {
  contentType: ContentType.APPNEWS,
  isForwardableMessage: true,
  articles: [{ title: "a", url: "https://a.example" }],
} as PageMessage;
/**
 * Stands for a card whose page addressOf does not find. Only "open" and "copy" are disabled by
 * that; forwarding and favouriting still work.
 */
const notice = {
  contentType: ContentType.kContentEmergency,
  isForwardableMessage: true,
  cardAction: { type: 0, url: "" },
} as PageMessage;
/**
 * A link by its content type, yet the rows expect "saveToDrive". That depends on isNotaroMsg
 * standing before isLinkMsg in PLAIN, since the first kind that matches decides the actions.
 */
const document = {
  contentType: ContentType.LINK,
  isForwardableMessage: true,
  url: "https://a.example",
  notaro: { documentType: 0, mainid: "", mainidDesc: "" },
} as PageMessage;
/**
 * Off the disk, ofFile returns its short list for this file. Without forwarding and a drive,
 * "preview favorite multiSelect line line delete" is left, and the first of the two neighbouring
 * separators is dropped.
 */
const online = { ...file, onlyOnlinePreview: true, canOnlinePreview: true };
/**
 * On the disk it can still be opened and shown in its folder, because isEnabled answers for those
 * two before it looks at isSendFail. "multiSelect" is missing altogether, not disabled.
 */
const unsent = { ...file, sendStatus: "sendFail" } as PageMessage;

// A row holds its name, message, flags, expected menu and perhaps a scene. Several rows cover
// rules that meet: a text just written loses "delete" in a history, which leaves its separator at
// the end, so that goes too and "copy forward favorite" remains. A voice in the same state keeps
// "delete", because NEVER_JUST_WRITTEN names its kind.
test.each<[string, PageMessage, MenuFlags, string, Scene?]>([
  ["a text", text, {}, "copy forward favorite reference multiSelect line delete"],
  [
    "a picture that the drive can keep",
    picture,
    { hasDrive: true, isOnDisk: true },
    "open copy favorite multiSelect line fileSaveAs openInForder saveToDrive addCustomEmotion line delete",
  ],
  [
    "a document that the drive can keep",
    document,
    { hasDrive: true },
    "open copy forward favorite multiSelect line saveToDrive line delete",
  ],
  ["a document without the drive", document, {}, "open copy forward favorite multiSelect line delete"],
  ["a document in a record", document, { hasDrive: true }, "open copy", Scene.forward],
  [
    "an expired file, which it cannot",
    { ...file, isFileExpired: true },
    { hasDrive: true, isOnDisk: true },
    "open multiSelect line fileSaveAs openInForder line delete",
  ],
  ["a text that can be recalled", text, { canRecall: true }, "copy forward favorite reference multiSelect line recall"],
  ["an application's text", text, { isOfApplication: true }, "copy forward favorite multiSelect line delete"],
  [
    "a text that stays here",
    { ...text, isForwardableMessage: false },
    {},
    "copy favorite reference multiSelect line delete",
  ],
  ["a text in a history", text, {}, "copy forward favorite line delete", Scene.sideHistory],
  ["an own text just after it was written", text, { isJustWritten: true }, "copy forward favorite", Scene.sideHistory],
  [
    "an own voice just after it was recorded",
    voice,
    { isJustWritten: true },
    "favorite line delete",
    Scene.sideHistory,
  ],
  ["a text in a record", text, {}, "copy", Scene.forward],
  [
    "a text that was not sent",
    { ...text, sendStatus: "sendFail" },
    {},
    "(copy) (forward) (favorite) (reference) line delete",
  ],
  ["a text from the other network", { ...text, isNetworkLimited: true }, {}, "forward favorite multiSelect delete"],
  ["a place", place, {}, "open copy forward favorite multiSelect line delete"],
  ["a place in a record", place, {}, "open copy", Scene.forward],
  ["a record in a record", { ...place, contentType: ContentType.FORWARD }, {}, "copy", Scene.forward],
  ["a place among the favourites", place, {}, "open copy forward unFavorite", Scene.favorite],
  ["a text among the favourites", text, {}, "open copy forward unFavorite", Scene.favorite],
  ["a voice among the favourites", voice, {}, "open unFavorite", Scene.favorite],
  [
    "a file among the favourites that has gone from the disk",
    { ...file, isForwardableMessage: true },
    {},
    "open download copy forward unFavorite line fileSaveAs (openInForder)",
    Scene.favorite,
  ],
  [
    "a favourite whose file no server has any more",
    { ...file, isFileExpired: true },
    {},
    "open unFavorite line fileSaveAs (openInForder)",
    Scene.favorite,
  ],
  ["a call among the favourites", { contentType: 9999 } as unknown as PageMessage, {}, "unFavorite", Scene.favorite],
  ["an article", article, {}, "open copy forward favorite multiSelect line delete"],
  ["a notice without a page", notice, {}, "(open) (copy) forward favorite delete line multiSelect"],
  ["a notice in a history", notice, {}, "(open) (copy) forward favorite line delete", Scene.sideHistory],
  ["what nobody could read", { contentType: ContentType.UNREADABLE } as PageMessage, {}, "copy line delete"],
  ["a person's card", { contentType: ContentType.PersonalCard } as PageMessage, {}, "open multiSelect line delete"],
  ["a text that somebody examines", text, { isDebugging: true }, "copy copyMsgId", Scene.forward],
  [
    "a file from the other network that somebody examines",
    { ...file, isNetworkLimited: true },
    { isDebugging: true },
    "favorite delete copyFileId copyMsgId",
    Scene.history,
  ],
  ["a line of the chat", { contentType: ContentType.kExitRoom } as PageMessage, {}, ""],
  [
    "a sticker",
    { ...text, contentType: ContentType.EMOTION },
    {},
    "copy forward multiSelect line addCustomEmotion fileSaveAs line delete",
  ],
  [
    "a picture",
    picture,
    here,
    "open copy favorite multiSelect line fileSaveAs openInForder addCustomEmotion line delete",
  ],
  [
    "a picture in a history",
    picture,
    here,
    "open copy favorite line fileSaveAs addCustomEmotion line delete",
    Scene.sideHistory,
  ],
  ["a file that is here", file, here, "open copy favorite multiSelect line fileSaveAs openInForder line delete"],
  [
    "a file that is not",
    file,
    {},
    "(open) download copy favorite multiSelect line fileSaveAs (openInForder) line delete",
  ],
  [
    "a file that the drive refuses",
    file,
    { isRefused: true },
    "(open) download copy (favorite) multiSelect line fileSaveAs (openInForder) line delete",
  ],
  [
    "a file that comes",
    file,
    { isLoading: true },
    "(open) cancel copy favorite multiSelect line fileSaveAs (openInForder) line delete",
  ],
  [
    "an expired file",
    { ...file, isFileExpired: true },
    {},
    "(open) multiSelect line (fileSaveAs) (openInForder) line delete",
  ],
  ["a file for reading online", online, {}, "preview favorite multiSelect line delete"],
  ["a file that was not sent", unsent, here, "open (copy) (favorite) line (fileSaveAs) openInForder line delete"],
  [
    "a blocked file",
    { ...file, checkFileResultType: 2 },
    here,
    "(open) (copy) (favorite) (multiSelect) line (fileSaveAs) (openInForder) line delete",
  ],
  ["a file from the other network", { ...file, isNetworkLimited: true }, here, "favorite multiSelect delete"],
  [
    "a file that can go on",
    { ...file, isForwardableMessage: true },
    here,
    "open copy forward favorite multiSelect line fileSaveAs openInForder line delete",
  ],
  [
    "a file on its way out",
    { ...file, isForwardableMessage: true, sendStatus: "sending" },
    here,
    "open copy (forward) (favorite) multiSelect line fileSaveAs openInForder line delete",
  ],
  [
    "a picture in a list of files",
    { ...picture, isForwardableMessage: true },
    here,
    "open copy forward favorite fileSaveAs openInForder",
    Scene.files,
  ],
  [
    "a document in a list of files",
    { ...document, isForwardableMessage: true },
    {},
    "open copy forward favorite",
    Scene.files,
  ],
  ["a file that a list only names", file, {}, "(open) copy favorite (fileSaveAs) (openInForder)", Scene.files],
  ["a file for reading online in a list", online, {}, "preview favorite (fileSaveAs) (openInForder)", Scene.files],
  [
    "a listed file from the other network",
    { ...online, isNetworkLimited: true },
    here,
    "preview favorite",
    Scene.files,
  ],
  ["a voice", voice, {}, "favorite multiSelect line translate line delete"],
  [
    "a voice whose words can be read",
    voice,
    { hasTranslated: true },
    "favorite multiSelect line unTranslate line delete",
  ],
  ["the words of a voice", voice, { hasTranslated: true, pointsAt: "words" }, "copy favorite"],
  ["an own voice without words", voice, { canRecall: true, hasTranslated: true, pointsAt: "note" }, "recall"],
  ["a voice where none is turned into text", voice, { lacksVoiceTexts: true }, "favorite multiSelect line delete"],
])("the menu of %s", (_, message, flags, actions, scene) => {
  // An undefined scene falls back to Scene.message. Separators are never bracketed, although
  // messageMenu works out isEnabled for them as well; for a text that was not sent it is false.
  expect(shown(message, flags, scene)).toBe(actions);
});
