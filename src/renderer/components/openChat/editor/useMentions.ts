import { onScopeDispose, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import type { Piece } from "../../../lib/content/content.ts";
import { mentionPiece } from "../../../lib/content/embeds.ts";
import type { MemberDisplayRecord } from "../../../lib/conversation/memberOrder.ts";
import { nicknamesIn } from "../../../lib/conversation/peopleKeys.ts";
import { getGroupMember } from "../../../lib/conversation/requests.ts";
import { isGroupConversation } from "../../../lib/conversation/rules.ts";
import { getAtName } from "../../../lib/conversation/userNames.ts";
import { EVERYBODY } from "../../../lib/message/richText.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { currentViewer } from "../../../store/viewer.ts";
import type { Box } from "./box.ts";
import { findMembers, type IsSpelled, mayMentionAll, queryIn } from "./mentions.ts";

/** "Everybody" has no record of a member. */
export type Mentionable = MemberDisplayRecord | { userId: typeof EVERYBODY; count: number };

interface Group {
  id: ConversationId;
  members: MemberDisplayRecord[];
  isSorted: boolean;
  /** When they were asked for. */
  asked: number;
}

/** Offers members of the group at the cursor while somebody types behind an "@". */
export function useMentions(box: () => Box | undefined) {
  const store = useMessage();
  const found = shallowRef<Mentionable[]>([]);
  const index = ref(0);
  const cursor = ref({ left: 0, top: 0 });
  let query = "";
  let group: Group | undefined;
  let loading: Promise<void> | undefined;
  let isSpelled: IsSpelled = () => false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Searches after the typed letter is painted. */
  function lookSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(look);
  }

  function look(): void {
    clearTimeout(timer);
    timer = undefined;
    const typed = typedQuery();
    const conversation = store.currentConversation;
    const isKnown = group?.id === conversation?.conversationId;
    if (conversation && typed !== undefined && !isKnown) {
      loading ??= load(conversation.conversationId).finally(() => {
        loading = undefined;
      });
    }
    // Whoever was gone to by keys stays chosen while others join or leave. If that person leaves, nobody is chosen:
    // Enter must not call somebody else.
    const chosen = found.value[index.value]?.userId;
    const isSameList = found.value.length > 0 && typed === query;
    found.value = conversation && typed !== undefined && isKnown ? whoIsMeant(conversation, typed) : [];
    index.value = isSameList ? found.value.findIndex(({ userId }) => userId === chosen) : 0;
  }

  function whoIsMeant(conversation: ConversationRecord, typed: string): Mentionable[] {
    if (!group) return [];
    query = typed;
    const me = currentViewer().user.userId;
    const nicknames = nicknamesIn(conversation);
    const people = findMembers(group.members, { query, me, nicknames, isSorted: group.isSorted, isSpelled });
    const isAllOffered = query === "" && people.length > 0 && mayMentionAll(conversation, me);
    return isAllOffered ? [{ userId: EVERYBODY, count: people.length }, ...people] : people;
  }

  function typedQuery(): string | undefined {
    const quill = box()?.quill;
    const range = quill?.getSelection();
    if (!quill || !range || range.length > 0 || !isGroupConversation(store.currentConversation)) return undefined;
    const [leaf, offset] = quill.getLeaf(range.index);
    const text = leaf?.value();
    const typed = typeof text === "string" ? queryIn(text.slice(0, offset)) : undefined;
    const bounds = typed === undefined ? undefined : quill.getBounds(range.index - typed.length - 1);
    if (bounds) cursor.value = { left: bounds.left, top: bounds.top };
    return typed;
  }

  async function load(id: ConversationId): Promise<void> {
    const asked = performance.now();
    const [{ users }, isOrderKept, { match }] = await Promise.all([
      getGroupMember(id),
      getSwitch(FeatureSwitchKey.useCustomAtOrder),
      import("pinyin-pro"), // loaded on demand, because its dictionary is large
    ]);
    if (store.currentConversationId !== id || (group && group.asked > asked)) return;
    isSpelled = (name, wanted) => match(name, wanted) !== null;
    group = users.length > 0 ? { id, members: users, isSorted: !isOrderKept, asked } : undefined;
    if (!group) return; // the next letter loads them again
    look();
  }

  /** Closes the list when the cursor leaves the "@" for which it was opened. */
  function follow(): void {
    if (found.value.length > 0 && !timer && typedQuery() !== query) close();
  }

  function close(): void {
    if (found.value.length > 0) found.value = [];
  }

  function choose(at = index.value): void {
    follow();
    const [chosen, { quill, insert } = {}] = [found.value[at], box()];
    const end = quill?.getSelection(true)?.index;
    if (!chosen || !quill || !insert || end === undefined) return;
    close();
    quill.setSelection(end - query.length - 1, query.length + 1, "silent");
    insert([pieceOf(chosen)]);
  }

  function pieceOf(chosen: Mentionable): Piece {
    const name = "count" in chosen ? t("所有人") : getAtName(chosen, currentViewer(), store.currentConversation);
    return mentionPiece(chosen.userId, name);
  }

  /** For Enter that comes before the members: it is meant for what was typed until then, and people write on. */
  async function chooseLate({ quill, insert, cursor, holdPlace, release }: Box, typed: string, otherwise: () => void) {
    const id = store.currentConversationId;
    const end = holdPlace();
    await loading;
    release(end);
    const conversation = store.currentConversation;
    if (!conversation || conversation.conversationId !== id) return;
    const [chosen] = whoIsMeant(conversation, typed);
    const called = { index: end.index - typed.length - 1, length: typed.length + 1 };
    if (chosen && quill.getText(called) === `@${typed}`) insert([pieceOf(chosen)], called);
    else if (cursor().index === end.index) otherwise();
    else insert([{ insert: "\n" }], end); // what was ended with Enter stays apart from what was written since
    look();
  }

  /**
   * Answers whether the list uses the key. `otherwise` is called when Enter came before the members, and nobody
   * matches.
   */
  function takes(key: string, otherwise: () => void): boolean {
    if (timer) look();
    const [made, typed] = [box(), typedQuery()];
    if (key === "Enter" && loading && made && typed !== undefined) {
      chooseLate(made, typed, otherwise);
      return true;
    }
    follow();
    const { length } = found.value;
    if (length === 0) return false;
    switch (key) {
      case "Enter":
      case "Tab":
        choose();
        return true;
      case "ArrowUp":
        index.value = (length + Math.max(index.value, 0) - 1) % length;
        return true;
      case "ArrowDown":
        index.value = (index.value + 1) % length;
        return true;
      case "ArrowLeft":
      case "ArrowRight":
        return true;
      case "Escape":
        close();
        return true;
      default:
        return false;
    }
  }

  watch([() => store.currentConversationId, () => store.currentConversation?.count], ([id], [before]) => {
    // The members of the open group have changed. The list stays until the new ones are here.
    if (id && id === before && found.value.length > 0) {
      load(id);
      return;
    }
    group = undefined;
    close();
  });
  addEventListener("click", close);
  onScopeDispose(() => {
    removeEventListener("click", close);
    clearTimeout(timer);
  });

  return { found, index, cursor, lookSoon, follow, choose, takes };
}
