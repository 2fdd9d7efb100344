/*
 * Carries out what the drive's program asks of the person: picking people or chats, showing a
 * profile card, opening and closing discussions of a document, and showing an outcome. Each
 * question ends in one answer under the same event name, which returns the original request so
 * that the drive can match the two. Two things are shared between requests: the window in which a
 * choice was started, which later outcomes are shown in, and the record of discussion windows by
 * document, which closing relies on.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { DriveOrders, DriveQuestion, DriveQuestions, DriveRequest } from "../../../../bridge/drive.ts";
import type { Point, Size } from "../../../../bridge/geometry.ts";
import type { ConversationId, UserId, WindowId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import {
  ipcGetCurrentWinId,
  ipcInvoke,
  ipcInvokeMainWindow,
  ipcInvokeWindow,
  ipcSend,
} from "../../../../bridge/pageHelpers.ts";
import type { ChatSelection, MemberPickerOptions, MemberPickerResult } from "../../../../bridge/selectors.ts";
import { UserQuerySource } from "../../../../common/codes/user.ts";
import { profileShowMode } from "../../../../common/windowConfig.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { getConvDisplayName } from "../../../lib/conversation/conversationNames.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { isValidWin } from "../../../lib/windowTool.ts";
import { recordOfChat } from "../../../store/chatRecords.ts";
import { tell, wordsForMissed } from "../../../store/forwarding.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { windowProfileManager } from "../../../store/windowProfileManager.ts";
import { choiceWindowAt, choose, conversationIds, idsIn } from "./choosing.ts";

const DISCUSSION: Size = { width: 340, height: 460 };
/** The distance between the windows of several discussions. */
const NEXT_BY = 50;
/** The position of the window below the button at the top of a document. */
const BELOW_HEADER: Point = { x: -42, y: 18 };
/**
 * Shared by both ways of forwarding documents, so they offer the same chats.
 */
const FOR_DOCUMENTS: ChatSelection["option"] = {
  pickerType: "notaroType",
  excludeExternalContact: true,
  filterDismissedGroup: true,
};

/** Handles requests of the drive's program to the person. */
export function hearDriveRequest({ eventName, eventData }: AnyPush): void {
  // The handlers run on their own and nothing waits for them, so the listener returns at once.
  // Pushes with other names pass through without effect.
  switch (eventName) {
    case "cabora/kelvo_selectContacts":
      return void choosePeopleToName(eventData);
    case "cabora/kelvo_selectContactsForMVDrive":
      return void choosePeopleToShareWith(eventData);
    case "cabora/kelvo_forwardDocumentsToKelvo":
      return void chooseChatsForDocuments(eventData);
    case "cabora/kelvo_showForwardDialogForNotaros":
      return void chooseChatsForOne(eventData);
    case "cabora/kelvo_viewProfile":
      return void showCard(eventData.data);
    case "cabora/kelvo_openDiscussWindow":
      return void openDiscussion(eventData.data);
    case "cabora/kelvo_openDiscussWindows":
      return void openDiscussions(eventData.data);
    case "cabora/kelvo_hideDiscussWindow":
      return void putAway(eventData.data, "hide");
    case "cabora/kelvo_closeDiscussWindow":
      return void putAway(eventData.data, "close");
    case "cabora/kelvo_showToast":
      return void tellOutcome(eventData.data);
  }
}

/**
 * While a choice is made and carried out: the window in which somebody has used the drive's page. They look there for
 * what has become of it, and it may cover this one.
 */
let asker: WindowId | undefined;

const chooseForPage = <Choice>(open: Parameters<typeof choose>[0]) =>
  choose<Choice>(async (cbChannel) => {
    // Noted before the choice opens, because the new window could become the current one. If this
    // or the opening fails, the choice ends without a result and the drive still gets an answer.
    asker = await ipcInvoke("get_cur_window");
    await open(cbChannel);
  });

async function answer<Name extends DriveQuestion>(
  name: Name,
  request_data: DriveRequest<Name>,
  given: DriveQuestions[Name]["answer"],
): Promise<void> {
  // The remembered window is kept until the drive has taken the answer, because the drive may
  // report an outcome while this request is still running.
  await request(name, { ...given, request_data } as never);
  asker = undefined;
}

// People

const placeAt = ({ positionX, positionY }: { positionX?: number; positionY?: number }): Partial<Point> =>
  positionX ? choiceWindowAt({ positionX, positionY }) : {};

/**
 * Common part of both choices of people. Those already present are shown but cannot be picked
 * again. The options of the caller come last and so take precedence over the defaults. A closed
 * window gives two empty lists.
 */
