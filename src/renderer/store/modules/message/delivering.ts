import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { UNREACHABLE } from "../../../../common/codes/serverError.ts";
import { inTime } from "../../../../common/inTime.ts";
import { createQueue } from "../../../../common/queue.ts";
import { toast } from "../../../lib/appHelper.ts";
import { type Lookups, messageOf, partsOf } from "../../../lib/content/outgoing.ts";
import { ipcClearConversationUnreadCountByConversationId } from "../../../lib/conversation/requests.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { error } from "../../../lib/log.ts";
import { handToEngine, type SendMessagePayload } from "../../../lib/messageAccess/messages.ts";
import { type OnItsWay, outbox } from "../../../lib/messageAccess/outbox.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../User.ts";
import type { Draft, draftActions } from "./drafts.ts";
import { type Objection, objectionToSending, objectionToWriting } from "./objections.ts";
import type { OwnLines } from "./ownLines.ts";
import { type Fate, outboxFates } from "./unsent.ts";

/** Unknown: the engine went away, or did not answer in time. */
type Outcome = "sent" | "refused" | "unknown";

interface Leaving {
  entry: OnItsWay;
  outcome: Outcome | Promise<Outcome>;
}

/** Until then nothing stands in for a message that has left the text box. */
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
 * What was written becomes messages, one after the other. What is refused goes back to its writer, and what
 * does not reach the engine stays as failed.
 */
