import { onScopeDispose, ref } from "vue";
import { type Content, isBlank, objectionTo } from "../../../lib/content/content.ts";

const TIP_MS = 1000;

/** Sends the content of the text box. If that is not possible, the content stays and a tip says why. */
export function useSending(deliver: (content: Content) => void) {
  const tip = ref("");
  let timer: ReturnType<typeof setTimeout> | undefined;
  let sentAt = Number.NEGATIVE_INFINITY;
  onScopeDispose(() => clearTimeout(timer));

  function show(text: string): void {
    tip.value = text;
    clearTimeout(timer);
    timer = setTimeout(() => {
      tip.value = "";
    }, TIP_MS);
  }

  function send(content: Content): void {
    const objection = objectionTo(content);
    // A quick second Enter after sending finds an empty box and must not show the tip for empty messages.
    const isRepeated = isBlank(content) && performance.now() - sentAt < TIP_MS;
    if (objection && !isRepeated) show(objection);
    if (objection) return;
    sentAt = performance.now();
    deliver(content);
  }

  return { tip, send };
}
