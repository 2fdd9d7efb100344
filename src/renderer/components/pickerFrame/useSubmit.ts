import { nextTick, onScopeDispose, ref } from "vue";
import type { Turns } from "./useTurns.ts";

/** Submits what is picked, with all that is still being worked out. `submit` is called once at a time. */
export function useSubmit(turns: Turns, { canSubmit, submit }: { canSubmit: () => boolean; submit: () => unknown }) {
  const isSubmitting = ref(false);
  let isGone = false;
  onScopeDispose(() => {
    isGone = true;
  });

  async function submitAll(): Promise<void> {
    if (isSubmitting.value || !(canSubmit() || turns.isPicking.value)) return;
    isSubmitting.value = true;
    try {
      if (!(await turns.areDone())) return;
      await nextTick(); // a parent may only now tell that something was picked
      if (canSubmit() && !isGone) await submit();
    } finally {
      isSubmitting.value = false;
    }
  }

  return {
    isSubmitting,
    submit: submitAll,
    /** Enter. Whoever types many names may have missed that one of them is unknown, so it comes back first. */
    confirm(): void {
      const [word] = turns.unknown.value;
      if (word === undefined) submitAll();
      else turns.takeBack(word);
    },
  };
}
