import { computed, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { MsgKvsUpdate, PageForwardedMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../common/codes/message.ts";
import { toast } from "../../lib/appHelper.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { crosssNetworkManager } from "../../lib/crossNetwork.ts";
import { useBus } from "../../lib/listening.ts";
import { isImageMsg } from "../../lib/message/kinds.ts";
import { fileIdOf } from "../../lib/messageAccess/files.ts";
import { processMessages } from "../../lib/messageAccess/processing.ts";
import { withWholeRecords } from "../../lib/messageAccess/wholeRecords.ts";
import { t } from "../../lib/translator.ts";
import { userPool } from "../../lib/userPool.ts";
import { downloadMsg } from "../../store/fileActions.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import { currentViewer } from "../../store/viewer.ts";
import { entriesOf, onlyYear, type RecordEntry, rangeDate, timeText } from "./recordEntries.ts";

export interface Row {
  entry: RecordEntry;
  /** 0 for messages of the window's own record. */
  depth: number;
  /** For an inner record: its messages are shown below. */
  isOpen: boolean;
}

const source = MessageSource.forward;
/** The key of the window's own record among the open ones. */
const TOP = "";
/** Enough to fill a window. */
const FIRST_PART = 20;
const PART = 100;
/** A busy page may never become idle: after this time it goes on all the same. */
const PAINTED_WITHIN_MS = 100;

const isNameless = ({ sender, uin, saasUin }: RecordEntry): boolean =>
  [sender, uin, saasUin].every((id) => !Number(id));

/**
 * Loads the senders while the window still takes over the client's state, so that their names are in the first picture.
 */
export function loadFirstSenders({ forwardMessage }: Partial<PageMessage>): void {
  const first = forwardMessage?.messages.slice(0, FIRST_PART) ?? [];
  const idsOf = ({ sender, uin, saasUin }: PageForwardedMessage) => [sender, uin, saasUin] as UserId[];
  userPool.getsByUserIdArr(first.flatMap(idsOf), { isSaasUsers: true });
}

/** A record, with the inner records that are open. */
export function useRecord() {
  const store = useMessage();
  const user = useUser();
  const lists = shallowRef<ReadonlyMap<string, readonly RecordEntry[]>>(new Map());
  const conversation = shallowRef<ConversationRecord>();
  const date = shallowRef("");
  let year: number | undefined;
  /** The latest task of each record. Tasks for a closed or replaced record stop. */
  const fillings = new Map<string, symbol>();
  /** Counted up for each record. */
  const run = shallowRef(0);

  const put = (id: string, entries: readonly RecordEntry[]) => {
    lists.value = new Map(lists.value).set(id, entries);
  };

  async function show(given: Partial<PageMessage>): Promise<void> {
    const own = run.value + 1;
    run.value = own;
    fillings.clear();
    lists.value = new Map();
    const { conversationId, forwardMessage } = given;
    conversation.value = conversationId && conversation_cache.getConv(conversationId);
    const first = entriesOf(given);
    date.value = rangeDate(first, forwardMessage?.leftOut?.until);
    year = onlyYear(first, forwardMessage?.leftOut?.until);
    await fill(TOP, first);
    if (run.value !== own || !forwardMessage?.leftOut) return;
    const whole = await withWholeRecords(given);
    if (run.value !== own) return;
    if (whole) await fill(TOP, entriesOf(whole).slice(first.length));
    else toast(t("加载失败"));
  }

  /** Adds messages in parts, so that the first ones are visible at once and the page is never blocked. */
  async function fill(id: string, entries: readonly RecordEntry[]): Promise<void> {
    const own = Symbol();
    fillings.set(id, own);
    if (!lists.value.has(id)) put(id, []);
    for (let from = 0, to = FIRST_PART; from < entries.length; from = to, to += PART) {
      const part = await madeReady(entries.slice(from, to));
      const known = lists.value.get(id);
      if (fillings.get(id) !== own || !known) return;
      put(id, [...known, ...part]);
      await new Promise((painted) => requestIdleCallback(painted, { timeout: PAINTED_WITHIN_MS }));
    }
  }

  /** Opens an inner record, or closes it with all records inside it. */
  async function toggle({ uniqid = "", forwardMessage }: RecordEntry): Promise<void> {
    if (lists.value.has(uniqid)) {
      const gone = new Set([uniqid, ...rowsIn(uniqid, 0).map(({ entry }) => entry.uniqid)]);
      lists.value = new Map([...lists.value].filter(([id]) => !gone.has(id)));
      return;
    }
    await fill(uniqid, (forwardMessage?.messages ?? []) as RecordEntry[]);
  }

  async function madeReady(entries: RecordEntry[]): Promise<RecordEntry[]> {
    // In other lists a message without a sender is the person's own.
    const nameless = new Set(entries.filter(isNameless).map(({ fileIndex }) => fileIndex));
    const ready = (await processMessages(entries, currentViewer(), { source })) as RecordEntry[];
    return ready.map((entry) => {
      const { from, senderName, name, corpanyId, corpanyName } = entry;
      const sendUser = nameless.has(entry.fileIndex) ? undefined : entry.sendUser;
      const isOfOwnCompany = !Number(corpanyId) || corpanyId === user.currUserInfo.corpanyId;
      return {
        ...entry,
        // A sender who is unknown here only has the name from the record, and must not be confused with anybody.
        isSelf: false,
        sendUser,
        sender: sendUser?.userId ?? ("" as RecordEntry["sender"]),
        senderName: from || senderName || name || "",
        corpanyName: isOfOwnCompany ? "" : corpanyName,
        sendTimeStr: timeText(entry, year),
      };
    });
  }

  function rowsIn(id: string, depth: number): Row[] {
    return (lists.value.get(id) ?? []).flatMap((entry) => {
      const { uniqid = "" } = entry;
      const isOpen = lists.value.has(uniqid);
      return [{ entry, depth, isOpen }, ...(isOpen ? rowsIn(uniqid, depth + 1) : [])];
    });
  }

  /** Entries that do not change stay the same objects, so that their rows are not redrawn. */
  function change(news: (entry: RecordEntry) => Partial<PageMessage> | undefined): void {
    const changed = [...lists.value].map(([id, entries]): [string, readonly RecordEntry[]] => {
      const next = entries.map((entry) => {
        const kvs = news(entry);
        return kvs ? { ...entry, ...kvs } : entry;
      });
      return [id, next];
    });
    lists.value = new Map(changed);
  }

  useBus("updateForwardMessageFile", (given: MsgKvsUpdate | MsgKvsUpdate[]) => {
    const updates = [given].flat();
    change((entry) => {
      const isMeant = ({ uniqid, fileId }: MsgKvsUpdate) =>
        uniqid === entry.uniqid || (Boolean(fileId) && fileId === fileIdOf(entry));
      const found = updates.filter(isMeant).map(({ kvs }) => kvs);
      return found.length > 0 ? Object.assign({}, ...found) : undefined;
    });
  });

  /** The safety check has found something in a file that was fetched: the person is told, and asked. */
  useBus("downloadMessageCheckFileResult", (id) => {
    const message = [...lists.value.values()].flat().find(({ fileCheckMesasgeId }) => fileCheckMesasgeId === id);
    if (message?.checkFileResultType) downloadMsg({ message, source });
  });

  /** The marks that limit messages in this network are made again when its rules change. */
  watch(crosssNetworkManager.version, () => {
    change((entry) => {
      const isNetworkLimited = crosssNetworkManager.markOf(entry);
      return isNetworkLimited === entry.isNetworkLimited ? undefined : { isNetworkLimited };
    });
  });

  const complete = (message: RecordEntry) => store.completeFromDisk({ message, source });

  /** The pictures to which the picture's window can go on. */
  function picturesBeside(entry: RecordEntry): PageMessage[] {
    const isIn = (list: readonly RecordEntry[]) => list.some(({ uniqid }) => uniqid === entry.uniqid);
    return ([...lists.value.values()].find(isIn) ?? []).filter(isImageMsg);
  }

  return {
    run,
    conversation,
    date,
    rows: computed(() => rowsIn(TOP, 0)),
    show,
    toggle,
    complete,
    picturesBeside,
  };
}