async function choosePeople(
  place: Partial<Point>,
  present: readonly UserId[],
  title: string | undefined,
  options: MemberPickerOptions,
) {
  const choice = await chooseForPage<MemberPickerResult>((cbChannel) =>
    windowManager.showContactSelector({
      ...place,
      cbChannel,
      title: title ?? t("选择联系人"),
      memberPickerOption: {
        isDefaultEditable: false,
        mode: "multi",
        excludeExternalContact: true,
        notforconversation: true,
        defaultDisabledUsers: present.map((userId) => ({ userId })),
        ...options,
      },
    }),
  );
  const { users, departments } = idsIn(choice);
  // The drive expects department ids as text, so 7 becomes "7".
  return { selectedUserIds: users, selectedDepartmentIds: departments.map(String) };
}

async function choosePeopleToName(asked: DriveRequest<"cabora/kelvo_selectContacts">): Promise<void> {
  const { selectedContacts = [], type, ...point } = asked.data;
  // Whole departments can be picked only when access is being granted, that is for the type
  // "auth".
  const chosen = await choosePeople(placeAt(point), selectedContacts, undefined, {
    pickerType: "notaroRemindType",
    canSelectDepartment: type === "auth",
  });
  // Chats cannot be picked in this window, but the answer has a field for them, so it is sent
  // empty.
  answer("cabora/kelvo_selectContacts", asked, { ...chosen, selectedConversationIds: [] });
}

async function choosePeopleToShareWith(asked: DriveRequest<"cabora/kelvo_selectContactsForMVDrive">): Promise<void> {
  const { disabledUserIds = [], title, ...point } = asked.data;
  // Departments are always allowed here, and the drive may supply its own title. Without one the
  // general title is used.
  const chosen = await choosePeople(placeAt(point), disabledUserIds, title, {
    pickerType: "notaroType",
    canSelectDepartment: true,
  });
  answer("cabora/kelvo_selectContactsForMVDrive", asked, chosen);
}

async function showCard({ vid, positionX = 0, positionY = 0 }: DriveOrders["cabora/kelvo_viewProfile"]["data"]) {
  if (!vid) return;
  // The drive's id is turned into text before the lookup, since user ids are strings here. If
  // nobody is found, no card appears.
  const userInfo = await useUser().getUser({
    userId: String(vid) as UserId,
    isQueryUserInfo: true,
    source: UserQuerySource.kCABORA,
  });
  if (!userInfo) return;
  const event = { screenX: Math.ceil(positionX), screenY: Math.ceil(positionY) };
  await windowProfileManager.sendShowProfileEvent(userInfo, {
    isSelfForceSend: true,
    event,
    showMode: profileShowMode.personal,
  });
}

// Chats

async function chooseChatsForDocuments(asked: DriveRequest<"cabora/kelvo_forwardDocumentsToKelvo">): Promise<void> {
  // Chosen without noting the drive's window, unlike the other choices. The outcome belongs in
  // this window, to which the person is taken afterwards.
  const chats = await choose<ConversationRecord[]>((cbChannel) =>
    windowManager.showChatSelector({ cbChannel, option: FOR_DOCUMENTS }),
  );
  const [first, ...others] = conversationIds(chats);
  if (first) asker = await ipcGetCurrentWinId(); // the person is led to the chat
  // The window must be noted before this line, so that an outcome reported during the answer finds
  // it. An empty list is sent when nothing was chosen.
  answer("cabora/kelvo_forwardDocumentsToKelvo", asked, { selectedConversations: first ? [first, ...others] : [] });
  if (!first) return;
  // The main window is brought up before the jump, so the chat is opened where the person can see
  // it. With several chats chosen, the first one is shown.
  await ipcInvokeMainWindow("show");
  ipcSend("notificationJumpToConversation", first);
}

async function chooseChatsForOne(asked: DriveRequest<"cabora/kelvo_showForwardDialogForNotaros">): Promise<void> {
  const { positionX, positionY, from, docId, title } = asked.data;
  // Clicked at 900, 500 in the header of a document, the window opens at 858, 518. From anywhere
  // else the given point is used unchanged.
  const offset = from === "headerbar" ? BELOW_HEADER : { x: 0, y: 0 };
  const place = { x: positionX + offset.x, y: positionY + offset.y };
  const chats = await chooseForPage<ConversationRecord[]>((cbChannel) =>
    windowManager.showMiniChatSelector({ ...place, cbChannel, option: FOR_DOCUMENTS, docId, title }),
  );
  answer("cabora/kelvo_showForwardDialogForNotaros", asked, { selectedConversations: conversationIds(chats) });
}

/** Names the chats that have refused something. */
async function tellOutcome({ message = "", missed = [] }: Partial<DriveOrders["cabora/kelvo_showToast"]["data"]> = {}) {
  // Without refusals the drive's own words are shown, in the window of the running choice or, if
  // there is none, in the current one.
  if (missed.length === 0) return tell(message, asker ?? (await ipcInvoke("get_cur_window")));
  const refused = missed.map(async ({ conversationId, reason }) => ({
    chat: await recordOfChat(conversationId),
    reason,
  }));
  // The lookups run side by side, but the chats keep the order in which the drive named them.
  const words = await wordsForMissed(await Promise.all(refused));
  // The person is looking at the document, which this window would cover.
  const options = {
    type: "info",
    title: t("提示"),
    message: words,
    buttons: [t("我知道了")],
    isAboutOther: true,
  } as const;
  appHelper.getContext().dialogBox.show(options);
}

