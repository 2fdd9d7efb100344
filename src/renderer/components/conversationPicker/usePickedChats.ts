/*
 * Keeps up to nine picks, each either the record of a chat or a person for whom no chat was found
 * in the cache. Both ways of toggling end in the same function, which compares picks by id and
 * enforces the limit. From the resulting list, aim derives what the checks before sending need,
 * and chats makes real conversations, creating those that are missing.
 */
import { shallowRef } from "vue";
import type { ConversationInRow, ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { toast } from "../../lib/appHelper.ts";
import { getConvDisplayName, getUserIdFromSingleConv } from "../../lib/conversation/conversationNames.ts";
import { isExternalConv, isSingleConversation } from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { t } from "../../lib/translator.ts";
import { recordOfChat } from "../../store/chatRecords.ts";
import { useUser } from "../../store/modules/User.ts";
import { handleMemberPickerSubmit } from "../../store/newChats.ts";
import { currentViewer } from "../../store/viewer.ts";
import type { MessageTarget } from "./objections.ts";
import { tell } from "./telling.ts";

/** A chat, or a person whose chat does not exist yet. */
export type PickedChat = ConversationRecord | UserRecord;

const MOST = 9;

/**
 * A person and the chat with them have different ids and would count as two picks. togglePerson
 * prevents this by looking for the chat first.
 */
export const idOfPick = (pick: PickedChat) => ("conversationId" in pick ? pick.conversationId : pick.userId);

/** The picked chats, in the order in which they were picked. */
export function usePickedChats() {
  // Shallow, so only a new array is noticed: every change has to assign a list instead of altering
  // the present one.
  const picked = shallowRef<readonly PickedChat[]>([]);

  const remove = (pick: PickedChat) => {
    picked.value = picked.value.filter((other) => idOfPick(other) !== idOfPick(pick));
  };

  /** Answers whether the tick was changed. More than the limit is refused. */
  async function toggle(pick: PickedChat): Promise<boolean> {
    // Taken before the removal, which doubles as the test for a ticked chat. With nine picks, one
    // of them leaves eight, and 8 < 9 means it was unticked. A tenth leaves nine, so the limit
    // refuses it.
    const { length } = picked.value;
    remove(pick);
    if (picked.value.length < length) return true;
    if (length >= MOST) {
      await tell(t("最多选择{a}个聊天", { a: MOST }), { title: "", buttons: [t("确定")] });
      return false;
    }
    picked.value = [...picked.value, pick];
    return true;
  }

  async function toggleConversation({ conversationId }: Pick<ConversationInRow, "conversationId">): Promise<boolean> {
    const record = await recordOfChat(conversationId);
    if (!record) {
      toast(t("会话异常"));
      return false;
    }
    // The shown name is stored in a copy, since a record's own name can be empty. All waiting is
    // done before toggle, which then counts and changes the list without a pause.
    const name = await getConvDisplayName(record, currentViewer());
    return toggle({ ...record, name: name || record.name });
  }

  /** A person whose chat exists is picked as that chat. */
  function togglePerson(person: UserRecord): Promise<boolean> {
    const me = useUser().currUserInfo.userId;
    // The id of the signed-in person is needed to tell which of the two members is the other one.
    const chat = conversation_cache
      .peekAll()
      .find((record) => isSingleConversation(record) && getUserIdFromSingleConv(record, me) === person.userId);
    return chat ? toggleConversation(chat) : toggle(person);
  }

  function aim(): MessageTarget {
    const outside = picked.value.filter((pick) =>
      "conversationId" in pick ? isExternalConv(pick) : pick.isExternal && pick.corpany,
    );
    // The answers sum up all picks, so several can be true at once: a group inside and one outside
    // give both isOutside and isInsideGroup.
    return {
      isOutside: outside.length > 0,
      isOutsidePerson: outside.some((pick) => "conversationId" in pick && isSingleConversation(pick)),
      isInsideGroup: picked.value.some(
        (pick) => !("conversationId" in pick) || !(isExternalConv(pick) || isSingleConversation(pick)),
      ),
    };
  }

  /** All picked chats. Missing ones are created; people for whom that fails are named. */
  async function chats(): Promise<ConversationRecord[]> {
    const made: ConversationRecord[] = [];
    const failed: string[] = [];
    for (const pick of picked.value) {
      if ("conversationId" in pick) continue;
      // One after the other, because each may show a dialog.
      const chat = await handleMemberPickerSubmit([pick.userId], "", false).catch(() => null);
      // null stands for a creation without a result and for one that threw, so one failure does
      // not stop the rest.
      if (chat) made.push(chat);
      else failed.push(pick.name);
    }
    if (failed.length > 0) {
      await tell(t("无法与以下人员创建聊天：{a}", { a: failed.join(t("、")) }), { buttons: [t("确定")] });
    }
    // Existing chats come first in the order of picking, then the created ones.
    return [...picked.value.flatMap((pick) => ("conversationId" in pick ? pick : [])), ...made];
  }

  return { picked, remove, toggleConversation, togglePerson, aim, chats };
}
