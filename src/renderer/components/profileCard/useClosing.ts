import { computed, onScopeDispose, ref, watch } from "vue";
import { isMenuOpen } from "../../lib/contextMenu.ts";
import { permissionDialogs } from "../../lib/permission/dialogs.ts";
import { openDialogs } from "../dialog/dialog.ts";
import { openQuestions } from "../dialogWindow/dialogBox.ts";

/** A click outside the card may show somebody else's card instead, which takes this long at most. */
const CLICKED_ELSEWHERE_MS = 200;

const isAsking = computed(() => openQuestions.value > 0 || openDialogs.size > 0 || permissionDialogs.size > 0);
const steps = ref(0);
const isBusy = computed(() => steps.value > 0);
/** A closing waits until this is false, and is dropped if somebody uses the card again. */
const isHeld = computed(() => isBusy.value || isMenuOpen.value);

/** Keeps the card open until this step has ended, because its result may have to be shown there. */
export async function holdCard<Outcome>(step: Promise<Outcome>): Promise<Outcome> {
  steps.value++;
  try {
    return await step;
  } finally {
    steps.value--;
  }
}

/** Closes a card some time after it is no longer used. The shortest time counts, until the card is used again. */
export function useClosing(close: () => void) {
  let closing: ReturnType<typeof setTimeout> | undefined;
  /** The waiting time in milliseconds, once nothing holds the card. */
  let due: number | undefined;
  /** Somebody has gone on to something outside the card. */
  let hasGoneOn = false;

  function keep(): void {
    hasGoneOn = false;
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
    if (isAsking.value) return; // pointer and focus are in a dialog of the card
    if (delayMs < (due ?? Number.POSITIVE_INFINITY)) {
      clearTimeout(closing);
      closing = undefined;
      due = delayMs;
    }
    if (!isHeld.value) wait();
  }

  function leave(): void {
    if (isAsking.value) return;
    hasGoneOn = true;
    closeIn(CLICKED_ELSEWHERE_MS);
  }

  function wait(): void {
    closing ??= setTimeout(() => {
      keep();
      close();
    }, due);
  }

  watch(isAsking, (asking) => {
    if (!asking) return;
    // After a click outside the card, the question comes from what was clicked there.
    const isFromElsewhere = hasGoneOn && !isBusy.value;
    keep();
    if (isFromElsewhere) close();
  });
  // A menu that opens while the card is closing belongs to something else, so it does not stop that.
  watch(isBusy, () => {
    clearTimeout(closing);
    closing = undefined;
  });
  watch(isHeld, (isStillHeld) => {
    if (!isStillHeld && due !== undefined) wait();
  });
  onScopeDispose(keep);
  return { keep, closeIn, leave };
}
