import { nextTick } from "vue";
import { Event } from "../../lib/event.ts";
import { useMessage } from "../modules/Message.ts";
import { aimAt, asPartOf, hasWritten, leadToChat } from "./writingAhead.ts";

/**
 * For a dialog over the open chat. What is typed behind its submission is meant for the text box that had the keys
 * before, and reaches it as soon as it can be used again. `submit` answers whether the dialog has closed by that. If
 * not, it gets back the keys and what was typed.
 */
export function leadBack(submit: () => Promise<boolean>): Promise<boolean> {
  const id = useMessage().currentConversationId;
  return leadToChat(async (_, opening) => {
    opening.isReturn = true;
    if (!(await submit())) return false;
    await nextTick(); // the dialog gives the focus back
    const { activeElement } = document;
    if (!id || !(activeElement instanceof HTMLElement) || !activeElement.closest(".chat-column")) return false;
    // Somebody who goes through the messages by keys stays there.
    if (!hasWritten(opening) && !activeElement.closest(".editor")) return false;
    activeElement.blur();
    return asPartOf(opening, () =>
      leadToChat(async () => {
        if (!aimAt(id, opening)) return false;
        Event.$emit("currConversationClick");
        return true;
      }),
    );
  });
}
