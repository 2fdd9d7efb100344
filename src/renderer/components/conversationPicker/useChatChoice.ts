import { computed, ref, shallowRef, watch } from "vue";
import type { ConversationInRow, ConversationRecord } from "../../../bridge/conversation.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { ChatSelection, MemberPickerOptions, MemberPickerResult } from "../../../bridge/selectors.ts";
import { agrees } from "../../lib/appHelper.ts";
import { isNeedShowExternalShareTips } from "../../lib/conversation/rights.ts";
import { isOutterConv } from "../../lib/conversation/rules.ts";
import { enterExternalFolder, leaveExternalFolder } from "../../store/externalFolder.ts";
import { useMessage } from "../../store/modules/Message.ts";
import type { ConversationList } from "../../store/modules/message/state.ts";
import { handleMemberPickerSubmit } from "../../store/newChats.ts";
import { type Aim, objectionTo } from "./objections.ts";
import { takesForward } from "./targets.ts";
import { tell } from "./telling.ts";
import { usePickedChats } from "./usePickedChats.ts";

export const newChat: MemberPickerOptions = { pickerType: "CreateConversationType", isAlwaysChooseMyself: true };

/** What a picker's views for the list and for what is found offer to its keys. */
interface Steered {
  list: { onChatListPickerUp(): void; onChatListPickerDown(): void; onChatListPickerEnter(): void } | null;
  search: { press(key: string, isAtEnd: boolean): boolean; active: string } | null;
}

interface Choice {
  option?: ChatSelection["option"];
  /** What is to go there: not all of it may go everywhere. */
  messages?: readonly PageMessage[];
}

/** Chats are chosen from the latest, from a search, or by making a new one. */
export function useChatChoice(
  given: () => Choice,
  { views, submitAll }: { views: () => Steered; submitAll: () => void },
  done: (chats: ConversationRecord[]) => void,
) {
  const store = useMessage();
  const { picked, remove, toggleConversation, togglePerson, aim, chats } = usePickedChats();
  const keyword = ref("");
  const isSearching = computed(() => keyword.value.trim() !== "");
  /** The row of the list on which the keys are. */
  const active = ref("");

  /** As they stood when the picker opened: rows that move would be missed by a click. */
  const latest = shallowRef<ConversationList>([]);
  watch(
    () => store.conversations,
    (now) => {
      if (latest.value.length === 0) latest.value = now;
    },
    { immediate: true },
  );
  const levels = computed(() => {
    const offered = (entries: ConversationList, isInFolder: boolean) =>
      given().option?.filterDismissedGroup ? entries.filter((entry) => takesForward(entry, isInFolder)) : entries;
    return [offered(latest.value, false), offered(store.outerconvs, true)];
  });

  async function pickFound(found: UserRecord | ConversationInRow): Promise<void> {
    if ("conversationId" in found && isOutterConv(found)) {
      keyword.value = "";
      enterExternalFolder("picker");
    } else if (await ("conversationId" in found ? toggleConversation(found) : togglePerson(found))) {
      keyword.value = "";
      active.value = ""; // Enter means that the choice is made, not the row where the keys were before
    }
  }

  async function mayGo(target: Aim): Promise<boolean> {
    const { option, messages } = given();
    const objection = await objectionTo(target, option?.pickerType, messages);
    if (objection) {
      await tell(objection);
      return false;
    }
    const tips = await isNeedShowExternalShareTips(target.isOutside);
    return !tips.isNeed || agrees({ message: tips.tip });
  }

  async function submit(): Promise<void> {
    if (!(await mayGo(aim()))) return;
    const chosen = await chats();
    if (chosen.length > 0) done(chosen);
  }

  /** The new chat alone is what was chosen. */
  async function submitNew(result: MemberPickerResult): Promise<void> {
    const people = [result].flat().flatMap((record) => ("userId" in record ? record : []));
    const isOutside = people.some(({ isExternal }) => isExternal);
    if (!(await mayGo({ isOutside, isInsideGroup: !isOutside && people.length > 1 }))) return;
    const chat = await handleMemberPickerSubmit(people, "", false);
    if (chat) done([chat]);
  }

  /** Enter ticks, and once more it is done. Whether the key means something here. */
  function press({ key, target }: KeyboardEvent): boolean {
    const { list, search } = views();
    if (isSearching.value) {
      const { selectionEnd, value } = target as HTMLInputElement;
      return search?.press(key, selectionEnd === value?.length) ?? false;
    }
    const isInFolder = store.currentLevel.picker === 1;
    if (key === "ArrowDown") list?.onChatListPickerDown();
    else if (key === "ArrowUp") list?.onChatListPickerUp();
    else if (key === "Enter" && active.value) list?.onChatListPickerEnter();
    else if (key === "Enter") submitAll();
    else if (isInFolder && (key === "ArrowLeft" || key === "Escape")) leaveExternalFolder("picker");
    else return false;
    return true;
  }

  const activeRow = computed(() => (isSearching.value ? views().search?.active : active.value) || undefined);

  return {
    ...{ picked, remove, toggleConversation, keyword, isSearching, active, activeRow, levels },
    ...{ pickFound, submit, submitNew, press },
  };
}
