/*
 * Gathers what a row of the list draws: title, preview, time and a few states. A new record of the
 * conversation starts read, which fills draft, last message and important marks, partly from
 * answers that come later. Computed values join these with the store's view of what is open or
 * watched, and previewOf turns the result into marks and text. Names are looked up apart, and a
 * changed name of an important contact starts read again.
 */
import { computed, type Ref, ref, shallowRef, watch } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { bigIntMoreThanOther } from "../../../../common/bigIntTool.ts";
import { usePeople } from "../../../components/avatar/people.ts";
import { useTitle } from "../../../components/conversationTitle/useTitle.ts";
import { displayText } from "../../../lib/content/content.ts";
import { type LastMessage, lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { isOutterConv } from "../../../lib/conversation/rules.ts";
import { processConvVipInfo } from "../../../lib/conversation/unread.ts";
import { nameInConversation } from "../../../lib/conversation/userNames.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { useBus } from "../../../lib/listening.ts";
import { warn } from "../../../lib/log.ts";
import { groupEventLine } from "../../../lib/message/groupEvents.ts";
import { useNow } from "../../../lib/now.ts";
import { getTimeStringAuto } from "../../../lib/times.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { ConversationEntry } from "../../../store/modules/message/state.ts";
import { isFolder } from "../../../store/switching/folders.ts";
import { currentViewer } from "../../../store/viewer.ts";
import { previewOf } from "./preview.ts";

/** The contents of a row. They belong to one conversation, so a late answer cannot appear in another row. */
export function useRow(entry: () => ConversationEntry) {
  const store = useMessage();
  const now = useNow();
  const viewer = computed(currentViewer);
  const me = computed(() => viewer.value.user.userId);

  const conversation = computed(() => conversation_cache.getConv(entry().conversationId));
  // Being watched is more than being open: the preview counts a row as read by this, and an open
  // chat that nobody looks at keeps its mention.
  const isWatched = computed(() => store.watched?.conversationId === entry().conversationId);
  /** Whether a message calls that was not in sight before the newest ones were. */
  const isCalled = computed(() => {
    const { mentionIds = [], receiptIds = [] } = conversation.value ?? {};
    // store.watched may belong to another conversation or be missing. The result therefore counts
    // only together with isWatched, as in the preview's isRead.
    const seenTo = store.watched?.seenTo ?? "0";
    return [...mentionIds, ...receiptIds].some((id) => bigIntMoreThanOther(id, seenTo) === -1);
  });
  const isOpen = computed(() => store.currentConversationId === entry().conversationId);
  const isLocked = computed(() => isOutterConv(entry()) && !store.saasServiceSucess);
  const unsent = computed(() => {
    const id = entry().conversationId;
    // Searched from the end, so with several failures in this conversation the last in the list is
    // shown.
    const last = store.unsentMessages.findLast(({ conversationId, hasFailed }) => hasFailed && conversationId === id);
    return last && displayText({ ops: last.pieces });
  });

  // Shallow, so a message has to be replaced as a whole; a change inside it would not redraw the
  // row.
  const lastMessage = shallowRef<LastMessage>();
  const importantMarks = shallowRef<string[]>([]);
  const draft = ref("");
  // Immediate, so read runs right here during setup. The refs it writes must stay declared above
  // this line, or it would fail on reaching them.
  watch(conversation, read, { immediate: true });
  /** A folder shows the name of the conversation inside, which may be loaded later than its message. */
  const isPlaceKnown = computed(() => {
    // A row that is no folder, or has no message yet, has no id here and counts as known.
    const id = isFolder(entry()) && lastMessage.value?.conversationId;
    return !id || store.entryOf(id) !== undefined;
  });
  watch(isPlaceKnown, (isKnown) => {
    if (!isKnown) return;
    // The cached line may lack the name of the conversation inside. Without this step read would
    // find it again and show it unchanged.
    lastMessageCache.deleteWithConvId(entry().conversationId);
    read();
  });

  function read() {
    const shown = conversation.value;
    if (!shown) {
      // The conversation was just removed from the list, which will be redrawn.
      if (!store.entryOf(entry().conversationId)) return;
      warn(`[convCache] not find: ${entry().conversationId}`);
      // The row keeps what it shows for now. Once conversation yields a record, the watcher starts
      // read again.
      store.refreshConversationById(entry().conversationId);
      return;
    }
    /** Applies an answer, unless a newer one has come before it. */
    const take = async <Answer>(target: Ref<Answer>, answer: Promise<Answer>) => {
      const found = await answer;
      // Compared by identity, so an answer is also dropped when the same conversation has received
      // a newer record in the meantime.
      if (conversation.value === shown) target.value = found;
    };
    const { conversationId, lastMessageId, importantUsers } = shown;
    // Not the stored line, which has the language in which the draft was written.
    draft.value = displayText(store.readDraft(conversationId).content);

    // A cached message appears at once if it is still the record's last one. Otherwise the former
    // line stays until the answer below arrives, which avoids an empty row in between.
    const known = lastMessageCache.get(conversationId);
    if (known?.messageId === lastMessageId) lastMessage.value = known;
    take(lastMessage, lastMessageCache.getLastMessageFromCache({ conversation: shown }, viewer.value));

    // Without important contacts there is nothing to wait for. The external folder is asked about
    // even so, as its own list being empty does not settle the matter.
    if (importantUsers.length === 0 && !isOutterConv(shown)) importantMarks.value = [];
    else take(importantMarks, processConvVipInfo(shown, viewer.value));
  }

  // A changed draft alone need not bring a new record, so it is heard here. The event reaches all
  // rows, hence the check of the id.
  useBus("updatechatItemDraft", ({ conversationId, draftText }) => {
    if (conversationId === entry().conversationId) draft.value = draftText;
  });

  // People

  const said = computed(() => lastMessage.value?.lastMessageText);
  /** The conversation of the last message. In a folder it is another one than the row's. */
  const place = computed(() => {
    const id = lastMessage.value?.conversationId;
    // With no message, or one from the row's own conversation, this is the row's record. Names and
    // group events are resolved in this place, since a person may be called differently in each
    // group.
    return id && id !== entry().conversationId ? conversation_cache.getConv(id) : conversation.value;
  });
  const eventParts = computed(() => {
    const event = said.value?.msg;
    // Made of plain strings and of parts that stand for people, whose names are filled in later by
    // sentenceOf.
    return event ? groupEventLine(event, place.value, viewer.value) : [];
  });
  const importantUsers = computed(() => place.value?.importantUsers ?? []);
  // Everybody whose name the row may need: the sender, the people in a group event and the
  // important contacts. Plain strings in an event name nobody and add nothing.
  const personOf = usePeople(() => [
    ...(said.value?.userid ? [said.value.userid] : []),
    ...eventParts.value.flatMap((part) => (typeof part === "string" ? [] : part.userId)),
    ...importantUsers.value,
  ]);
  // Joined into one string, so that read runs when a name differs and not for every new array with
  // the same names. The marks are stored as finished texts and would otherwise keep an old name.
  watch(() => importantUsers.value.map((id) => speakerName(id)).join(), read);

  /** Only one name, to leave room for the message. */
  function speakerName(id: UserId): string {
    // Inside the folder one's own messages are marked with "我" in place of a name.
    if (isOutterConv(entry()) && id === me.value) return t("我");
    return nameInConversation(personOf(id), viewer.value, place.value, true);
  }

  // What is drawn

  const preview = computed(() => {
    const state = {
      lastMessage: lastMessage.value,
      draft: draft.value,
      unsent: unsent.value,
      importantMarks: importantMarks.value,
      isOpen: isOpen.value,
      isRead: isWatched.value && !isCalled.value,
      isLocked: isLocked.value,
    };
    // Takes no event although previewOf passes one: eventParts already comes from the msg of the
    // same last message.
    const sentenceOf = () =>
      eventParts.value.map((part) => (typeof part === "string" ? part : speakerName(part.userId))).join("");
    const speakers = { nameOf: speakerName, sentenceOf };
    // Undefined as long as the record is missing, so whoever draws the row must allow for that.
    return conversation.value && previewOf({ ...state, conversation: conversation.value }, me.value, speakers);
  });

  const time = computed(() => {
    const { modifyTime = 0 } = conversation.value ?? {};
    // The message's own time goes before the record's. With a modifyTime of 500 and a sendTime of
    // 400 the row shows 400, without a sendTime 500, and a modifyTime of 0 leaves the time empty
    // whatever the message says.
    const seconds = modifyTime && (lastMessage.value?.sendTime || modifyTime);
    // Seconds become milliseconds here. Reading now makes the text follow the clock, so it is
    // renewed without a new message.
    return seconds ? getTimeStringAuto(seconds * 1000, false, now.value).trim() : "";
  });

  return { conversation, isLocked, isWatched, ...useTitle(() => conversation.value), preview, time };
}