export function deliveringActions(
  { isOpen, canSendSessionMessage, tellWhy, sendControlMessage }: OwnLines,
  { giveBackToDraft, restoreDrafts }: Pick<ReturnType<typeof draftActions>, "giveBackToDraft" | "restoreDrafts">,
) {
  const { unsentMessages, fateOf, mark, takeOut } = outboxFates();
  const those = (entries: OnItsWay[], ...fates: (Fate | undefined)[]) =>
    entries.filter((entry) => fates.includes(fateOf(entry)));
  const inTurn = createQueue(1);

  /** Done when each of its messages is accepted, refused or has failed. */
  async function deliver(conversationId: ConversationId, { content, needConfirmMsg }: Draft): Promise<void> {
    const userId = signedIn();
    if (!userId) return;
    const entries = partsOf(content).map(
      (pieces): OnItsWay => ({ clientId: crypto.randomUUID(), conversationId, pieces, needConfirmMsg }),
    );
    const kept = inTime(outbox.add(userId, entries));
    await follow(userId, entries, "refused", () => begin(userId, conversationId, entries, kept));
  }

  /** Failed ones of one conversation. The engine may have got some after all. Refused, they stay apart as they are. */
  async function sendAgain(chosen: OnItsWay[]): Promise<void> {
    const [userId, entries] = [signedIn(), those(chosen, "failed")];
    const id = entries[0]?.conversationId;
    if (!userId || !id) return;
    await follow(userId, entries, "failed", async () => {
      if (await takeOutAccepted(userId, entries)) return begin(userId, id, those(entries, "leaving", "slow"));
      toast(t("服务器没有响应，请稍后重试"));
      return [];
    });
  }

  /** What the engine has got after all stays as it was sent. */
  async function editAgain(chosen: OnItsWay[]): Promise<void> {
    const [userId, entries] = [signedIn(), those(chosen, "failed")];
    if (!userId || entries.length === 0) return;
    if (await takeOutAccepted(userId, entries)) giveBack(userId, those(entries, "failed"));
    else toast(t("服务器没有响应，请稍后重试"));
  }

  /** Failed ones that nobody wants any more. What the engine has got after all shows as it was sent. */
  function discard(chosen: OnItsWay[]): void {
    const userId = signedIn();
    if (userId) takeOut(userId, those(chosen, "failed"));
  }

  /** Sees messages through what `start` begins. Those that come to no other end have failed. */
  async function follow(
    userId: UserId,
    entries: OnItsWay[],
    whenRefused: Fate,
    start: () => Promise<Leaving[]>,
  ): Promise<void> {
    const open = () => those(entries, "leaving", "slow");
    mark(those(entries, "failed", "refused"), "slow"); // these are in sight already
    mark(those(entries, undefined), "leaving");
    const timer = setTimeout(() => mark(open(), "slow"), MISSED_AFTER_MS);
    // The engine takes messages in the order in which they come: the next ones do not wait for its answers.
    const endings = (await inTurn(start)).map(async ({ entry, outcome }) => {
      const ending = await outcome;
      if (!fateOf(entry)) return;
      if (ending === "sent") takeOut(userId, [entry]);
      else mark([entry], ending === "refused" ? whenRefused : "failed");
    });
    await Promise.all(endings);
    clearTimeout(timer);
    mark(open(), "failed");
    giveBackRefused(userId);
  }

  /** One after the other leaves for the engine. */
  async function begin(
    userId: UserId,
    id: ConversationId,
    entries: OnItsWay[],
    kept?: Promise<void>,
  ): Promise<Leaving[]> {
    const isAllowed = await inTime(mayWrite(id).catch(failed));
    if (isAllowed === undefined) return [];
    const leaving: Leaving[] = [];
    for (const entry of entries) {
      const message = isAllowed && (await prepare(entry).catch(failed));
      // What the engine has must not be in the draft any more, whenever the program ends.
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
    if (conversation?.unreadCount) ipcClearConversationUnreadCountByConversationId(conversationId);
    return true;
  }

  async function prepare({ pieces, ...entry }: OnItsWay): Promise<SendMessagePayload | undefined> {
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
    const { code, message: reason, isTold } = await handToEngine(message);
    if (code === 0) return "sent";
    if (code !== UNREACHABLE) {
      if (!isTold || !isOpen(message)) toast(reason || t("发送失败，请重试"));
      return "refused";
    }
    // A new try fails so fast then that nobody would see it was made.
    if (useUser().isNetWorkUnavailable) toast(t("网络不可用，请稍后再试"));
    return "unknown";
  }

  /** Each comes before what the draft holds: to keep their order, none goes back while a later one still may. */
  function giveBackRefused(userId: UserId): void {
    for (const entries of Map.groupBy(outbox.read(userId), (entry) => entry.conversationId).values()) {
      const lastOpen = those(entries, "leaving", "slow").at(-1);
      giveBack(userId, those(entries.slice(lastOpen ? entries.indexOf(lastOpen) : 0), "refused"));
    }
  }

  /** Of one conversation. Whoever has signed out meanwhile finds them as failed after signing in again. */
  function giveBack(userId: UserId, entries: OnItsWay[]): void {
    if (signedIn() !== userId || !entries[0]) return;
    const ops = entries.flatMap(({ pieces }) => pieces);
    const needConfirmMsg = entries.some((entry) => entry.needConfirmMsg);
    giveBackToDraft(entries[0].conversationId, { content: { ops }, needConfirmMsg });
    takeOut(userId, entries);
  }

  /** An answer may be late or lost: a message that the engine tells of is the engine's. */
  function noteAccepted(messages: Pick<OnItsWay, "clientId">[]): void {
    const userId = signedIn();
    if (userId) takeOut(userId, messages.filter(fateOf));
  }

  /** Whether the engine has said which of these it has. */
  async function takeOutAccepted(userId: UserId, entries: OnItsWay[]): Promise<boolean> {
    const clientIds = entries.map(({ clientId }) => clientId);
    const { code, data } = await requestInTime("message/findSent", { clientIds });
    if (code !== 0 || signedIn() !== userId) return false;
    noteAccepted(data.clientIds.map((clientId) => ({ clientId })));
    return true;
  }

  /** After signing in: whatever ended the program, what was written is a draft, a message or a failed one. */
  async function recoverWriting(): Promise<void> {
    await inTurn(restoreDrafts);
    const userId = signedIn();
    if (!userId) return;
    await regain(userId, those(outbox.read(userId), undefined, "refused", "failed"));
  }

  /** Another window has closed, in which somebody wrote there: what it had on its way is this one's. */
  async function takeOverWriting(id: ConversationId): Promise<void> {
    const userId = signedIn();
    if (!userId) return;
    const left = those(outbox.read(userId), undefined);
    await regain(
      userId,
      left.filter(({ conversationId }) => conversationId === id),
    );
  }

  /** What the engine does not have has failed. */
  async function regain(userId: UserId, left: OnItsWay[]): Promise<void> {
    if (left.length > 0) await follow(userId, left, "failed", () => takeOutAccepted(userId, left).then(() => []));
  }

  return { unsentMessages, deliver, sendAgain, editAgain, discard, noteAccepted, recoverWriting, takeOverWriting };
}
