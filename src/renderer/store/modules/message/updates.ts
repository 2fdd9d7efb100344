import { watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { broadcast } from "../../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../../bridge/message.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { MsgKvsUpdate, PageFile, PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { crosssNetworkManager } from "../../../lib/crossNetwork.ts";
import { Event } from "../../../lib/event.ts";
import { getMsgUniqid } from "../../../lib/message/records.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { type Rewrite, rewriteLists } from "./historyLists.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { MessageState } from "./state.ts";

/** An update whose message is not in its list yet. */
export interface RetryTask {
  task: MsgKvsUpdate;
  retryCount: number;
}

export type UpdateActions = ReturnType<typeof updateActions>;

const MOST_RETRIES = 2;
const RETRY_AFTER_MS = 1000;
const SOURCES: readonly unknown[] = Object.values(MessageSource);

/** Applies later changes of messages to all lists that show them. */
export function updateActions(state: MessageState, messages: Pick<OpenMessages, "UPDATE_MSG_KVS" | "inTurn">) {
  let retry: ReturnType<typeof setTimeout> | undefined;

  function beforeUpdateMsgKvs(given: MsgKvsUpdate | readonly MsgKvsUpdate[]): void {
    const { main = [], forward, other } = Object.groupBy([given].flat(), shownBy);
    updateOpen(main);
    if (forward) Event.$emit("updateForwardMessageFile", forward);
    if (other) feed(other);
  }

  /** Changes a message in the list that shows it. */
  function updateShown(
    { message, source }: { message: PageMessage; source?: MessageSource },
    kvs: Partial<PageMessage>,
  ) {
    const { uniqid, messageId, conversationId } = message;
    beforeUpdateMsgKvs({ uniqid, messageId, conversationId, source, kvs });
  }

  /** The message may be in a page or a push that has not been applied yet. */
  function updateOpen(given: MsgKvsUpdate[]): void {
    const updates = given.map((update) => ({ uniqid: uniqidOf(update), kvs: update.kvs }));
    messages.UPDATE_MSG_KVS(updates);
    const early = updates.filter(({ uniqid }) => !message_cache.hasMessage(uniqid));
    if (early.length > 0) messages.inTurn(() => messages.UPDATE_MSG_KVS(early));
  }

  /** Updates that have waited are applied first: they are older, and must not undo newer ones. */
  function feed(updates: MsgKvsUpdate[]): void {
    const waiting = state.retryTaskMap.map(({ task, retryCount }) => ({ task, retryCount: retryCount + 1 }));
    const tasks = [...waiting, ...updates.map((task) => ({ task, retryCount: 0 }))];
    state.retryTaskMap = [];
    const left = tasks.filter(({ task }) => !rewriteLists(state, merging(task), task.source));
    state.retryTaskMap = left.filter(({ retryCount }) => retryCount <= MOST_RETRIES);
    clearTimeout(retry);
    if (state.retryTaskMap.length > 0) retry = setTimeout(consumeRetryTask, RETRY_AFTER_MS);
  }

  function consumeRetryTask(): void {
    if (state.retryTaskMap.length > 0) feed([]);
  }

  /** Changes the message in every list of every window. */
  function updateMsgKvsBroadcast(update: MsgKvsUpdate): void {
    if (!update.isWatcher) {
      broadcast({ eventName: "renderSync/updateMsgKvsBroadcast", eventData: update, pushSeq: Date.now() });
    }
    updateOpen([update]);
    // A forwarded record is shown in a window of its own, whichever list the change comes from.
    if (update.isWatcher || update.source === MessageSource.forward) Event.$emit("updateForwardMessageFile", update);
    const { uniqid, messageId, fileId, kvs } = update;
    const isMeant = (entry: PageFile) =>
      isSame(entry.uniqid, uniqid) || isSame(entry.messageId, messageId) || isSame(entry.fileId, fileId);
    rewriteLists(state, (entry) => (isMeant(entry) ? { ...entry, ...kvs } : entry));
  }

  /** Favourites are not removed: they are copies. */
  function removeFromHistories(ids: MessageId[]): void {
    rewriteLists(state, (entry) => (ids.includes(entry.messageId) && !("collectionId" in entry) ? undefined : entry));
  }

  /** Applies the decision about an application. The open conversation gets it by another push. */
  function decideInHistories(messages: MessageRecord[]): void {
    const changes = new Map(messages.map((message) => [message.messageId, message]));
    rewriteLists(state, (entry) => {
      const changed = changes.get(entry.messageId);
      if (changed && "applyState" in changed) return { ...entry, applyState: changed.applyState };
      if (changed && "meetingStatus" in changed) return { ...entry, meetingStatus: changed.meetingStatus };
      if (changed && "state" in changed) return { ...entry, state: changed.state };
      return changed ? { ...entry, flag: changed.flag } : entry; // an invitation was confirmed
    });
  }

  /** The marks that limit messages in this network are made again when its rules change. */
  watch(crosssNetworkManager.version, () => {
    const updates = message_cache.getAllcurrentMessages().flatMap((message) => {
      const isNetworkLimited = crosssNetworkManager.markOf(message);
      const uniqid = getMsgUniqid(message);
      return isNetworkLimited === message.isNetworkLimited ? [] : { uniqid, kvs: { isNetworkLimited } };
    });
    messages.UPDATE_MSG_KVS(updates);
    rewriteLists(state, (entry) => {
      const isNetworkLimited = crosssNetworkManager.markOf(entry);
      return isNetworkLimited === entry.isNetworkLimited ? entry : { ...entry, isNetworkLimited };
    });
  });

  function handleUpdatePush({ eventName, eventData }: AnyPush): void {
    if (eventName === "renderSync/updateMsgKvsBroadcast") updateMsgKvsBroadcast({ ...eventData, isWatcher: true });
    if (eventName === "message/approvedPermission") decideInHistories(eventData.messages);
    if (eventName === "conversation/sysMessageUpdate") decideInHistories([eventData]);
    if (eventName === "message/didDelete") removeFromHistories(eventData.messageIds);
  }

  return {
    beforeUpdateMsgKvs,
    updateShown,
    consumeRetryTask,
    updateMsgKvsBroadcast,
    handleUpdatePush,
  };
}

/** Updates come from other windows too. An unknown source stands for the open conversation. */
function shownBy({ source }: MsgKvsUpdate): "main" | "forward" | "other" {
  if (source === MessageSource.main || !SOURCES.includes(source)) return "main";
  return source === MessageSource.forward ? "forward" : "other";
}

function uniqidOf({ uniqid, conversationId, messageId }: MsgKvsUpdate): string {
  return uniqid ?? (conversationId && messageId ? getMsgUniqid({ conversationId, messageId }) : "");
}

function merging({ uniqid, messageId, kvs }: MsgKvsUpdate): Rewrite {
  const isMeant = (entry: PageFile) => (uniqid ? entry.uniqid === uniqid : entry.messageId === messageId);
  return (entry) => (isMeant(entry) ? { ...entry, ...kvs } : entry);
}

const isSame = (own: unknown, wanted: string | undefined) => Boolean(wanted) && own === wanted;
