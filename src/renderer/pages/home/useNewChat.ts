import { nextTick, onScopeDispose, shallowRef } from "vue";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { MemberPickerOptions } from "../../../bridge/selectors.ts";
import { Event } from "../../lib/event.ts";
import { isForInputMethod } from "../../lib/keyboard.ts";
import { useBus } from "../../lib/listening.ts";
import { topDialog } from "../../lib/topLayer.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { asPartOf, leadToChat } from "../../store/switching/writingAhead.ts";

/** Opens the picker for a new chat, in any tab. */
export function useNewChat(showMessageTab: () => Promise<void>) {
  /** People that are picked at the beginning. Nothing while the picker is closed. */
  const choice = shallowRef<MemberPickerOptions>();
  const choosePeople = (named: MemberPickerOptions = {}) => {
    choice.value = named;
  };
  const close = () => {
    choice.value = undefined;
  };
  useBus("showMemberPicker", choosePeople);

  function pressed(event: KeyboardEvent): void {
    const { code, ctrlKey, altKey, metaKey, shiftKey } = event;
    const isAsked = code === "KeyN" && ctrlKey && !altKey && !metaKey && !shiftKey;
    if (!isAsked || isForInputMethod(event) || topDialog()) return;
    event.preventDefault();
    event.stopPropagation();
    choosePeople();
  }
  const show = (conversation: ConversationRecord) =>
    leadToChat(async () => {
      await useMessage().showConversation(conversation);
      await showMessageTab();
      Event.$emit("currConversationClick");
      return true;
    });

  addEventListener("keydown", pressed, { capture: true });
  onScopeDispose(() => removeEventListener("keydown", pressed, { capture: true }));

  return {
    choice,
    close,

    /** Opens the chat and focuses its text box. */
    async open(conversation: ConversationRecord): Promise<void> {
      const message = useMessage();
      await leadToChat(async (_, opening) => {
        close();
        await nextTick();
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
        message.savePreconvId("");
        return asPartOf(opening, () => show(conversation));
      });
      await message.moveUp(conversation.conversationId);
      Event.$emit("scrollToConv", conversation.conversationId);
    },
  };
}
