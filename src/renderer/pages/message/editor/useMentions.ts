/*
 * Holds the list of people offered for a mention, the chosen position in it and where it is shown.
 * `look` reads the text before the cursor and goes on only in a group conversation where `queryIn`
 * finds a query; otherwise it closes the list. The query is stored before the waiting begins.
 */
import { computed, onScopeDispose, ref, shallowRef } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import type { MemberDisplayRecord } from "../../../lib/conversation/memberOrder.ts";
import { isGroupConversation } from "../../../lib/conversation/rules.ts";
import { getAtName, userDisplayName } from "../../../lib/conversation/userNames.ts";
import { embed } from "../../../lib/content/content.ts";
import { EVERYBODY } from "../../../lib/message/richText.ts";
import { getGroupMember } from "../../../lib/messageTool/conversations.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { t, tc } from "../../../lib/translator.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { currentViewer } from "../../../store/viewer.ts";
import type { Box } from "./box.ts";
import { findMembers, type IsSpelled, mayMentionAll, queryIn } from "./mentions.ts";

/**
 * `userId` may be the `EVERYBODY` mark instead of a person, so check for it before looking up a
 * user.
 */
export interface Mentionable {
  userId: UserId | typeof EVERYBODY;
  label: string;
  company: string;
  isMessengerUser: boolean;
}

/** The people of a group, offered above the cursor while somebody types behind an "@". */
export function useMentions(box: () => Box | undefined) {
  const store = useMessage();
  // Shallow: views notice a new array, but not a change inside the present one.
  const found = shallowRef<Mentionable[]>([]);
  const index = ref(0);
  const place = ref({ left: 0, top: 0 });
  let query = "";
  let members: { of: string; users: Promise<MemberDisplayRecord[]> } | undefined;
  let isSpelled: IsSpelled = () => false;

  async function look(): Promise<void> {
    // The box may not exist yet; the empty default then leaves `quill` undefined, which ends in
    // closing.
    const [conversation, { quill } = {}] = [store.currentConversation, box()];
    const cursor = quill?.getSelection();
    const typed = quill && cursor && isGroupConversation(conversation) ? queryIn(textBefore(quill, cursor.index)) : undefined;
    // Compared with undefined, since an empty query is still a query and must not close the list.
    if (typed === undefined || !conversation) return close();
    query = typed;
    // The three run side by side, so the wait is as long as the slowest. If one fails, `look`
    // rejects.
    const [users, isOwnOrder] = await Promise.all([membersOf(conversation.conversationId), isOrderKept(), loadSpelling()]);
  }

  return { found, index, place };
}
