import { onScopeDispose, type ShallowRef, shallowRef } from "vue";
import type { ConversationMember, ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { NativeResult } from "../../../bridge/native.ts";
import { ConversationRefusal } from "../../../common/codes/conversation.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { keepConversationCurrent } from "../../lib/listening.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";

type Change = (record: ConversationRecord) => Partial<ConversationRecord>;

export interface Group {
  /** Kept up to date. */
  record: Readonly<ShallowRef<ConversationRecord>>;
  /**
   * Answers whether the work has succeeded; a failure is shown. `change` is applied at once, before the engine's push.
   */
  order(work: Promise<NativeResult>, change?: Change, failure?: string): Promise<boolean>;
}

/** Keeps the record of a group up to date as long as it is shown. */
export function useGroup(first: ConversationRecord): Group {
  const record = shallowRef(first);
  let isShown = true;
  onScopeDispose(() => {
    isShown = false;
    appHelper.getContext().$dialog.close(); // closes a question about this group
  });

  keepConversationCurrent(record);

  async function order(work: Promise<NativeResult>, change?: Change, failure = ""): Promise<boolean> {
    const answer = await work;
    if (!isShown) return false;
    const isDone = answer.code === 0 || answer.code === ConversationRefusal.unchanged;
    if (isDone) {
      record.value = { ...record.value, ...change?.(record.value) };
    } else {
      const message = [failure, reasonOf(answer)].filter(Boolean).join("\n");
      // A separate dialog, so that an open question is not replaced.
      appHelper.getContext().dialog.show({ type: "info", title: "", message, buttons: [t("确定")], partMount: true });
    }
    return isDone;
  }

  return { record, order };
}

/** Applies the same change to each of these members. */
export const membersWith =
  (userIds: readonly UserId[], fields: Partial<ConversationMember>): Change =>
  ({ memberList }) => {
    const changed = new Set(userIds);
    return {
      memberList: memberList.map((member) => (changed.has(member.userId) ? { ...member, ...fields } : member)),
    };
  };
