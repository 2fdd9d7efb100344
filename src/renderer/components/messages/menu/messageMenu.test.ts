import { expect, test, vi } from "vitest";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { type MenuFlags, messageMenu, Scene } from "./messageMenu.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

const file = { contentType: ContentType.FILE, fileId: "f" } as PageMessage;
const picture = { contentType: ContentType.IMAGE, url: "p" } as PageMessage;
const voice = { contentType: ContentType.VOICE } as PageMessage;
const here = { isOnDisk: true };

/** Those that cannot be chosen stand in brackets. */
const shown = (message: PageMessage, flags?: MenuFlags, scene: Scene = Scene.message) =>
  messageMenu(message, scene, flags)
    .map(({ action, isEnabled }) => (isEnabled || action === "line" ? action : `(${action})`))
    .join(" ");

test.each<[string, PageMessage, MenuFlags, string, Scene?]>([
  ["a picture", picture, here, "open copy line fileSaveAs openInForder"],
  ["a picture in a history", picture, here, "open copy line fileSaveAs", Scene.sideHistory],
  ["a file that is here", file, here, "open copy line fileSaveAs openInForder"],
  ["a file that is not", file, {}, "(open) download copy line fileSaveAs (openInForder)"],
  ["a file on its way", file, { isLoading: true }, "(open) cancel copy line fileSaveAs (openInForder)"],
  ["an expired file", { ...file, isFileExpired: true }, {}, "(open) line (fileSaveAs) (openInForder)"],
  ["a file for reading online", { ...file, onlyOnlinePreview: true, canOnlinePreview: true }, {}, "preview"],
  ["one that was not sent", { ...file, sendStatus: "sendFail" }, here, "open (copy) line (fileSaveAs) openInForder"],
  ["a blocked file", { ...file, checkFileResultType: 2 }, here, "(open) (copy) line (fileSaveAs) (openInForder)"],
  ["a file from the other network", { ...file, isNetworkLimited: true }, here, ""],
  ["a voice", voice, {}, "translate"],
  ["a voice whose words can be read", voice, { hasTranslated: true }, "unTranslate"],
  ["a voice where none is turned into text", voice, { lacksVoiceTexts: true }, ""],
  ["a text", { contentType: ContentType.TEXT, isForwardableMessage: true } as PageMessage, {}, "forward"],
  ["a text that stays here", { contentType: ContentType.TEXT } as PageMessage, {}, ""],
  [
    "a file that can go on",
    { ...file, isForwardableMessage: true },
    here,
    "open copy forward line fileSaveAs openInForder",
  ],
  [
    "a file on its way out",
    { ...file, isForwardableMessage: true, sendStatus: "sending" },
    here,
    "open copy (forward) line fileSaveAs openInForder",
  ],
])("%s", (_, message, flags, actions, scene) => {
  expect(shown(message, flags, scene)).toBe(actions);
});
