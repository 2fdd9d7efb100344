/*
 * Drives the message store through the pushes an engine would send and checks what the file
 * transfers make of them. The bridge is mocked and the clock is fake, so each test sends its
 * pushes, moves time on by hand and then reads two places: the task in the transfer queue and the
 * message in `message_cache`. The cases follow an upload, a download shared by two messages, a
 * download begun by another window, and a safety check.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../../bridge/message.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { Pushes } from "../../../../bridge/pushes.ts";
import { type EngineAnswer, engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { corpConfig } from "../../../lib/corpConfig.ts";
import { Event } from "../../../lib/event.ts";
import { needShowDownloadProgress } from "../../../lib/message/transferTasks.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { useMessage } from "../Message.ts";

// Vitest lifts this call above the imports, so the store already gets the mocked bridge, and
// `request` records the commands sent to the engine.
vi.mock("../../../../bridge/ipcBridge.ts");

const conversationId = "R:1" as ConversationId;
/**
 * Each message made here has the same `fileId`, so two of them with different ids share one
 * download task.
 */
const file = (id: string): PageMessage =>
  ({ conversationId, messageId: id, contentType: 3, fileId: "f", name: "a.txt", size: 1000 }) as PageMessage;
const push = <Name extends keyof Pushes>(eventName: Name, eventData: Partial<Pushes[Name]>) =>
  useMessage().handlePush({ eventName, eventData, pushSeq: 1 } as AnyPush);
/**
 * With a total of 1000, `current` divided by ten is the percentage: 300 gives 30.
 */
const progress = (current: number) => ({ current, total: 1000, currentTransferBaseValue: 1, transferTime: 1000 });

beforeEach(() => {
  // Must come before the store starts an interval or a timeout, or that timer would run on real
  // time.
  vi.useFakeTimers();
  setActivePinia(createPinia());
  vi.spyOn(corpConfig, "get").mockResolvedValue(false as never);
});
afterEach(() => {
  vi.useRealTimers();
  // The cache is a module of its own and outlives the fresh Pinia, so messages would leak into the
  // next test.
  message_cache.reset();
});

test("the progress of an upload advances slowly by itself until the real progress is greater", () => {
  const bar = () => useMessage().findInFileMsgRetreatmentQueue(file("1"), "upload")?.persent;
  push("message/sending", { messages: [file("1") as MessageRecord] });
  // 5500 ms hold five steps of 1100 ms, each adding 0.1, which gives 0.5.
  vi.advanceTimersByTime(5500);
  expect(bar()).toBe(0.5);
  // 4 of 1000 is 0.4 percent, less than the 0.5 already shown, so the bar must not go back.
  push("file/onUploadProgress", { messageId: "1" as MessageId, ...progress(4) });
  expect(bar()).toBe(0.5);
  push("file/onUploadProgress", { messageId: "1" as MessageId, ...progress(300) });
  // The same wait as before now adds nothing, because the real 30 percent has ended the creeping.
  vi.advanceTimersByTime(5500);
  expect(bar()).toBe(30);
  push("message/sendFailed", { messages: [file("1") as MessageRecord] });
  // No timer may be left: the interval has to stop with the last creeping upload.
  expect([bar(), vi.getTimerCount()]).toEqual([undefined, 0]);
});

/** Starts transfers for messages with the same file. The engine has not answered yet. */
function begin(messages: PageMessage[]) {
  // The test holds this promise open, so it decides when the engine's answer to the download
  // arrives.
  const answer = Promise.withResolvers<EngineAnswer<"message/downloadFile">>();
  engineAnswers({
    "message/downloadFile": answer.promise,
    "message/getCachedFile": { data: { fileLocalPath: "/b" } },
  });
  for (const message of messages) {
    message_cache.setMessage(message);
    // Not awaited on purpose, since the call cannot finish before `answer` is used.
    useMessage().ipcDownloadFile({ message });
  }
  const states = () => messages.map(({ messageId }) => message_cache.getMessage(`R:1:${messageId}`)?.fileStatus);
  return { states, answer: (code: number) => answer.resolve({ code, data: { fileLocalPath: "/a" } }) };
}

test("a download for two messages is stopped only when both have cancelled it", async () => {
  const [first, second] = [file("1"), file("2")];
  const { states, answer } = begin([first, second]);
  await useMessage().ipcCancelDownloadFile({ message: first });
  expect(states()).toEqual(["downloadCancel", "downloading"]);
  expect(vi.mocked(request).mock.calls.map(([command]) => command)).not.toContain("message/cancelDownload");
  await useMessage().ipcCancelDownloadFile({ message: second });
  expect(vi.mocked(request).mock.calls.map(([command]) => command)).toContain("message/cancelDownload");
  // The cancelled task stays queued until the engine answers. Only then is the queue empty, and
  // both messages keep `downloadCancel` instead of turning into failures.
  answer(2);
  await vi.advanceTimersByTimeAsync(0);
  expect([states(), useMessage().fileMessagePretreatmentQueue]).toEqual([["downloadCancel", "downloadCancel"], {}]);
});

test("every list of a conversation shows a running transfer, also of another window, and can cancel it", async () => {
  const message = file("1");
  const store = useMessage();
  const isShownIn = (source: MessageSource) => {
    const task = store.findInFileMsgRetreatmentQueue(message);
    return task !== undefined && needShowDownloadProgress(source, message, task);
  };
  const { historyFile, sideHistoryFile, main, favorite } = MessageSource;
  const shownIn = () => [historyFile, sideHistoryFile, main, favorite].map(isShownIn);
  // Without messages this only sets up the engine's answers. No download begins in this window, so
  // the task below comes from the progress push alone.
  begin([]);
  const report = { messageId: "1" as MessageId, fileId: "f", ...progress(400) };
  push("file/onDownloadProgress", report);
  expect([shownIn(), store.findInFileMsgRetreatmentQueue(message)?.persent]).toEqual([[true, true, true, false], 40]);
  await store.ipcCancelDownloadFile({ message, source: historyFile });
  expect(vi.mocked(request).mock.calls.map(([command]) => command)).toContain("message/cancelDownload");
  push("file/onDownloadFinished", { ...report, isSuccess: false });
  // The end of a download is applied 400 ms after its push, so the task is still there until then.
  await vi.advanceTimersByTimeAsync(400);
  expect(shownIn()).toEqual([false, false, false, false]);
});

test("a finding of the safety check marks the message and is reported to the chat", async () => {
  const { states } = begin([file("1")]);
  const told = vi.fn();
  Event.$on("downloadMessageCheckFileResult", told);
  const found = { messageId: "1" as MessageId, isSend: 1 as const, virusInfo: "", dlpInfo: "预算" };
  // Both states are still running, which shows the check on the bar and gives no verdict yet.
  push("file/fileCheckState", { ...found, virusState: 0, dlpState: 0 });
  expect(useMessage().findInFileMsgRetreatmentQueue(file("1"))).toMatchObject({ persent: 80, speed: "检测中..." });
  // The virus check gives 1 and the other one 3. The type becomes 3, and the text is taken from
  // `dlpInfo` because that is the check with this state.
  push("file/fileCheckState", { ...found, virusState: 1, dlpState: 3 });
  expect(message_cache.getMessage("R:1:1")).toMatchObject({ checkFileResultType: 3, checkFileResultInfo: "预算" });
  await vi.advanceTimersByTimeAsync(400);
  Event.$off("downloadMessageCheckFileResult", told);
  // `begin` was never answered here, so "downloaded" comes from the check result, which looks the
  // file up in the engine's cache.
  expect([told.mock.calls, states()]).toEqual([[["1"]], ["downloaded"]]);
});
