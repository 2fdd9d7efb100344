/*
 * Loads the member rows of the open conversation and keeps asking who of them is online. A change
 * of the membership key starts a read, at once or after a pause, unless the rows kept from the
 * last crowd still fit. Presence has a path of its own: it is requested with each read or reuse,
 * and on a timer while the app is active and this view in front.
 */
import { computed, onScopeDispose, shallowRef, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { usePresences } from "../../../components/presence/presences.ts";
import type { MemberRow } from "../../../lib/conversation/memberOrder.ts";
import { useBus } from "../../../lib/listening.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { isWorthAsking, pollingInterval } from "./polling.ts";

/** A crowd keeps the engine busy for a while: it is asked for when somebody stays, and kept for their return. */
const CROWD = 500;
const STAYS_AFTER_MS = 500;

/** The open group's members in the order of the list, and who of them is there. */
export function useMembers(isOpen: () => boolean, isInFront: () => boolean) {
  const store = useMessage();
  const rows = shallowRef<readonly MemberRow[]>([]);
  // Rows without a user id drop out here, so the returned count can be smaller than the number of
  // rows.
  const userIds = computed(() => rows.value.flatMap((row) => ("userId" in row ? row.userId : [])));

  // Holds one crowd only: the next one read replaces it.
  let lastCrowd: { version: string; rows: readonly MemberRow[] } | undefined;

  async function read(id: ConversationId | ""): Promise<void> {
    askWhoIsThere(); // their names take longer
    const { mem, covid } = await store.getCurrConvUsers({ convId: id });
    // Another conversation may have been opened during the wait, and its list must not be
    // overwritten.
    if (covid !== store.currentConversationId) return;
    rows.value = mem;
    if (mem.length > CROWD) lastCrowd = { version: versionOfOpen(), rows: mem };
  }

  /** Whoever comes or goes leaves a line in the chat. */
  const versionOfOpen = () => `${membership.value},${store.currentConversation?.lastMessageId}`;

  // The limit is awaited after the ids are taken, so the request is about the conversation that
  // was open at the call.
  async function askWhoIsThere(): Promise<void> {
    const members = store.currentConversation?.memberList.map(({ userId }) => userId) ?? [];
    const limit = await getSwitch(FeatureSwitchKey.queryLimit);
    if (isWorthAsking(members.length, limit)) request("conversation/queryUsersOnlineStatus", { userIds: members });
  }

  /** Their company decides where people from outside stand. */
  useBus("updateExternalConvMember", (users) => {
    // Only listed members still without a company count, so news about people already placed
    // causes no second read.
    const isNews = rows.value.some((row) => "userId" in row && row.userId in users && !row.corpany);
    if (isNews) read(store.currentConversationId);
  });

  // False while closed, otherwise a joined key, so the watcher below runs only when one of these
  // values changes.
  const membership = computed(() => {
    const { conversationId, count, orderType, creatorId } = store.currentConversation ?? {};
    // Nothing tells whether an order made by hand has changed.
    const renewal = orderType === 1 && store.currentConversationEntry?.chanaged;
    return isOpen() && [conversationId, count, renewal, creatorId].join();
  });
  // Declared before the watcher, which runs at once during setup and already uses it.
  let waiting: ReturnType<typeof setTimeout> | undefined;
  watch(
    membership,
    (isKnown) => {
      clearTimeout(waiting);
      if (!isKnown) return;
      if (lastCrowd?.version === versionOfOpen()) {
        rows.value = lastCrowd.rows;
        askWhoIsThere();
        return;
      }
      // With 500 members the read starts without a pause, with 501 after 500 ms, and leaving
      // earlier cancels it.
      const isCrowd = (store.currentConversation?.count ?? 0) > CROWD;
      waiting = setTimeout(() => read(store.currentConversationId), isCrowd ? STAYS_AFTER_MS : 0);
    },
    { immediate: true },
  );
  // Being synchronous, this empties the list before the queued membership watcher can put kept
  // rows in.
  watch(
    () => store.currentConversationId,
    () => {
      rows.value = [];
    },
    { flush: "sync" },
  );
  onScopeDispose(() => clearTimeout(waiting));

  watch(
    () => store.appstatus,
    (isActive, _, onCleanup) => {
      if (!isActive) return;
      const polling = getSwitch(FeatureSwitchKey.statusInterval).then((seconds) =>
        setInterval(() => isInFront() && askWhoIsThere(), pollingInterval(seconds)),
      );
      // The timer may not exist yet when the app goes inactive, so its promise is awaited before
      // clearing.
      onCleanup(async () => clearInterval(await polling));
    },
    { immediate: true },
  );

  return { rows, count: computed(() => userIds.value.length), presenceOf: usePresences() };
}