// Discussions of documents

interface Discussion {
  conversationId: string;
  winId: WindowId;
}

/** The windows of discussions that were opened for each document. Some may be closed by now. */
const discussions = new Map<string, Discussion[]>();

/**
 * Opens one discussion and records its window under the document, so that it can be closed later.
 * The list is read only after the window has opened, so entries added in the meantime are kept.
 * Without a window id nothing is recorded.
 */
async function showDiscussion(docId: string, conversationId: string, place: Point): Promise<void> {
  const currentId = conversationId as ConversationId;
  const winId = await windowManager.showMiniChat({ ...place, currentId, docId }, () =>
    useMessage().takeOverWriting(currentId),
  );
  if (winId) discussions.set(docId, [...(discussions.get(docId) ?? []), { conversationId, winId }]);
}

async function openDiscussion(asked: DriveOrders["cabora/kelvo_openDiscussWindow"]["data"]): Promise<void> {
  const { positionX, positionY, isBottomRightPosition, conversationId, docId } = asked;
  // With the flag set, the given point is the lower right corner, so the full size is subtracted:
  // 900, 700 becomes 560, 240. Otherwise the point is already the upper left corner.
  const { width, height } = isBottomRightPosition ? DISCUSSION : { width: 0, height: 0 };
  await showDiscussion(docId, conversationId, { x: positionX - width, y: positionY - height });
}

async function openDiscussions(asked: DriveOrders["cabora/kelvo_openDiscussWindows"]["data"]): Promise<void> {
  const { positionX, positionY, isBottomLeftPosition, docId, conversationIds: wanted } = asked;
  // With the flag set, the given point is the lower left corner, so only the height is subtracted:
  // 600 becomes 140.
  const top = positionY - (isBottomLeftPosition ? DISCUSSION.height : 0);
  for (const [at, conversationId] of wanted.entries()) {
    // Even the first window is moved by 50, the second by 100. They open one after the other, so
    // later ones lie on top in the order asked for.
    const offset = NEXT_BY * (at + 1);
    await showDiscussion(docId, conversationId, { x: positionX + offset, y: top + offset });
  }
}

type PutAway = DriveOrders["cabora/kelvo_closeDiscussWindow"]["data"];

/** Closes or hides one discussion, those of a document, or all. */
async function putAway({ docId, conversationId }: PutAway, how: "hide" | "close"): Promise<void> {
  // The entries leave the record before anything is awaited, so a second request arriving
  // meanwhile does not handle the same windows again.
  const taken = take(docId, conversationId);
  // The same window may be recorded more than once, for instance if a discussion was asked for
  // twice. Keying by window id handles it a single time.
  const closing = [...new Map(taken.map((one) => [one.winId, one])).values()].map(async (one) => {
    // The person may have closed the window already, which is not reported to the record.
    if (!(await isValidWin(one.winId))) return;
    // Both ways end with the window being closed. Hiding differs in that the document first learns
    // the name of the chat, which requires a known document.
    if (how === "hide" && docId) await tellHidden(docId, one.conversationId);
    await ipcInvokeWindow(one.winId, "close");
  });
  if (conversationId) request("cabora/kelvo_onDiscussWindowClose", { conversationId, docId });
  // One window that fails to close neither stops the others nor makes the whole request fail.
  await Promise.allSettled(closing);
}

/**
 * Removes the matching discussions from the record and returns them. A missing document id means
 * all documents, and a missing conversation id all discussions in them. With both given, the rest
 * of that document's discussions stay recorded.
 */
function take(docId: string | undefined, conversationId: string | undefined): Discussion[] {
  const documents = docId ? [docId] : [...discussions.keys()];
  return documents.flatMap((id) => {
    const open = discussions.get(id) ?? [];
    const isMeant = (one: Discussion) => !conversationId || one.conversationId === conversationId;
    discussions.set(
      id,
      open.filter((one) => !isMeant(one)),
    );
    return open.filter(isMeant);
  });
}

async function tellHidden(docId: string, id: string): Promise<void> {
  const conversation = useMessage().getConversationById(id as ConversationId);
  // A chat unknown to the store has no name to show, so the document is told nothing.
  if (!conversation) return;
  // The name is worked out for the current viewer, since the store's record alone may not hold the
  // name to display.
  const conversationName = await getConvDisplayName(conversation, currentViewer());
  await request("cabora/kelvo_onDiscussWindowHide", { docId, conversationName, conversationId: id });
}
