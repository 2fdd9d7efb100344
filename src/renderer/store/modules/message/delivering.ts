import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { UNREACHABLE } from "../../../../common/codes/serverError.ts";
import { inTime } from "../../../../common/inTime.ts";
import { createQueue } from "../../../../common/queue.ts";
import { toast } from "../../../lib/appHelper.ts";
import { type Lookups, messageOf, partsOf } from "../../../lib/content/outgoing.ts";
import { takeBackUnreadMark } from "../../../lib/conversation/requests.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { error } from "../../../lib/log.ts";
import { handToEngine, type SendMessagePayload } from "../../../lib/messageAccess/messages.ts";
import { type OutboxEntry, outbox } from "../../../lib/messageAccess/outbox.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../User.ts";
import type { Draft, draftActions } from "./drafts.ts";
import { type Objection, objectionToSending, objectionToWriting } from "./objections.ts";
import type { OwnLines } from "./ownLines.ts";
import { outboxStates, type SendingState } from "./unsent.ts";

/** "unknown": the engine has ended, or did not answer in time. */
type Outcome = "sent" | "refused" | "unknown";

interface Leaving {
  entry: OutboxEntry;
  outcome: Outcome | Promise<Outcome>;
}

/** Most messages are accepted within this time. Only after it is a message shown as being sent. */
const MISSED_AFTER_MS = 300;
/** Somebody may send a whole disk: what is counted by then has to do. */
const LONGEST_WEIGHING_MS = 3000;

const lookups: Lookups = {
  measurePicture: (path) => ipcInvoke("parseImageWH", path),
  lookAtFile: async (path) => (await ipcInvoke("weigh_files", [path], LONGEST_WEIGHING_MS))[0],
  async lookAtDriveFile(fileId) {
    const { code, data } = await requestInTime("cabora/fetchForwardInfo", { fileId });
    return code === 0 ? data : undefined;
  },
};

const signedIn = () => useUser().currUserInfo.userId;

/**
 * Sends what was written, one message after the other. Refused messages go back into the draft; those that do not reach
 * the engine are kept as failed.
 */
