import { ref } from "vue";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import type { Content } from "../../../lib/content/content.ts";
import { messageOf, type Outgoing, partsOf } from "../../../lib/content/outgoing.ts";
import { isExternalConv, isGroupConversation } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { readablizeSimpleBytes } from "../../../lib/message/fileTexts.ts";
import { createLocalMsg } from "../../../lib/messageTool/notices.ts";
import { type OnItsWay, outbox } from "../../../lib/messageTool/outbox.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../User.ts";
import type { Draft, draftActions } from "./drafts.ts";
import { postMessage, type SendMessagePayload, type sendingActions } from "./sending.ts";

type Sending = Pick<ReturnType<typeof sendingActions>, "canSendSessionMessage" | "addLocalControlMessages">;

/** Unknown: the engine went away before it answered. */
type Outcome = "sent" | "refused" | "unknown";

const MOST_OUTSIDE = 100 * 1024 * 1024;
/** Of the newest messages, among which those of the program's last moments are found. */
const LOOKED_THROUGH = 300;

/** What was written becomes messages, one after the other. What cannot be sent goes back to its writer. */
export function deliveringActions(
  { canSendSessionMessage, addLocalControlMessages }: Sending,
  { readDraft, updateConversationDraft }: ReturnType<typeof draftActions>,
) {
  /** By this run of the page. */
  const started = new Set<string>();
  let last = Promise.resolve();
  /** The conversation whose draft has grown at its beginning. Whoever shows it reads it again. */
  const givenBack = ref<{ conversationId: ConversationId }>();

  function deliver(conversationId: ConversationId, { content, needConfirmMsg }: Draft): void {
    const { userId } = useUser().currUserInfo;
    if (!userId) return;
    const entries = partsOf(content).map(
      (pieces): OnItsWay => ({ clientId: crypto.randomUUID(), conversationId, pieces, needConfirmMsg }),
    );
    for (const { clientId } of entries) started.add(clientId);
    outbox.add(userId, entries);
    // The engine takes messages in the order in which they come: nobody waits for its answers.
    last = last.then(async () => {
      const outcomes = await begin(conversationId, entries);
      settle(userId, entries, outcomes);
    });
  }

  /** One after the other leaves for the engine. */
  async function begin(conversationId: ConversationId, entries: OnItsWay[]): Promise<Promise<Outcome>[]> {
    const mayWrite = !isGroupConversation({ conversationId }) || (await canSendSessionMessage(conversationId));
    const outcomes: Promise<Outcome>[] = [];
    for (const entry of entries) {
      const message = mayWrite && (await prepare(entry));
      outcomes.push(message ? send(message) : Promise.resolve("refused"));
    }
    return outcomes;
  }

  async function settle(userId: UserId, entries: OnItsWay[], running: Promise<Outcome>[]): Promise<void> {
    const outcomes = await Promise.all(running);
    giveBack(entries.filter((_, at) => outcomes[at] === "refused"));
    // What may have been accepted is looked for after the next start.
    outbox.remove(
      userId,
      entries.filter((_, at) => outcomes[at] !== "unknown"),
    );
  }

  async function prepare({ pieces, ...entry }: OnItsWay): Promise<SendMessagePayload | undefined> {
    const { conversationId, needConfirmMsg, clientId } = entry;
    const message = await messageOf(pieces, (path) => ipcInvoke("parseImageWH", path));
    const objection = message ? await objectionTo(message, conversationId) : t("文件不存在");
    if (message && !objection) {
      return { ...message, conversationId, clientId, ...(needConfirmMsg && { isNeedConfirm: true }) };
    }
    const notice = { conversationId, contentType: ContentType.kContentTextControl, controlContent: objection ?? "" };
    addLocalControlMessages([createLocalMsg(notice)]);
    return undefined;
  }

  async function send(message: SendMessagePayload): Promise<Outcome> {
    const failure = await postMessage(message);
    if (!failure) return "sent";
    appHelper.getContext().$toast({ tips: failure.reason });
    return failure.isOpen ? "unknown" : "refused";
  }

  /** Files have limits. */
  async function objectionTo(message: Outgoing, conversationId: ConversationId): Promise<string | undefined> {
    if (!("file" in message)) return undefined;
    const { name, size } = message.file;
    const user = useUser();
    const most = user.maxTransferFileSize || (await user.getCorpMaxTransferFileSize());
    if (size <= 0) return t("{a}是一个空文件，不能发送", { a: name });
    if (size > MOST_OUTSIDE && isExternalConv(conversation_cache.getConv(conversationId))) {
      return t("外部沟通时，最大支持100M的文件");
    }
    return size > most ? t("最大可发送文件大小{a}", { a: readablizeSimpleBytes(most) }) : undefined;
  }

  /** Before what was written since. */
  function giveBack(refused: OnItsWay[]): void {
    for (const [conversationId, entries] of Map.groupBy(refused, (entry) => entry.conversationId)) {
      const draft = readDraft(conversationId);
      updateConversationDraft(conversationId, {
        content: joined({ ops: entries.flatMap(({ pieces }) => pieces) }, draft.content),
        needConfirmMsg: draft.needConfirmMsg || entries.some(({ needConfirmMsg }) => needConfirmMsg),
      });
      givenBack.value = { conversationId };
    }
  }

  /** After a start: what the engine never heard of goes back into the drafts. */
  async function recoverOutbox(): Promise<void> {
    const { userId } = useUser().currUserInfo;
    if (!userId) return;
    const left = outbox.read(userId).filter(({ clientId }) => !started.has(clientId));
    for (const [conversationId, entries] of Map.groupBy(left, (entry) => entry.conversationId)) {
      const page = { conversationId, count: LOOKED_THROUGH, firstMessageId: "0", isNew: false } as const;
      const { code, data } = await request("message/getConversationMessages", page);
      if (code !== 0) continue;
      const accepted = new Set(data.messages.map(({ clientId }) => clientId));
      giveBack(entries.filter(({ clientId }) => !accepted.has(clientId)));
      outbox.remove(userId, entries);
    }
  }

  return { deliver, givenBack, recoverOutbox };
}

/** Both begin a line of their own. */
function joined(first: Content, second: Content): Content {
  const lastPiece = first.ops.at(-1)?.insert;
  const isClosed = second.ops.length === 0 || (typeof lastPiece === "string" && lastPiece.endsWith("\n"));
  return { ops: [...first.ops, ...(isClosed ? [] : [{ insert: "\n" }]), ...second.ops] };
}
