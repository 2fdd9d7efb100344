import { computed, onScopeDispose, ref, watch } from "vue";
import { isMenuOpen } from "../../lib/contextMenu.ts";
import { permissionDialogs } from "../../lib/permission/dialogs.ts";
import { openDialogs } from "../dialog/dialog.ts";
import { openQuestions } from "../dialogWindow/dialogBox.ts";

const isAsking = computed(() => openQuestions.value > 0 || openDialogs.size > 0 || permissionDialogs.size > 0);
const steps = ref(0);
/** It goes afterwards, if nobody has come back to it. */
const isHeld = computed(() => steps.value > 0 || isMenuOpen.value);

/** The card stays until this has ended: how it ended may have to be explained there. */
export async function holdCard<Outcome>(step: Promise<Outcome>): Promise<Outcome> {
  steps.value++;
  try {
    return await step;
  } finally {
    steps.value--;
  }
}

/** A card goes some time after nobody looks at it any more. The first reason to go counts, until somebody looks again. */
export function useClosing(close: () => void) {
  let closing: ReturnType<typeof setTimeout> | undefined;
  /** After so many milliseconds, once nothing holds the card. */
  let due: number | undefined;

  function keep(): void {
    clearTimeout(closing);
    closing = undefined;
    due = undefined;
  }

  function closeIn(delayMs: number): void {
    if (delayMs === 0) {
      keep();
      close();
      return;
    }
    if (isAsking.value) return; // pointer and focus are with what the card itself asks or explains
    due ??= delayMs;
    if (!isHeld.value) wait();
  }

  function wait(): void {
    closing ??= setTimeout(() => {
      keep();
      close();
    }, due);
  }

  watch(isAsking, (asking) => asking && keep());
  watch(isHeld, (isStillHeld) => {
    clearTimeout(closing);
    closing = undefined;
    if (!isStillHeld && due !== undefined) wait();
  });
  onScopeDispose(keep);
  return { keep, closeIn };
}
