import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { FavoriteMessage, PageFile, PageMessage, SearchTags } from "../../../../bridge/pageMessage.ts";
import { isCaboraFileMsg, isFileMsg, isImageMsg, isNotaroMsg, isVideoMsg } from "../../../lib/message/kinds.ts";

/** What a history shows of one conversation. */
export interface HistoryMapEntry {
  conversation?: ConversationRecord;
  messages?: PageMessage[];
  searchMessages?: PageMessage[];
  /** These two have the newest first. */
  fileMessages?: PageFile[];
  imageAndVideo?: PageFile[];
  /** How many of the conversation's files, and of its pictures and videos, have been read. */
  lastIndex?: number;
  lastIndexImg?: number;
}

type ByConversation<Value> = Readonly<Partial<Record<ConversationId, Value>>>;

/** The lists of messages beside the open conversation. They hold full records, which are replaced, never changed. */
export interface HistoryState {
  /** Of the history window. */
  historyMessagesMap: ByConversation<HistoryMapEntry>;
  /** Of the bar beside a chat. */
  sideHistoryMessagesMap: ByConversation<HistoryMapEntry>;
  selectedHistoryConversation: ConversationRecord | undefined;
  conversationFiles: ByConversation<{ files: PageFile[]; lastUpdateKey: string }>;
  conversationImgAndVideoes: ByConversation<PageFile[]>;
  searchedMessages: ByConversation<{ messages: PageMessage[]; tag?: SearchTags }>;
  favoriteData: { favoriteMessages: FavoriteMessage[]; searchFavoriteMessages: FavoriteMessage[] };
  /** What can be shown to new members. */
  shareHistoryMessages: PageMessage[];
}

export const noHistory = (): HistoryState => ({
  historyMessagesMap: {},
  sideHistoryMessagesMap: {},
  selectedHistoryConversation: undefined,
  conversationFiles: {},
  conversationImgAndVideoes: {},
  searchedMessages: {},
  favoriteData: { favoriteMessages: [], searchFavoriteMessages: [] },
  shareHistoryMessages: [],
});

type Page = HistoryMapEntry & { event?: undefined; needClear?: boolean };
type News = { event: "didRevoked" | "update"; message: PageMessage };
type HistoryData = { conversation: ConversationRecord; isSideHistory?: boolean } & (Page | News);

export function historyMutations(state: HistoryState) {
  function SET_HISTORY_CONVERSATION_DATA({ isSideHistory, ...data }: HistoryData): void {
    const map = isSideHistory ? "sideHistoryMessagesMap" : "historyMessagesMap";
    const id = data.conversation.conversationId;
    const entry = state[map][id] ?? {};
    state.selectedHistoryConversation = data.conversation;
    state[map] = { ...state[map], [id]: data.event ? withNews(entry, data) : withPage(entry, data) };
  }

  function CLEAR_HISTORY_HISTORY_CONVERSATION({ conversationId: id }: { conversationId: ConversationId }): void {
    const empty = { messages: [], searchMessages: [], fileMessages: [], imageAndVideo: [] };
    for (const map of ["sideHistoryMessagesMap", "historyMessagesMap"] as const) {
      if (state[map][id]) state[map] = { ...state[map], [id]: { ...state[map][id], ...empty } };
    }
    const search = state.searchedMessages[id];
    if (search) state.searchedMessages = { ...state.searchedMessages, [id]: { ...search, messages: [] } };
  }

  return {
    SET_HISTORY_CONVERSATION_DATA,
    CLEAR_HISTORY_HISTORY_CONVERSATION,

    SET_CONV_ALL_FILES(given: { conversationId: ConversationId; files: PageFile[]; lastUpdateKey: string }): void {
      const { conversationId, ...files } = given;
      state.conversationFiles = { ...state.conversationFiles, [conversationId]: files };
    },

    /** A list of the same length is taken for the same list, and keeps what has been learnt about its pictures. */
    SET_CONV_ALL_IMGANDVIDEOES(given: { conversationId: ConversationId; imageAndVideo: PageFile[]; force?: boolean }) {
      const { conversationId: id, imageAndVideo, force } = given;
      if (!force && state.conversationImgAndVideoes[id]?.length === imageAndVideo.length) return;
      state.conversationImgAndVideoes = { ...state.conversationImgAndVideoes, [id]: imageAndVideo };
    },

    UPDATE_SEARCHED_MESSAGES(given: { conversationId: ConversationId; messages: PageMessage[]; tag?: SearchTags }) {
      const { conversationId, ...search } = given;
      state.searchedMessages = { ...state.searchedMessages, [conversationId]: search };
    },

    SET_SHARE_HISTORY_MESSAGES({ conversationMessages }: { conversationMessages: PageMessage[] }): void {
      state.shareHistoryMessages = conversationMessages;
    },

    /** `isChecked` is how the message was when it was clicked. */
    SET_SHARE_HISTORY_MSG_CHECKED({ messageId, isChecked }: { messageId: MessageId; isChecked?: boolean }): void {
      state.shareHistoryMessages = state.shareHistoryMessages.map((message) =>
        message.messageId === messageId ? { ...message, isChecked: !isChecked } : message,
      );
    },

    CLEAR_SHARE_HISTORY_MSG_CHECKED(): void {
      state.shareHistoryMessages = state.shareHistoryMessages.map((message) => ({ ...message, isChecked: false }));
    },
  };
}

