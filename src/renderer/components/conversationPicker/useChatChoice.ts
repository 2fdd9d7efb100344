/*
 * Brings a list of latest chats, a search and the creation of a new chat together into one choice.
 * Ticks from both lists pass through the turns and end in the picks of usePickedChats. Submitting
 * first checks where the messages would go, then turns the picks into chats and hands them to
 * done. A new chat passes the same check but leaves the picks out. The keyword decides which list
 * receives the keys.
 */
import { computed, ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { ChatSelection, MemberPickerOptions, MemberPickerResult } from "../../../bridge/selectors.ts";
import { agrees } from "../../lib/appHelper.ts";
import { isNeedShowExternalShareTips } from "../../lib/conversation/rights.ts";
import { isOutterConv } from "../../lib/conversation/rules.ts";
import { canOpenChatWith } from "../../lib/permission/visiting.ts";
import type { ResultRow } from "../../lib/search/rows.ts";
import { t } from "../../lib/translator.ts";
import { enterExternalFolder, leaveExternalFolder } from "../../store/externalFolder.ts";
import { useMessage } from "../../store/modules/Message.ts";
import type { ConversationEntry, ConversationList } from "../../store/modules/message/state.ts";
import { useUser } from "../../store/modules/User.ts";
import { handleMemberPickerSubmit } from "../../store/newChats.ts";
import { useTurns } from "../pickerFrame/useTurns.ts";
import { type MessageTarget, objectionTo } from "./objections.ts";
import { idOfRow, isRowPicked, leadsOutside, takesForward } from "./targets.ts";
import { tell } from "./telling.ts";
import { usePickedChats } from "./usePickedChats.ts";

export const newChat: MemberPickerOptions = { pickerType: "CreateConversationType", isAlwaysChooseMyself: true };

/** Methods of the two lists, for passing on keys. */
interface Steered {
  list: { onChatListPickerUp(): void; onChatListPickerDown(): void; onChatListPickerEnter(): void } | null;
  /**
   * press answers whether the search used the key; isAtEnd says whether the caret stands behind
   * the last character.
   */
  search: { press(key: string, isAtEnd: boolean): boolean; active: string } | null;
}

interface Choice {
  option?: ChatSelection["option"];
  /** The messages to be sent: some may not go to every chat. */
  messages?: readonly PageMessage[];
}

/** Chooses chats from the latest ones, from a search, or by creating a new one. */
export function useChatChoice(
  given: () => Choice,
  { views, confirm }: { views: () => Steered; confirm: () => void },
  done: (chats: ConversationRecord[]) => void,
) {
  const store = useMessage();
  const { picked, remove, toggleConversation, togglePerson, aim, chats } = usePickedChats();
  const keyword = ref("");
  const turns = useTurns(keyword);
  const isSearching = computed(() => keyword.value.trim() !== "");
  /** The id of the active row. */
  const active = ref("");

  /** The order when the picker was opened, so that rows do not move below the pointer. */
  const latest = shallowRef<ConversationList>([]);
  watch(
    () => store.conversations,
    (now) => {
      // An empty list is not kept, so a store that fills later still reaches the picker. From the
      // first list with entries on, updates are ignored.
      if (latest.value.length === 0) latest.value = now;
    },
    { immediate: true },
  );
  // Index 0 holds the latest chats, index 1 the folder of other companies; press relies on this
  // order. isForCompany is declared further down, which works because a computed runs only when it
  // is first read.
  const levels = computed(() => {
    const { filterDismissedGroup } = given().option ?? {};
    const offered = (entries: ConversationList, isInFolder: boolean) =>
      entries.filter(
        (entry) =>
          (!filterDismissedGroup || takesForward(entry, isInFolder)) && !(isForCompany() && leadsOutside(entry)),
      );
    // Unlike the latest chats, the folder is read from the store each time, so its rows follow
    // changes.
    return [offered(latest.value, false), offered(store.outerconvs, true)];
  });

  /** Documents of the drive. */
  const isForCompany = () => given().option?.pickerType === "notaroType";

  // The row may still be a promise, for a search that has not answered yet. take decides what
  // happens to it: takeFound toggles, addFound only adds.
  function pickFound(row: ResultRow | Promise<ResultRow | undefined>, take = takeFound): void {
    turns.pickTyped(row, take);
    active.value = ""; // so that Enter confirms the choice instead of ticking the row that was active before
  }

  /** Whoever types a name once more still wants that chat. */
  const addFound = async (row: ResultRow): Promise<boolean> =>
    isRowPicked(row, picked.value, useUser().currUserInfo.userId) || takeFound(row);

  // Answers true when the tick was changed or the folder was opened, false when nothing happened.
  async function takeFound(row: ResultRow): Promise<boolean> {
    if (row.type !== "user" && row.type !== "conversation") return false;
    const chat = row.type === "conversation" ? row.conversation : undefined;
    const person = row.type === "user" ? row.user : undefined;
    if (person && !(await canOpenChatWith(person))) return false;
    // levels filters only the two lists of chats, so a row from the search has to be checked here.
    if (isForCompany() && (chat ? leadsOutside(chat) : person?.isExternal)) {
      await tell(t("暂不支持选择外部联系人"));
      return false;
    }
    if (person) return togglePerson(person);
    // Only a conversation gets this far, as people returned above and other rows at the top. The
    // folder is no chat itself, so it is opened instead of ticked.
    if (!isOutterConv(chat!)) return toggleConversation(chat!);
    enterExternalFolder("picker");
    return true;
  }

  // The turn is registered under the id of the row, the same kind of id that active holds, so
  // press can ask whether that row is still changing.
  const pick = (entry: ConversationEntry) => turns.pick(() => toggleConversation(entry), idOfRow(entry));

  // An objection ends the attempt with a message. Otherwise the person is asked to agree, but only
  // if a tip about sharing outside is needed.
  async function mayGo(target: MessageTarget): Promise<boolean> {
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
    // This comes before chats(), which creates missing chats: after a refusal none may have been
    // created.
    if (!(await mayGo(aim()))) return;
    const chosen = await chats();
    // The list is empty when no chat could be created for any of the picked people. Then done is
    // not called and the picks stay.
    if (chosen.length > 0) done(chosen);
  }

  /** A new chat replaces the earlier choice. */
  async function submitNew(result: MemberPickerResult): Promise<void> {
    // The result may be one record or a list, so it is wrapped and flattened; records without a
    // userId are dropped.
    const people = [result].flat().flatMap((record) => ("userId" in record ? record : []));
    const isOutside = people.some(({ isExternal }) => isExternal);
    // Two colleagues make a group inside and one does not. As soon as one person is external, the
    // whole chat counts as outside.
    if (!(await mayGo({ isOutside, isInsideGroup: !isOutside && people.length > 1 }))) return;
    const chat = await handleMemberPickerSubmit(people, "", false);
    if (chat) done([chat]);
  }

  /** Enter ticks the active row, then confirms. Answers whether the key was used. */
  function press({ key, target }: KeyboardEvent): boolean {
    const { list, search } = views();
    if (isSearching.value) {
      // With "abc" typed, a caret at 3 is at the end and one at 1 is not, so the search can leave
      // arrow keys to the text field.
      const { selectionEnd, value } = target as HTMLInputElement;
      return search?.press(key, selectionEnd === value?.length) ?? false;
    }
    const isInFolder = store.currentLevel.picker === 1;
    // The order of the cases matters. Enter goes to the list only while a row is active and not
    // changing; otherwise it confirms. ArrowLeft and Escape are used only inside the folder, and
    // elsewhere the answer is false so that the caller can handle them.
    if (key === "ArrowDown") list?.onChatListPickerDown();
    else if (key === "ArrowUp") list?.onChatListPickerUp();
    else if (key === "Enter" && active.value && !turns.isChanging(active.value)) list?.onChatListPickerEnter();
    else if (key === "Enter") confirm();
    else if (isInFolder && (key === "ArrowLeft" || key === "Escape")) leaveExternalFolder("picker");
    else return false;
    return true;
  }

  // An empty id becomes undefined, so that no active row looks the same in both modes.
  const activeRow = computed(() => (isSearching.value ? views().search?.active : active.value) || undefined);

  return {
    picked,
    remove,
    pick,
    turns,
    keyword,
    isSearching,
    active,
    activeRow,
    levels,
    pickFound: (row: ResultRow) => pickFound(row),
    // Enter in the search must not untick a chat that is already picked, so addFound replaces the
    // toggling of a click.
    pickEntered: (row: ResultRow | Promise<ResultRow | undefined>) => pickFound(row, addFound),
    submit,
    submitNew,
    press,
  };
}
