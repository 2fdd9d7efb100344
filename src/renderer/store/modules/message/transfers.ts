/*
 * Keeps one table of running file transfers and turns the engine's pushes into changes of it. A
 * push looks up its task, replaces it with an updated copy or ends it, and the outcome of a
 * download or a check is then written to the messages that wait for the file. Downloads begun here
 * carry a serial number that must be handed back to end them, while downloads of other windows are
 * only watched. Uploads share one interval that moves their bars until real progress arrives.
 */
import { computed, shallowReactive } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { Pushes } from "../../../../bridge/pushes.ts";
import { byId } from "../../../../common/byId.ts";
import {
  CHECKED_FILE,
  FileStatus,
  FileVerdict,
  MessageSource,
  TransferFailure,
} from "../../../../common/codes/message.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { Event } from "../../../lib/event.ts";
import { pauseInWriting } from "../../../lib/keyboard.ts";
import { getErrMsgByErrCode } from "../../../lib/message/fileTexts.ts";
import { isFileMsg, type SomeMessage } from "../../../lib/message/kinds.ts";
import { getMsgUniqid } from "../../../lib/message/records.ts";
import {
  percentOf,
  type Reported,
  toTenths,
  withCheck,
  withPacking,
  withProgress,
} from "../../../lib/message/transferProgress.ts";
import {
  createFileLoad,
  type FileLoad,
  getMessageTag,
  getTaskKeyFromQueue,
  joinTasks,
  listsBeside,
  type TransferKind,
  withoutScene,
} from "../../../lib/message/transferTasks.ts";
import { fileIdOf, ipcGetCachedFile } from "../../../lib/messageAccess/files.ts";
import { noteHeldBack } from "../../../lib/messageAccess/heldBackFiles.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { getSwitch } from "../../../lib/switches.ts";
import type { MessageState } from "./state.ts";
import type { UpdateActions } from "./updates.ts";

export type TransferActions = ReturnType<typeof transferActions>;

/** The engine tells the end of a download slightly before the file has its final place. */
const SETTLED_AFTER_MS = 400;
/**
 * Until the engine reports the first bytes, the progress of an upload grows slowly by itself, because the start can
 * take a while.
 */
const CREEPING = { everyMs: 1100, by: 0.1 };
/**
 * In percent. Once a bar is above this, the next report ends the creeping even if the reported
 * share is lower than the bar.
 */
const FAR_ENOUGH = 10;

/**
 * The transfers that are running, one task for each file. A card follows only its own task, so that a progress push
 * redraws one card.
 */
