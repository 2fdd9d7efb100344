/*
 * Walks through all of `messageKinds` and compares what separate parts of the program know about
 * each: the text for the list, the card, the menu, the view as a favourite and the groups of
 * files. Each test collects the kinds that a part does not cover and compares their names with a
 * fixed list of exceptions. A kind that is added in one place and forgotten in another therefore
 * fails here by name.
 */
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { FileKinds, ContentType as Kind } from "../../../common/codes/message.ts";
import { messageKinds } from "../../../engine/message/contentForms.ts";
import { getMessageAbstract } from "../../lib/conversation/abstracts.ts";
import { getIsControlMsg } from "../../lib/message/events.ts";
import { linkBehind } from "../../lib/message/linkBehind.ts";
import { bodyOf } from "../favourites/bodies.ts";
import BriefCard from "./cards/BriefCard.vue";
import { cardOf } from "./cards/cards.ts";
import { messageMenu, Scene } from "./menu/messageMenu.ts";

vi.mock("../../../bridge/ipcBridge.ts");

/**
 * Turns the codes around, from number to name, so that a failing test prints names.
 */
const nameOf = new Map<number, string>(Object.entries(Kind).map(([name, kind]) => [kind, name]));
/**
 * One message serves for every kind, so it carries fields that only some of them use, such as
 * `articles`. A kind whose card or menu depends on a further field needs it added here.
 */
const message = (contentType: Kind) =>
  ({
    messageId: "1",
    conversationId: "S:7_8",
    sender: "8",
    flag: 0,
    contentType,
    isForwardableMessage: true,
    cabora: { storeId: "1" },
    articles: [{ title: "a" }],
  }) as PageMessage;
/** Events of a conversation, such as a new name, are lines of text without card and menu. */
const sent = messageKinds.filter((kind) => !getIsControlMsg(kind));
/**
 * Sorted by character codes, so the expected lists must be in that order too: capitals come before
 * small letters, and "CONTENT_IMAGEE" before "CONTENT_IMAGE_CDN".
 */
const namesOf = (kinds: Kind[]) => kinds.map((kind) => nameOf.get(kind)).sort();

// `Promise.all` keeps the order of the kinds, so a line and its kind share the same index.
test("every known kind of message has a text for the list", async () => {
  const viewer = { user: { userId: "7" as UserId, name: "Ann" }, isEnglishNameFirst: false };
  const lines = await Promise.all(messageKinds.map((kind) => getMessageAbstract(message(kind), viewer)));
  expect(namesOf(messageKinds.filter((_, at) => lines[at]?.text === "[暂不支持此消息类型]"))).toEqual(["UNSUPPORTED"]);
});

// `BriefCard` is what `cardOf` gives to kinds without a card of their own, so getting it counts as
// having none.
test("every kind that can be sent has a card, except for unreadable ones", () => {
  const withoutCard = sent.filter((kind) => cardOf(message(kind)) === BriefCard);
  expect(namesOf(withoutCard)).toEqual(["UNREADABLE", "UNSUPPORTED"]);
});

// A new kind without a menu fails here until it gets one or its name is added to the list.
test("every kind that can be sent has a menu, except for some cards", () => {
  const withoutMenu = sent.filter((kind) => messageMenu(message(kind), Scene.message).length === 0);
  expect(namesOf(withoutMenu)).toEqual([
    "ADMIN",
    "BRIX_TEAM",
    "kChatPermissionsApply",
    "kContentCloudServiceOpenTips",
    "kDiskPermissionApplyCard",
    "kDiskPermissionReplyCard",
    "kDocAssistantAtCard",
    "kDocPermissionApplyCard",
    "kDocPermissionReplyCard",
    "kVoipMeetingAttach",
    "kVoipMeetingMisscallCard",
    "kVoipMeetingTextCard",
    "kVoipMeetingVideoMisscallCard",
    "kVoipMeetingVideoTextCard",
    "kVoipTovanaMisscallCard",
    "kVoipTovanaTextCard",
    "kZOQCloudDiskMessageV2",
  ]);
});

// The menu decides what can be kept: only kinds that offer "favorite" need a body or a link to be
// shown by.
test("every kind that can be kept has a view as a favourite", () => {
  const kept = sent.filter((kind) =>
    messageMenu(message(kind), Scene.message).some((one) => one.action === "favorite"),
  );
  // Cards of applications are stored as favourites by their link.
  const unknown = kept.filter((kind) => !bodyOf(message(kind)) && !linkBehind(message(kind)));
  expect(namesOf(unknown)).toEqual([]);
});

// A menu that offers "fileSaveAs" is taken as the sign that a kind brings a file.
test("every kind that brings a file is known as one to lists, searches and limits", () => {
  const withFile = sent.filter((kind) =>
    messageMenu(message(kind), Scene.message).some((one) => one.action === "fileSaveAs"),
  );
  // The groups in `FileKinds` are joined into one list, because it does not matter here which
  // group a kind belongs to.
  const known: Kind[] = Object.values(FileKinds).flat();
  // Stickers are no files of a chat. The others come from other clients alone.
  const unknown = ["CONTENT_IMAGEE", "CONTENT_IMAGE_CDN", "EMOTION", "MV_FILE", "MV_IMAGE", "kContentFileP2P"];
  expect(namesOf(withFile.filter((kind) => !known.includes(kind)))).toEqual(unknown);
});
