import type { Range } from "quill/core";
import { onScopeDispose } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { toast } from "../../../lib/appHelper.ts";
import { joined, type Piece } from "../../../lib/content/content.ts";
import { error } from "../../../lib/log.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";
import type { Box } from "./box.ts";

/** `into`: the open conversation if left out. */
export type InsertSoon = (read: () => Piece[] | Promise<Piece[]>, into?: ConversationId) => Promise<void>;

/**
 * Inserts pieces that take time to prepare. They are inserted in the order of the requests, where the cursor was then,
 * and only into the conversation for which they were requested.
 */
export function useInsertions(
  box: () => Box | undefined,
  conversationId: () => ConversationId,
  /** Called when something was requested for the open conversation. */
  requested: () => void,
) {
  const store = useMessage();
  const user = useUser();
  let last = Promise.resolve();
  let waiting = 0;
  let isGone = false;
  onScopeDispose(() => {
    isGone = true;
  });

  const insertSoon: InsertSoon = (read, id = conversationId()) => {
    const writer = user.currUserInfo.userId;
    const place = conversationId() === id ? box()?.holdPlace() : undefined;
    if (place) requested();
    waiting += 1;
    last = last.then(async () => {
      try {
        const pieces = await read();
        await new Promise<void>((resolve) => (box()?.whenAtRest ?? queueMicrotask)(resolve));
        if (pieces.length > 0 && user.currUserInfo.userId === writer) put(id, pieces, place);
      } catch (cause) {
        error(`[editor] ${cause instanceof Error ? cause.message : cause}`);
        toast(t("添加失败"));
      }
      if (place) box()?.release(place);
      waiting -= 1;
    });
    return last;
  };

  function put(id: ConversationId, pieces: Piece[], place?: Range): void {
    const open = !isGone && conversationId() === id && box();
    if (open) open.insert(pieces, place);
    else {
      const draft = store.readDraft(id);
      store.updateConversationDraft(id, { ...draft, content: joined(draft.content, pieces) });
    }
  }

  return { insertSoon, isBusy: (): boolean => waiting > 0, settled: (): Promise<void> => last };
}