export function transferActions(
  state: Pick<MessageState, "currentConversationId">,
  { updateShown, updateMsgKvsBroadcast }: Pick<UpdateActions, "updateShown" | "updateMsgKvsBroadcast">,
) {
  // Only the entries are reactive, not the fields inside a task. A change must therefore put a new
  // object under the key; setting a field in place would redraw nothing.
  const tasks = shallowReactive<Record<string, FileLoad>>(byId());
  // Message ids of uploads whose bars still move by themselves. `creep` and `endUpload` use these
  // ids directly as keys of `tasks`, so the key of an upload has to be its message id.
  const creeping = new Set<string>();
  let clock: ReturnType<typeof setInterval> | undefined;
  // Holds the last known answer of the switch, which is asked for again at the start of each
  // download.
  let isChecked = false;

  const find = (message: SomeMessage, kind?: TransferKind): FileLoad | undefined =>
    tasks[getTaskKeyFromQueue(message, kind)];
  // Overwrites whatever is under the key. To let a second message join a running download, use the
  // "add" operation instead.
  const keep = (task: FileLoad) => {
    tasks[getTaskKeyFromQueue(task.message, task.type)] = task;
  };

  /** "removeScene": the list that began the task no longer shows the transfer for the task's message. */
  function UPDATE_FILE_MESSAGE_TO_QUEUE({
    operation,
    task,
  }: {
    operation: "add" | "removeScene" | "delete";
    task: FileLoad;
  }): void {
    const key = getTaskKeyFromQueue(task.message, task.type);
    const running = tasks[key];
    // Just the first source counts for "removeScene", so a caller that takes out several lists
    // needs one call for each.
    const [source] = task.sources;
    if (operation === "delete") delete tasks[key];
    // A second message with the same file joins the running task, so its messages are marked
    // together when the download ends.
    if (operation === "add") tasks[key] = running ? joinTasks(running, task) : task;
    if (operation === "removeScene" && running && source !== undefined) {
      tasks[key] = withoutScene(running, source, task.message);
    }
  }

  /** Changes the message in every list that shows the transfer, in every window. */
  function mark(task: FileLoad, kvs: Partial<PageMessage>): void {
    for (const [tag, message] of Object.entries(task.messageTags)) {
      const { messageId, conversationId, uniqid = getMsgUniqid(message) } = message;
      // The tag contains the number of its list. `exec` gives an array, which `Number` reads
      // through its text: a match of "12" becomes 12.
      const source = Number(/\d+/.exec(tag)) as MessageSource;
      updateMsgKvsBroadcast({ uniqid, fileId: fileIdOf(message), messageId, conversationId, source, kvs });
    }
  }

  // Downloads

  /** Answers the task's number, which names it when it ends. */
  function beginDownload(message: PageMessage, source: MessageSource): number {
    const task = createFileLoad(message, source, FileStatus.downloading);
    UPDATE_FILE_MESSAGE_TO_QUEUE({ operation: "add", task });
    // An error text from an earlier attempt is cleared along with the new status.
    updateShown({ message, source }, { fileStatus: FileStatus.downloading, msgErrorStr: "" });
    // The number is read back from the queue, because after joining, the queued task and not the
    // new one is what `endDownload` will compare with.
    return find(message)?.serial ?? task.serial;
  }

  /** Ends a task once, and tells all who wait for it. */
  function endDownload(
    message: SomeMessage,
    serial: number | undefined,
    { fileLocalPath, code }: { fileLocalPath: string; code: number },
  ): void {
    const task = find(message);
    // The end can be told twice, by the engine's answer and by a push. The first call deletes the
    // task, so the second finds none, or finds a newer download with another number, and changes
    // nothing.
    if (!task || task.serial !== serial) return;
    UPDATE_FILE_MESSAGE_TO_QUEUE({ operation: "delete", task });
    // The window that began the download marks the messages and broadcasts that. Here the bar just
    // disappears.
    if (task.isWatched) return;
    // A path wins over a cancellation: if the file arrived before the engine could stop, the
    // message shows it as downloaded.
    if (fileLocalPath) mark(task, { fileStatus: FileStatus.downloadSuccess, fileLocalPath, msgErrorStr: "" });
    else if (code === TransferFailure.cancelled || task.fileStatus === FileStatus.downloadCancel) {
      mark(task, { fileStatus: FileStatus.downloadCancel });
    } else {
      const msgErrorStr = getErrMsgByErrCode(code, false);
      mark(task, {
        fileStatus: FileStatus.downloadFailed,
        msgErrorStr,
        isFileExpired: code === TransferFailure.expired,
      });
    }
  }

  /**
   * Answers whether the engine has to stop. It must go on for other messages with the same file, and for lists that do
   * not show the same messages.
   */
  function cancelDownload(message: PageMessage, source: MessageSource): boolean {
    const task = find(message);
    // The lists that show the same messages as `source`, as far as this message waits in them for
    // the file.
    const lists = task ? listsBeside(source).filter((list) => getMessageTag(list, message) in task.messageTags) : [];
    // If these lists hold all the tags, nobody else waits. With two messages in one list there are
    // 2 tags against 1, so the download goes on; after the first has left it is 1 against 1, and
    // the engine has to stop. Without a task the answer is also to stop.
    if (!task || Object.keys(task.messageTags).length <= lists.length) {
      // The task stays until the engine answers. Its status lets `endDownload` tell a cancellation
      // from a failure, even when the code does not say so.
      if (task) keep({ ...task, fileStatus: FileStatus.downloadCancel });
      return true;
    }
    for (const list of lists) {
      const own = createFileLoad(message, list, FileStatus.downloadCancel);
      UPDATE_FILE_MESSAGE_TO_QUEUE({ operation: "removeScene", task: own });
      // `mark` would be wrong here, because it changes every message of the task, including those
      // that still wait.
      updateShown({ message, source: list }, { fileStatus: FileStatus.downloadCancel });
    }
    return false;
  }

  /** Shows a download that another window has begun. */
  function watch(report: Reported): void {
    // A task that is already known, whether begun here or watched, is left alone, so this can be
    // called for each push.
    if (!report.messageId || !report.fileId || find(report as SomeMessage)) return;
    const message = report as Pick<PageMessage, "messageId" | "fileId"> as PageMessage;
    keep({ ...createFileLoad(message, MessageSource.main, FileStatus.downloading), isWatched: true });
  }

  // A hidden window gets no pushes, so it would miss the end of these downloads.
  globalThis.document?.addEventListener("visibilitychange", () => {
    // Runs on hiding and on showing alike. Downloads begun here stay, and a watched one that is
    // still running returns with its next progress push.
    for (const [key, { isWatched }] of Object.entries(tasks)) if (isWatched) delete tasks[key];
  });

  async function settle(report: Pick<Reported, "messageId" | "fileId" | "isSuccess">): Promise<void> {
    // The number is taken before the wait. If the same file is downloaded anew in the meantime,
    // the numbers differ and the new task is not ended by the old push.
    const serial = find(report as SomeMessage)?.serial;
    if (serial === undefined) return;
    await new Promise((resolve) => setTimeout(resolve, SETTLED_AFTER_MS));
    // A failed download has no path, which sends `endDownload` to its cancelled or failed branch.
    const fileLocalPath = report.isSuccess ? await ipcGetCachedFile(report.fileId ?? "") : "";
    endDownload(report as SomeMessage, serial, { fileLocalPath, code: 0 });
  }

  // Uploads

  function beginUpload(message: PageMessage): void {
    keep(createFileLoad(message, MessageSource.main, FileStatus.uploading, "upload"));
    creeping.add(message.messageId);
    // One interval serves all uploads; a later one joins the running beat.
    clock ??= setInterval(creep, CREEPING.everyMs);
  }

  function creep(): void {
    for (const id of creeping) {
      const task = tasks[id];
      // Rounding to tenths keeps binary fractions out of the bar: 0.1 + 0.2 would otherwise give
      // 0.30000000000000004.
      if (task) tasks[id] = { ...task, persent: toTenths(task.persent + CREEPING.by) };
      else creeping.delete(id);
    }
    if (creeping.size === 0) stopClock();
  }

  function stopCreeping(id: string): void {
    creeping.delete(id);
    if (creeping.size === 0) stopClock();
  }

  function stopClock(): void {
    clearInterval(clock);
    // Needed because `beginUpload` starts an interval only while this is undefined. Otherwise no
    // later upload would creep.
    clock = undefined;
  }

  function endUpload({ messageId }: { messageId: MessageId | "" }): void {
    // Also called for messages that are not files. Nothing is stored under their ids, so both
    // steps do nothing.
    stopCreeping(messageId);
    delete tasks[messageId];
  }

  /** The chat or this window may have been opened while the upload was running. */
  function joinUpload({ messageId, isP2p }: Reported, type: "upload" | "compress"): void {
    const conversationId = state.currentConversationId;
    // Only a message of the open conversation that is in the cache can be joined. If it is not
    // there, nothing is shown and the next push tries again.
    const message =
      conversationId && messageId && message_cache.getMessage(getMsgUniqid({ conversationId, messageId }));
    const status = type === "upload" ? FileStatus.uploading : FileStatus.compressProgress;
    // The task starts without the numbers of this report; the next one brings them. It does not
    // creep, as real progress is already being reported.
    if (message) keep(createFileLoad(message, MessageSource.main, status, type, isP2p));
  }

  function showUploadProgress(task: FileLoad, report: Reported): void {
    // A report normally counts only if it is higher than the bar. Transfers with a P2P part are
    // exempt and may also move it down.
    const isAhead = percentOf(report) > task.persent || task.isP2p || task.preP2pPersent > 0;
    // At 0.5 a report of 0.4 percent changes nothing and the creeping goes on. At 10.1 a report of
    // 9 percent ends the creeping, but the bar stays at 10.1. A report of 30 percent does both: it
    // ends the creeping and is shown.
    if (isAhead || task.persent > FAR_ENOUGH) stopCreeping(task.message.messageId);
    if (isAhead) keep(withProgress(task, report));
  }

  // The safety check

  function handleCheckResult(found: Pushes["file/fileCheckState"]): void {
    const { messageId, isSend, virusState, dlpState } = found;
    // While sending, the id of the message is the key. A download is stored by its file, so its
    // task is found through the messages that wait for it.
    const task = isSend === 0 ? tasks[messageId] : Object.values(tasks).find((task) => isCheckedAs(task, messageId));
    if (!task) return;
    const isRunning = virusState === FileVerdict.running && dlpState === FileVerdict.running;
    if (isRunning) {
      // Otherwise the next step of the clock would move the bar away from the value set for the
      // check.
      stopCreeping(messageId);
      keep(withCheck(task));
    }
    // A message that is blocked while it is sent comes back as failed, with all findings.
    else if (isSend !== 0) {
      if (!task.isWatched) conclude(task, found);
      // Success here means that the download is complete, whatever the check found. It fetches the
      // path and ends the task, which the finished push leaves to this place for checked files.
      settle({ messageId, fileId: fileIdOf(task.message), isSuccess: true });
    }
  }

  function conclude(task: FileLoad, found: Pushes["file/fileCheckState"]): void {
    const { messageId, virusState, virusInfo, dlpState, dlpInfo } = found;
    // Blocked is looked for first, so it outweighs a warning from the other check. With states 1
    // and 3, where 3 is one of the two, the type is 3 and the text comes from the check that gave
    // it; if both gave it, the virus text is used.
    const type = [FileVerdict.blocked, FileVerdict.warning].find((state) => [virusState, dlpState].includes(state));
    if (type) {
      mark(task, {
        checkFileResultType: type,
        checkFileResultInfo: virusState === type ? virusInfo : dlpInfo,
        checkFileResultDetail: { virusState, virusInfo, dlpState, dlpInfo },
      });
      noteHeldBack(fileIdOf(task.message));
      tellSoon("downloadMessageCheckFileResult", messageId);
    } else if (Math.max(virusState, dlpState) > FileVerdict.warning) mark(task, { checkFileFailed: true });
  }

  function handleTransferPush({ eventName, eventData }: AnyPush): void {
    switch (eventName) {
      case "message/sending":
        for (const message of eventData.messages) if (isFileMsg(message)) beginUpload(message);
        break;
      case "message/sendEnd":
        for (const message of eventData.messages) endUpload(message);
        break;
      case "message/sendFailed":
        for (const message of eventData.messages) {
          endUpload(message);
          if (message.checkFileResultType) tellSoon("sendMessageCheckFileResult", message.messageId);
        }
        break;
      case "file/onDownloadStart":
        watch(eventData);
        // The answer comes later. Progress pushes that arrive before it still use the previous
        // value.
        getSwitch(FeatureSwitchKey.isOpenFileCheck).then((isOn) => {
          isChecked = isOn === true;
        });
        break;
      case "file/onDownloadProgress": {
        // Repeated here because the window may have been opened or hidden after the start, and
        // then has no task for this download.
        watch(eventData);
        const task = find(eventData as SomeMessage);
        if (task) keep(withProgress(task, eventData, { isChecked }));
        break;
      }
      case "file/onDownloadFinished":
        // With the check switched on, a file whose id contains `CHECKED_FILE` is not finished yet.
        // `handleCheckResult` ends it after the verdict.
        if (!isChecked || !eventData.fileId.includes(CHECKED_FILE)) settle(eventData);
        break;
      case "file/fileCheckState":
        handleCheckResult(eventData);
        break;
      case "file/onCompressStart":
        // Packing reports its own progress, which the creeping must not move.
        stopCreeping(eventData.messageId);
        joinUpload(eventData, "compress");
        break;
      case "file/onCompressProgress": {
        const task = find(eventData as SomeMessage);
        if (task) keep(withPacking(task, eventData));
        else joinUpload(eventData, "compress");
        break;
      }
      case "file/onCompressFinished":
        delete tasks[getTaskKeyFromQueue(eventData as SomeMessage)];
        break;
      case "file/onUploadStart": {
        const task = find(eventData as SomeMessage, "upload");
        if (task) keep(withProgress(task, eventData, { isStart: true }));
        else joinUpload(eventData, "upload");
        break;
      }
      case "file/onUploadProgress": {
        const task = find(eventData as SomeMessage, "upload");
        if (task) showUploadProgress(task, eventData);
        else joinUpload(eventData, "upload");
        break;
      }
      case "file/onUploadFinished":
        endUpload(eventData);
        break;
    }
  }

  function forgetTransfers(): void {
    // The entries are deleted one by one because the computed queue hands out this very object. A
    // new object would leave its readers with the old one. A `settle` that is still waiting then
    // finds no task and does nothing.
    for (const key of Object.keys(tasks)) delete tasks[key];
    creeping.clear();
    stopClock();
  }

  return {
    fileMessagePretreatmentQueue: computed(() => tasks),
    findInFileMsgRetreatmentQueue: find,
    UPDATE_FILE_MESSAGE_TO_QUEUE,
    beginDownload,
    endDownload,
    cancelDownload,
    handleTransferPush,
    forgetTransfers,
  };
}

/** Runs after the message shows what was found. People are asked then, and what they write on would be lost meanwhile. */
function tellSoon(name: "sendMessageCheckFileResult" | "downloadMessageCheckFileResult", id: MessageId): void {
  // The wait is as long as the one in `settle`, and the event follows only after a pause in
  // writing, so listeners must expect it some time after the push.
  setTimeout(async () => {
    await pauseInWriting();
    Event.$emit(name, id);
  }, SETTLED_AFTER_MS);
}

/**
 * A message can be checked under another id than its own. If it has "3" as `fileCheckMesasgeId`
 * and "7" as `messageId`, only "3" matches; without the field its own id counts.
 */
const isCheckedAs = ({ messageTags }: FileLoad, id: MessageId): boolean =>
  Object.values(messageTags).some(({ messageId, fileCheckMesasgeId = messageId }) => fileCheckMesasgeId === id);
