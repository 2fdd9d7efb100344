import { computed, onScopeDispose, ref, shallowRef, watch } from "vue";
import type { ConversationId } from "../../../../../bridge/ids.ts";
import { request } from "../../../../../bridge/ipcBridge.ts";
import { FeatureSwitchKey } from "../../../../../common/codes/organisation.ts";
import { usePresences } from "../../../../components/presence/presences.ts";
import { useBus, usePushes } from "../../../../lib/listening.ts";
import { getSwitch } from "../../../../lib/switches.ts";
import { userPool } from "../../../../lib/userPool.ts";
import { useMessage } from "../../../../store/modules/Message.ts";
import type { Member } from "./barRows.ts";
import { isWorthAsking, pollingInterval } from "./polling.ts";

/**
 * Groups of this size take the engine a while, so their members are only loaded when the chat stays open, and are kept
 * afterwards.
 */
const CROWD = 500;
const STAYS_AFTER_MS = 500;

/** The sorted members of the open group, with their presence. */
export function useMembers(isOpen: () => boolean, isInFront: () => boolean) {
  const store = useMessage();
  const members = shallowRef<readonly Member[]>([]);
  const hasFailed = ref(false);

  let lastCrowd: { version: string; members: readonly Member[] } | undefined;

  async function read(id: ConversationId | ""): Promise<void> {
    askWhoIsThere(); // asked first, because loading the names takes longer
    const { mem, covid } = await store.getCurrConvUsers({ convId: id });
    if (covid !== store.currentConversationId) return;
    hasFailed.value = mem.length === 0;
    if (hasFailed.value) return;
    members.value = mem;
    if (mem.length > CROWD) lastCrowd = { version: versionOfOpen(), members: members.value };
    const gone = members.value.flatMap(({ userId, isUserDeleted }) => (isUserDeleted ? userId : []));
    if (id && gone.length > 0) request("conversation/reportReginedMembers", { conversationId: id, userIds: gone });
    // from now on their changes are reported
    for (const { userId } of members.value) userPool.addIpcPolledUserId(userId);
  }

  usePushes(({ eventName, eventData }) => {
    if (eventName !== "customevent/userUpdated") return;
    const { users } = eventData;
    if (!members.value.some(({ userId }) => users[userId])) return;
    const isCrowd = members.value === lastCrowd?.members;
    members.value = members.value.map((member) =>
      users[member.userId] ? { ...member, ...users[member.userId] } : member,
    );
    if (lastCrowd && isCrowd) lastCrowd.members = members.value;
  });

  /** Changes when people join or leave, which always adds a message to the chat. */
  const versionOfOpen = () => `${membership.value},${store.currentConversation?.lastMessageId}`;

  async function askWhoIsThere(): Promise<void> {
    const members = store.currentConversation?.memberList.map(({ userId }) => userId) ?? [];
    const limit = await getSwitch(FeatureSwitchKey.queryLimit);
    if (isWorthAsking(members.length, limit)) request("conversation/queryUsersOnlineStatus", { userIds: members });
  }

  /** People outside are sorted by their company, which is loaded later. */
  useBus("updateExternalConvMember", (users) => {
    const isNews = members.value.some(({ userId, corpany }) => userId in users && !corpany);
    if (isNews) read(store.currentConversationId);
  });

  const membership = computed(() => {
    const { conversationId, orderType, creatorId, memberList } = store.currentConversation ?? {};
    // Compared by ids, because the number stays the same when one joins and another leaves.
    const ids = memberList?.map(({ userId }) => userId);
    return isOpen() && [conversationId, orderType, creatorId, ids].join();
  });
  let waiting: ReturnType<typeof setTimeout> | undefined;
  watch(
    membership,
    (isKnown) => {
      clearTimeout(waiting);
      if (!isKnown) return;
      if (lastCrowd?.version === versionOfOpen()) {
        members.value = lastCrowd.members;
        askWhoIsThere();
        return;
      }
      const isCrowd = (store.currentConversation?.count ?? 0) > CROWD;
      waiting = setTimeout(() => read(store.currentConversationId), isCrowd ? STAYS_AFTER_MS : 0);
    },
    { immediate: true },
  );
  watch(
    () => store.currentConversationId,
    () => {
      members.value = [];
      hasFailed.value = false;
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
      onCleanup(async () => clearInterval(await polling));
    },
    { immediate: true },
  );

  return {
    members,
    /** The list could not be read. An earlier one stays. */
    hasFailed,
    retry: () => read(store.currentConversationId),
    presenceOf: usePresences(),
  };
}
