import { nextTick, onScopeDispose, ref } from "vue";
import type { Turns } from "./useTurns.ts";

/** Does all that follows the key or click by which somebody submits. */
export type Lead = (work: () => Promise<void>) => Promise<unknown>;

interface Submission {
  canSubmit: () => boolean;
  submit: () => unknown;
  lead?: Lead;
}

/** Submits what is picked, with all that is still being worked out. `submit` is called once at a time. */
export function useSubmit(turns: Turns, { canSubmit, submit, lead = (work) => work() }: Submission) {
  const isSubmitting = ref(false);
  let isGone = false;
  onScopeDispose(() => {
    isGone = true;
  });

  async function submitAll(): Promise<void> {
    if (isSubmitting.value || !(canSubmit() || turns.isPicking.value)) return;
    isSubmitting.value = true;
    try {
      await lead(async () => {
        if (!(await turns.areDone())) return;
        await nextTick(); // a parent may only now tell that something was picked
        if (canSubmit() && !isGone) await submit();
      });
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