export function deliveringActions(
  { isOpen, canSendSessionMessage, tellWhy, sendControlMessage }: OwnLines,
  { giveBackToDraft, restoreDrafts }: Pick<ReturnType<typeof draftActions>, "giveBackToDraft" | "restoreDrafts">,
) {
  const { unsentMessages, passUnsent, wasPassed, stateOf, mark, takeOut } = outboxStates();
  /** Messages without a state have not been sent from this window yet. */
  const inState = (entries: OutboxEntry[], ...states: (SendingState | undefined)[]) =>
    entries.filter((entry) => states.includes(stateOf(entry)));
  const inTurn = createQueue(1);

  /** Resolves when each of its messages is accepted, refused or has failed. */
  async function deliver(conversationId: ConversationId, { content, needConfirmMsg }: Draft): Promise<void> {
    const userId = signedIn();
    if (!userId) return;
    const entries = partsOf(content).map(
      (pieces): OutboxEntry => ({ clientId: crypto.randomUUID(), conversationId, pieces, needConfirmMsg }),
    );
    const kept = inTime(outbox.add(userId, entries));
    await follow(userId, entries, "refused", () => begin(userId, conversationId, entries, kept));
  }

  /**
   * Sends failed messages of one conversation again, except those that the engine has after all. Refused ones stay in
   * the list of failed messages.
   */
  async function sendAgain(chosen: OutboxEntry[]): Promise<void> {
    const [userId, entries] = [signedIn(), inState(chosen, "failed")];
    const id = entries[0]?.conversationId;
    if (!userId || !id) return;
    await follow(userId, entries, "failed", async () => {
      if (await takeOutAccepted(userId, entries)) return begin(userId, id, inState(entries, "leaving", "slow"));
      toast(t("服务器没有响应，请稍后重试"));
      return [];
    });
  }

  /** Puts failed messages back into the text box, except those that the engine has after all. */
  async function editAgain(chosen: OutboxEntry[]): Promise<void> {
    const [userId, entries] = [signedIn(), inState(chosen, "failed")];
    if (!userId || entries.length === 0) return;
    if (await takeOutAccepted(userId, entries)) giveBack(userId, inState(entries, "failed"));
    else toast(t("服务器没有响应，请稍后重试"));
  }

  /** Removes failed messages. Those that the engine has after all are shown as sent. */
  function discard(chosen: OutboxEntry[]): void {
    const userId = signedIn();
    if (userId) takeOut(userId, inState(chosen, "failed"));
  }

  /** Follows messages from `start` to their end. Without an answer they count as failed. */
  async function follow(
    userId: UserId,
    entries: OutboxEntry[],
    whenRefused: SendingState,
    start: () => Promise<Leaving[]>,
  ): Promise<void> {
    const open = () => inState(entries, "leaving", "slow");
    mark(inState(entries, "failed", "refused"), "slow"); // they are in sight already
    mark(inState(entries, undefined), "leaving");
    const timer = setTimeout(() => mark(open(), "slow"), MISSED_AFTER_MS);
    // The engine keeps the order in which it gets messages, so the next one need not wait for the answer.
    const endings = (await inTurn(start)).map(async ({ entry, outcome }) => {
      const ending = await outcome;
      if (!stateOf(entry)) return;
      if (ending === "sent") takeOut(userId, [entry]);
      else mark([entry], ending === "refused" ? whenRefused : "failed");
    });
    await Promise.all(endings);
    clearTimeout(timer);
    mark(open(), "failed");
    giveBackRefused(userId);
  }

  /** Hands the messages to the engine one after the other. */
  async function begin(
    userId: UserId,
    id: ConversationId,
    entries: OutboxEntry[],
    kept?: Promise<void>,
  ): Promise<Leaving[]> {
    const isAllowed = await inTime(mayWrite(id).catch(failed));
    if (isAllowed === undefined) return [];
    const leaving: Leaving[] = [];
    for (const entry of entries) {
      const message = isAllowed && (await prepare(entry).catch(failed));
      // From here on the draft must not hold them any more, even if the program is killed.
      await kept;
      leaving.push({ entry, outcome: message && signedIn() === userId ? send(message) : "refused" });
    }
    return leaving;
  }

  async function mayWrite(conversationId: ConversationId): Promise<boolean> {
    const conversation = conversation_cache.getConv(conversationId);
    const objection = await objectionToWriting(conversation);
    if (objection) say(conversationId, objection);
    if (objection || !(await canSendSessionMessage(conversationId))) return false;
    if (conversation?.markUnRead) takeBackUnreadMark(conversationId);
    return true;
  }

  async function prepare({ pieces, ...entry }: OutboxEntry): Promise<SendMessagePayload | undefined> {
    const { conversationId, needConfirmMsg, clientId } = entry;
    const built = await messageOf(pieces, lookups);
    const isOutside = isExternalConv(conversation_cache.getConv(conversationId));
    const objection = await objectionToSending(built, isOutside);
    if (objection) say(conversationId, objection);
    if (objection || typeof built === "string") return undefined;
    return { ...built, conversationId, clientId, ...(needConfirmMsg && { isNeedConfirm: true }) };
  }

  function say(conversationId: ConversationId, { text, isSaved }: Objection): void {
    const contentType = ContentType.kContentTextControl;
    if (isSaved) sendControlMessage({ conversationId, contentType, messageContent: text });
    else tellWhy({ conversationId, contentType, controlContent: text });
  }

  function failed(cause: unknown): false {
    error(`[deliver] ${cause}`);
    toast(t("发送失败，请重试"));
    return false;
  }

  async function send(message: SendMessagePayload): Promise<Outcome> {
    const answer = await handToEngine(message);
    const { code, isTold } = answer;
    if (code === 0) return "sent";
    if (code !== UNREACHABLE) {
      if (!isTold || !isOpen(message)) toast(reasonOf(answer, t("发送失败，请重试")));
      return "refused";
    }
    // Without a network this fails at once, and nobody would notice that it was tried.
    if (useUser().isNetWorkUnavailable) toast(t("网络不可用，请稍后再试"));
    return "unknown";
  }

  /**
   * Puts refused messages before the rest of the draft. To keep their order, it waits while a later one may still be
   * refused.
   */
  function giveBackRefused(userId: UserId): void {
    for (const entries of Map.groupBy(outbox.read(userId), (entry) => entry.conversationId).values()) {
      const lastOpen = inState(entries, "leaving", "slow").at(-1);
      giveBack(userId, inState(entries.slice(lastOpen ? entries.indexOf(lastOpen) : 0), "refused"));
    }
  }

  /**
   * Puts messages of one conversation back into its draft. After a sign-out they are found as failed at the next
   * sign-in.
   */
  function giveBack(userId: UserId, entries: OutboxEntry[]): void {
    if (signedIn() !== userId || !entries[0]) return;
    const ops = entries.flatMap(({ pieces }) => pieces);
    const needConfirmMsg = entries.some((entry) => entry.needConfirmMsg);
    giveBackToDraft(entries[0].conversationId, { content: { ops }, needConfirmMsg });
    takeOut(userId, entries);
  }

  /** The answer may be late or lost: a push about a message also proves that the engine has it. */
  function noteAccepted(messages: Pick<OutboxEntry, "clientId">[]): void {
    const userId = signedIn();
    if (userId) takeOut(userId, messages.filter(stateOf));
  }

  /** Removes those that the engine has. Answers whether the engine could be asked. */
  async function takeOutAccepted(userId: UserId, entries: OutboxEntry[]): Promise<boolean> {
    const clientIds = entries.map(({ clientId }) => clientId);
    const { code, data } = await requestInTime("message/findSent", { clientIds });
    if (code !== 0 || signedIn() !== userId) return false;
    noteAccepted(data.clientIds.map((clientId) => ({ clientId })));
    return true;
  }

  /** After a sign-in, restores what was written before the program ended: as drafts, or as failed messages. */
  async function recoverWriting(): Promise<void> {
    await inTurn(restoreDrafts);
    const userId = signedIn();
    if (!userId) return;
    await regain(userId, inState(outbox.read(userId), undefined, "refused", "failed"));
  }

  /** Takes over what another window had not finished sending in this conversation when it closed. */
  async function takeOverWriting(id: ConversationId): Promise<void> {
    const userId = signedIn();
    if (!userId) return;
    const left = inState(outbox.read(userId), undefined);
    await regain(
      userId,
      left.filter(({ conversationId }) => conversationId === id),
    );
  }

  /** Messages that the engine does not have are listed as failed. */
  async function regain(userId: UserId, left: OutboxEntry[]): Promise<void> {
    if (left.length > 0) await follow(userId, left, "failed", () => takeOutAccepted(userId, left).then(() => []));
  }

  return {
    unsentMessages,
    passUnsent,
    wasPassed,
    deliver,
    sendAgain,
    editAgain,
    discard,
    noteAccepted,
    recoverWriting,
    takeOverWriting,
  };
}