function withPage(entry: HistoryMapEntry, page: Page): HistoryMapEntry {
  const { conversation, messages, searchMessages, fileMessages, imageAndVideo, needClear } = page;
  const { lastIndex = -1, lastIndexImg = -1 } = page;
  return {
    ...entry,
    conversation,
    ...(messages && { messages }),
    ...(searchMessages && { searchMessages }),
    ...(fileMessages && { fileMessages: joinFiles(needClear ? [] : entry.fileMessages, fileMessages) }),
    ...(imageAndVideo && { imageAndVideo: joinFiles(needClear ? [] : entry.imageAndVideo, imageAndVideo) }),
    ...(lastIndex > -1 && { lastIndex }),
    ...(lastIndexImg > -1 && { lastIndexImg }),
  };
}

/** One message may hold several files. */
function joinFiles(listed: PageFile[] = [], page: PageFile[]): PageFile[] {
  const files = new Map<string, PageFile>();
  for (const file of [...listed, ...page]) {
    const key = JSON.stringify([file.messageId, file.notaro ? file.notaro.documentId : file.fileId]);
    if (!files.has(key)) files.set(key, file);
  }
  return [...files.values()];
}

function withNews(entry: HistoryMapEntry, { event, message }: News): HistoryMapEntry {
  const { messages = [], fileMessages = [], imageAndVideo = [], lastIndex = 0, lastIndexImg = 0 } = entry;
  const isMeant = ({ messageId }: PageFile) => messageId === message.messageId;
  const replaced = <Entry extends PageFile>(list: Entry[]) => list.map((old) => (isMeant(old) ? { ...message } : old));
  const renewed = (list: PageFile[], belongsThere: boolean): PageFile[] => {
    if (event === "didRevoked") return list.filter((old) => !isMeant(old));
    return belongsThere && !list.some(isMeant) ? [{ ...message }, ...list] : replaced(list);
  };
  const files = renewed(fileMessages, isFileMsg(message) || isCaboraFileMsg(message) || isNotaroMsg(message));
  const pictures = renewed(imageAndVideo, isImageMsg(message) || isVideoMsg(message));
  return {
    ...entry,
    messages: messages.some(isMeant) ? replaced(messages) : [...messages, { ...message }],
    fileMessages: files,
    imageAndVideo: pictures,
    lastIndex: lastIndex + files.length - fileMessages.length,
    lastIndexImg: lastIndexImg + pictures.length - imageAndVideo.length,
  };
}
