import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { UNREACHABLE } from "../../../../common/codes/serverError.ts";
import { toast } from "../../../lib/appHelper.ts";
import { type Lookups, messageOf, partsOf } from "../../../lib/content/outgoing.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { error } from "../../../lib/log.ts";
import { ipcClearConversationUnreadCountByConversationId } from "../../../lib/messageTool/conversations.ts";
import { handToEngine, type SendMessagePayload } from "../../../lib/messageTool/messages.ts";
import { type OnItsWay, outbox } from "../../../lib/messageTool/outbox.ts";
import { createQueue } from "../../../lib/queue.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../User.ts";
import type { Draft, draftActions } from "./drafts.ts";
import { type Objection, objectionToSize, objectionToWriting } from "./objections.ts";
import type { OwnLines } from "./ownLines.ts";

/** Unknown: the engine went away before it answered. */
type Outcome = "sent" | "refused" | "unknown";

/** Of the newest messages, among which those of the program's last moments are found. */
const LOOKED_THROUGH = 300;

const lookups: Lookups = {
  measurePicture: (path) => ipcInvoke("parseImageWH", path),
  lookAtFile: async (path) => (await ipcInvoke("weigh_files", [path]))[0],
  async lookAtDriveFile(fileId) {
    const { code, data } = await request("cabora/fetchForwardInfo", { fileId });
    return code === 0 ? data : undefined;
  },
};

const signedIn = () => useUser().currUserInfo.userId;

/** What was written becomes messages, one after the other. What cannot be sent goes back to its writer. */
export function deliveringActions(
  { canSendSessionMessage, tellWhy, sendControlMessage }: OwnLines,
  { giveBackToDraft, restoreDrafts }: Pick<ReturnType<typeof draftActions>, "giveBackToDraft" | "restoreDrafts">,
) {
  /** Of what lies in the outbox. The fate of all else in it is unknown. */
  const [awaited, refused] = [new Set<string>(), new Set<string>()];
  const inTurn = createQueue(1);

  /** Done when each of its messages is accepted or given back. */
  async function deliver(conversationId: ConversationId, { content, needConfirmMsg }: Draft): Promise<void> {
    const userId = signedIn();
    if (!userId) return;
    const entries = partsOf(content).map(
      (pieces): OnItsWay => ({ clientId: crypto.randomUUID(), conversationId, pieces, needConfirmMsg }),
    );
    for (const { clientId } of entries) awaited.add(clientId);
    outbox.add(userId, entries);
    // The engine takes messages in the order in which they come: nobody waits for its answers.
    const running = await inTurn(() => begin(userId, conversationId, entries));
    settle(userId, entries, await Promise.all(running));
    if (awaited.size === 0) await inTurn(() => clearUp(userId));
  }

  /** One after the other leaves for the engine. */
  async function begin(userId: UserId, id: ConversationId, entries: OnItsWay[]): Promise<Promise<Outcome>[]> {
    const isAllowed = await mayWrite(userId, id).catch(failed);
    const outcomes: Promise<Outcome>[] = [];
    for (const entry of entries) {
      const message = isAllowed && (await prepare(entry).catch(failed));
      outcomes.push(message && signedIn() === userId ? send(message) : Promise.resolve("refused"));
    }
    return outcomes;
  }

  async function mayWrite(userId: UserId, conversationId: ConversationId): Promise<boolean> {
    // An engine that cannot say what became of the last message is given no further one to lose.
    if (!(await clearUp(userId))) throw new Error("The engine does not answer");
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
    const objection = built ? await objectionToSize(built, isOutside) : { text: t("文件不存在") };
    if (objection) say(conversationId, objection);
    if (objection || !built) return undefined;
    const { isFolder, ...message } = built;
    return { ...message, conversationId, clientId, ...(needConfirmMsg && { isNeedConfirm: true }) };
  }

  function say(conversationId: ConversationId, { text, isSaved }: Objection): void {
    const contentType = ContentType.kContentTextControl;
    if (isSaved) sendControlMessage({ conversationId, contentType, messageContent: text });
    else tellWhy({ conversationId, contentType, controlContent: text });
  }

  function failed(cause: unknown): undefined {
    error(`[deliver] ${cause}`);
    toast(t("发送失败"));
    return undefined;
  }

  async function send(message: SendMessagePayload): Promise<Outcome> {
    const { code, message: reason } = await handToEngine(message);
    if (code === 0) return "sent";
    toast(reason || t("发送失败"));
    return code === UNREACHABLE ? "unknown" : "refused";
  }

  function settle(userId: UserId, entries: OnItsWay[], outcomes: Outcome[]): void {
    const those = (wanted: Outcome) => entries.filter((_, at) => outcomes[at] === wanted);
    for (const { clientId } of entries) awaited.delete(clientId);
    outbox.remove(userId, those("sent"));
    for (const { clientId } of those("refused")) refused.add(clientId);
    // Together, so that they stand in the order in which they were written.
    if (awaited.size > 0 || refused.size === 0) return;
    giveBack(
      userId,
      outbox.read(userId).filter(({ clientId }) => refused.has(clientId)),
    );
    refused.clear();
  }

  /** Whoever has signed out meanwhile finds it after signing in again. */
  function giveBack(userId: UserId, entries: OnItsWay[]): void {
    if (signedIn() !== userId) return;
    for (const [conversationId, own] of Map.groupBy(entries, (entry) => entry.conversationId)) {
      const needConfirmMsg = own.some((entry) => entry.needConfirmMsg);
      giveBackToDraft(conversationId, { content: { ops: own.flatMap(({ pieces }) => pieces) }, needConfirmMsg });
    }
    outbox.remove(userId, entries);
  }

  /** Asks the engine about messages of unknown fate: those it never got go back. Whether none is left. */
  async function clearUp(userId: UserId): Promise<boolean> {
    const left = outbox.read(userId).filter(({ clientId }) => !awaited.has(clientId) && !refused.has(clientId));
    for (const [conversationId, entries] of Map.groupBy(left, (entry) => entry.conversationId)) {
      const page = { conversationId, count: LOOKED_THROUGH, firstMessageId: "0", isNew: false } as const;
      const { code, data } = await request("message/getConversationMessages", page);
      if (code === UNREACHABLE || signedIn() !== userId) return false;
      const accepted = new Set(code === 0 ? data.messages.map(({ clientId }) => clientId) : []);
      giveBack(
        userId,
        entries.filter(({ clientId }) => !accepted.has(clientId)),
      );
      outbox.remove(userId, entries);
    }
    return true;
  }

  /** After signing in: whatever ended the program, what was written is a message or a draft. */
  async function recoverWriting(): Promise<void> {
    await inTurn(async () => {
      await restoreDrafts();
      const userId = signedIn();
      if (userId) await clearUp(userId);
    });
  }

  return { deliver, recoverWriting };
}
