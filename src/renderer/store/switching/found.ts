import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { EXTERNAL_FOLDER, singleChatOf } from "../../../common/conversationKind.ts";
import { canCreateGroupWith, canOpenChatWith } from "../../lib/permission/visiting.ts";
import { OpenSource } from "../appReports.ts";
import { useMessage } from "../modules/Message.ts";
import { useUser } from "../modules/User.ts";
import { openConversation, openExternalFolder } from "./opening.ts";
import { showRow } from "./steps.ts";
import { aimAt, asPartOf, leadToChat } from "./writingAhead.ts";

// These functions open search results. They answer whether the conversation is open. If not, the person has been told
// why.

export async function openFound(id: ConversationId): Promise<boolean> {
  if (id === EXTERNAL_FOLDER) openExternalFolder();
  else if (await openConversation(id, OpenSource.search)) moveUp(id);
  else return false;
  return true;
}

async function moveUp(id: ConversationId): Promise<void> {
  const store = useMessage();
  await store.moveUp(id);
  if (store.currentConversationId === id) showRow(id);
}

export function openWith(people: UserId[]): Promise<boolean> {
  const listed = listedChatWith(people);
  if (listed) return openFound(listed);
  return leadToChat(async (_, opening) => {
    const userIds = [...new Set([...people, useUser().currUserInfo.userId!])];
    const conversation = await useMessage().createConversation({ userIds, jumpTo: false, goOn: backTo(people) });
    if (!conversation || !aimAt(conversation.conversationId, opening)) return false;
    return asPartOf(opening, () => openFound(conversation.conversationId));
  });
}

/**
 * Opens the chat with one person later, unless another one was opened meanwhile. Nothing for several people: their group
 * is made by whoever asks for it again.
 */
function backTo(people: UserId[]): (() => void) | undefined {
  const store = useMessage();
  const { currentConversationId: place } = store;
  return othersAmong(people).length > 1 ? undefined : () => store.currentConversationId === place && openWith(people);
}

const othersAmong = (people: UserId[]) => people.filter((id) => id !== useUser().currUserInfo.userId);

/** The chat with one person, if the page knows it. The engine need not be asked then. */
function listedChatWith(people: UserId[]): ConversationId | undefined {
  const me = useUser().currUserInfo.userId!;
  const others = othersAmong(people);
  const id = others.length < 2 ? singleChatOf(me, others[0] ?? me) : undefined;
  return id && useMessage().entryOf(id) ? id : undefined;
}

/** Opens the conversation with one person, or creates a group for several. */
export function openTogether(users: readonly UserRecord[]): Promise<boolean> {
  const others = users.filter(({ userId }) => userId !== useUser().currUserInfo.userId);
  const [first] = others;
  return leadToChat(async (isWanted, opening) => {
    const isAllowed = others.length > 1 ? canCreateGroupWith(others) : !first || canOpenChatWith(first);
    if (!(await isAllowed) || !isWanted()) return false;
    return asPartOf(opening, () => openWith(others.map(({ userId }) => userId)));
  });
}
