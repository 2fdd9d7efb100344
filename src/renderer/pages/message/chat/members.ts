import { computed, onScopeDispose, shallowReactive, shallowRef, watch } from "vue";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { ipcBridge } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { Presence } from "../../../components/presence/presence.ts";
import type { MemberRow } from "../../../lib/conversation/memberOrder.ts";
import { useMessage } from "../../../store/modules/Message.ts";

const ASK_EVERY_MS = 180_000;
/** In larger groups nobody looks for a single person's state. */
const MOST_ASKED = 2000;
/** A crowd keeps the engine busy for a while: it is asked for when somebody stays. */
const CROWD = 500;
const STAYS_AFTER_MS = 500;

const { request, onPush, removePushListener } = new ipcBridge();

/** The open group's members in the order of the list, and who of them is there. */
export function useMembers(isOpen: () => boolean) {
  const store = useMessage();
  const rows = shallowRef<readonly MemberRow[]>([]);
  const states = shallowReactive(new Map<UserId, number>());
  const userIds = computed(() => rows.value.flatMap((row) => ("userId" in row ? row.userId : [])));

  async function read(id: ConversationId | ""): Promise<void> {
    const { mem, covid } = await store.getCurrConvUsers({ convId: id });
    if (covid !== store.currentConversationId) return;
    rows.value = mem;
    askWhoIsThere();
  }

  function askWhoIsThere(): void {
    const { length } = userIds.value;
    if (length > 0 && length < MOST_ASKED) {
      request("conversation/queryUsersOnlineStatus", { userIds: userIds.value });
    }
  }

  function hear({ eventName, eventData }: AnyPush): void {
    if (eventName !== "users/onlineStatusChange") return;
    for (const entry of eventData.usersStatus) {
      for (const [userId, state] of Object.entries(entry)) states.set(userId as UserId, state);
    }
  }

  const membership = computed(() => {
    const { conversationId, count, orderType, creatorId } = store.currentConversation ?? {};
    return isOpen() && [conversationId, count, orderType, creatorId].join();
  });
  let waiting: ReturnType<typeof setTimeout> | undefined;
  watch(
    membership,
    (isKnown) => {
      clearTimeout(waiting);
      if (!isKnown) return;
      const isCrowd = (store.currentConversation?.count ?? 0) > CROWD;
      waiting = setTimeout(() => read(store.currentConversationId), isCrowd ? STAYS_AFTER_MS : 0);
    },
    { immediate: true },
  );
  watch(
    () => store.currentConversationId,
    () => {
      rows.value = [];
    },
    { flush: "sync" },
  );
  onPush(hear);
  const timer = setInterval(askWhoIsThere, ASK_EVERY_MS);
  onScopeDispose(() => {
    removePushListener(hear);
    clearInterval(timer);
    clearTimeout(waiting);
  });

  function presenceOf(userId: UserId): Presence {
    const state = states.get(userId);
    if (state === 1) return "online";
    return state === undefined || state === 2 ? "offline" : "away";
  }

  return { rows, count: computed(() => userIds.value.length), presenceOf };
}
