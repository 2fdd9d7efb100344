import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { APP_FOLDER, EXTERNAL_FOLDER } from "../../../../common/conversationKind.ts";
import { ipcGetConversationById, ipcGetConversationsByIds } from "../../../lib/conversation/requests.ts";
import { isAppConversation, isOutterConv } from "../../../lib/conversation/rules.ts";
import { needClearAllRedPoint } from "../../../lib/conversation/unread.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { error } from "../../../lib/log.ts";
import { checkAuthorized } from "../../../lib/permission/cloud.ts";
import { CODE } from "../../../lib/permission/constant.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { type ListMutations, listOf } from "./lists.ts";
import type { PushOrder } from "./pushOrder.ts";
import type { ListName, MessageState } from "./state.ts";

const FILTERS = { conversations: "allActive", outerconvs: "outerActive", hiddenAppConvs: "hiddenApp" } as const;
const FOLDERS = [APP_FOLDER, EXTERNAL_FOLDER];
/** For this long the marks in a folder stay in sight before they are removed. */
const MARKS_STAY_MS = 100;

/** Reads the lists of conversations and keeps them up to date. */
export function loadingActions(state: MessageState, lists: ListMutations, pushes: PushOrder) {
  /** Resolves when the main list is there. The folders are read afterwards. */
  async function getConversations(): Promise<void> {
    state.listReading = "running";
    if (await load("conversations")) fillFolders(FOLDERS);
  }

  function fillFolders(folders: ConversationId[]): void {
    for (const folder of folders.filter(lists.entryOf)) {
      if (folder === APP_FOLDER) fetchHiddenAppConversations();
      else loadAuthorized();
    }
  }

  async function loadAuthorized(): Promise<void> {
    if ((await checkAuthorized()) === CODE.success) await fetchOuterConversations();
  }

  const fetchHiddenAppConversations = () => load("hiddenAppConvs");
  const fetchOuterConversations = () => load("outerconvs");

  /** Answers whether the list was read. If not, the old list stays. */
  async function load(name: ListName): Promise<boolean> {
    const { isSessionOver, isPushedSince } = pushes.beforeQuestion();
    const { code, data } = await requestInTime("conversation/getConversations", { filterType: FILTERS[name] });
    if (isSessionOver()) return false;
    if (code !== 0) {
      error(`[getConversations] ${FILTERS[name]}: ${code}`);
      if (name === "conversations") state.listReading = "failed";
      return false;
    }
    if (name === "conversations") state.listReading = "done";
    const answered = data.conversations.filter((record) => listOf(record) === name);
    // Without the cloud service the engine lists none: the old list stays.
    if (name === "outerconvs" && answered.length === 0) return true;
    const pushed = state[name].flatMap(({ conversationId: id }) => (isPushedSince(id) ? recordOf(id) : []));
    const current = answered.filter(({ conversationId }) => !isPushedSince(conversationId));
    lists.SET_CONVERSATIONS({ conversationKey: name, conversations: [...current, ...pushed] });
    return true;
  }

  /** Applications may have been switched off, or moved into the folder. */
  async function updateAppConversationStatus(): Promise<void> {
    const { isSessionOver, isPushedSince } = pushes.beforeQuestion();
    const apps = [...state.hiddenAppConvs, ...state.conversations].filter(isAppConversation);
    const records = await ipcGetConversationsByIds(apps.map(({ conversationId }) => conversationId));
    if (isSessionOver()) return;
    lists.UPDATE_CONVERSATIONS({ conversations: records.filter((record) => !isPushedSince(record.conversationId)) });
  }

  /** The newest record that is known afterwards, or nothing when there is no such conversation. */
  async function refreshConversationById(id: ConversationId): Promise<ConversationRecord | undefined> {
    const { isSessionOver, isPushedSince } = pushes.beforeQuestion();
    const record = await ipcGetConversationById(id);
    if (!record || isSessionOver()) return undefined;
    if (!isPushedSince(id) || !lists.entryOf(id)) lists.ADD_OR_UPDATE_CONVERSATION(record);
    return conversation_cache.getConv(id);
  }

  async function updateOuterConvLastMessage(): Promise<void> {
    if (lists.entryOf(EXTERNAL_FOLDER)) await refreshConversationById(EXTERNAL_FOLDER);
  }

  /** Handles conversations that the engine has pushed. */
  function conversationUpdate(conversations: ConversationRecord[]): void {
    for (const { conversationId } of conversations) pushes.note(conversationId);
    const absent = FOLDERS.filter((folder) => !lists.entryOf(folder));
    lists.UPDATE_CONVERSATIONS({ conversations });
    // A folder that appears again holds more than the conversation that has brought it back.
    if (state.listReading === "done") fillFolders(absent);
    if (state.currentLevel.chat === 1) conversations.forEach(clearFolderConvRedTips);
  }

  return {
    getConversations,
    fetchHiddenAppConversations,
    fetchOuterConversations,
    updateAppConversationStatus,
    refreshConversationById,
    updateOuterConvLastMessage,
    conversationUpdate,
    clearFolderConvRedTips,
  };
}

function recordOf(id: ConversationId): ConversationRecord[] {
  const record = conversation_cache.getConv(id);
  return record ? [record] : [];
}

/** Removes the marks of a folder that somebody opens. */
function clearFolderConvRedTips(folder: ConversationRecord | undefined): void {
  if (!folder || !isOutterConv(folder) || !needClearAllRedPoint(folder)) return;
  const { conversationId } = folder;
  setTimeout(() => request("conversation/clearConfirmInviteMessageCount", { conversationId }), MARKS_STAY_MS);
}
