import { computed, nextTick, shallowRef, watch } from "vue";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcInvokeWindow, ipcSendMsgByWinId } from "../../bridge/pageHelpers.ts";
import type { TypedAhead } from "../../bridge/windowMessages.ts";
import { hasAsked, isInForeignPageSince, isInTextSince } from "./lastDone.ts";
import { makeStandIn, type StandIn } from "./standIn.ts";
import { beforeModal, topDialog } from "./topLayer.ts";

/*
 * Lets people type into a field that is still on its way, such as that of a picker whose code has to be loaded, or which
 * needs an answer first. An invisible field takes the keys until then. In the text box, a name could be sent to the open
 * chat.
 */

/** Longer than a busy page needs to draw what is loaded. */
const DRAWN_WITHIN_MS = 2000;
const LOOKS_EVERY_MS = 20;
/** Whoever pauses that long has seen that the field does not come. */
const PAUSE_MS = 800;
/** Keys that do something with the text before them. */
const ACTING_KEYS = new Set(["Enter", "Escape", "Tab", "ArrowUp", "ArrowDown"]);
export const TEXT_FIELDS = "input:not([type=checkbox], [type=radio], [tabindex='-1']), textarea";

interface Awaited {
  /** Whether the field is in another window. */
  isInWindow?: boolean;
  /** Calls of `leadToField` that are still at work. */
  running: number;
  /** In their order: texts, and the keys between them. */
  typed: (string | KeyboardEvent)[];
  /** When the last key was pressed. */
  pressedAt: number;
  /** What had the focus before. */
  cameFrom: Element | null;
  /** Focuses the field. Only there once the field is. */
  focus?: () => void;
}

const awaited = shallowRef<Awaited>();
let standIn: StandIn | undefined;

/** Whether somebody is typing for a field that is on its way. No other field should take the focus then. */
export const isFieldAwaited = computed(() => awaited.value !== undefined);

/** For a window that opens so long after it was asked for: whether the next key is meant for a text in this one. */
export const isWriting = (sinceMs: number, pauseMs: number): boolean =>
  isInForeignPageSince(sinceMs) || (awaited.value?.isInWindow !== true && isInTextSince(sinceMs, pauseMs));

/** Whether somebody is writing a text, and not for a field that is on its way. */
export const isInText = (): boolean => awaited.value === undefined && isInTextSince(0);

export const hasTypedAhead = (): boolean =>
  awaited.value !== undefined && (awaited.value.typed.length > 0 || standIn?.field.value !== "");

/**
 * To be called in the event of the key or button that leads to a field. `open` answers whether the field is there or
 * about to be drawn. If not, what was typed for it is dropped, and the focus returns to where it was. Several steps on
 * the way to the same field can each be a call. One that comes late, when the person writes again, takes no keys.
 */
export async function leadToField<Answer>(open: () => Promise<Answer>, isInWindow = false): Promise<Answer> {
  if (isInText()) return open();
  awaited.value ??= holdKeys();
  const own = awaited.value;
  own.isInWindow = isInWindow;
  own.running += 1;
  let answer: Answer | undefined;
  try {
    answer = await open();
    return answer;
  } finally {
    own.running -= 1;
    setTimeout(giveUp, answer ? DRAWN_WITHIN_MS : 0, own);
  }
}

/**
 * The same for a field in another window, which gets the keys only once it is shown: what was typed here by then goes
 * there. `opening` answers the id of that window.
 */
export async function leadToWindow(opening: Promise<WindowId | undefined>): Promise<void> {
  if (!globalThis.document?.hasFocus()) return;
  const left = new Promise((resolve) => addEventListener("blur", resolve, { once: true }));
  await leadToField(async () => {
    const id = await opening.catch(() => undefined);
    if (!id) return;
    await Promise.race([left, hasKeys(id)]);
    if (!awaited.value || !standIn) return;
    const typed = [...awaited.value.typed.splice(0), standIn.takeText()].map((one) =>
      typeof one === "string" ? one : { key: one.key, code: one.code, shiftKey: one.shiftKey },
    );
    if (typed.some(Boolean)) ipcSendMsgByWinId(id, "typedAhead", typed);
    hasAsked();
    end(awaited.value);
  }, true);
}

async function hasKeys(window: WindowId): Promise<void> {
  const latest = performance.now() + DRAWN_WITHIN_MS;
  while (performance.now() < latest && !(await ipcInvokeWindow(window, "isFocused"))) {
    await new Promise((resolve) => setTimeout(resolve, LOOKS_EVERY_MS));
  }
}

/** Where the next key went when this window or one of its fields got the focus. A field that comes later is empty then. */
let firstKey: { field: Element | null; at: number } | undefined;
function noteFirstKey(): void {
  const { activeElement: field } = document;
  firstKey = { field, at: isTextField(field) ? (field.selectionStart ?? 0) : 0 };
}
globalThis.addEventListener?.("focus", noteFirstKey, { capture: true });

const isTextField = (element: Element | null): element is HTMLInputElement | HTMLTextAreaElement =>
  element?.matches(TEXT_FIELDS) === true;

/** Takes what was typed for a field of this window before it had the keys. The field may have the next letters already. */
export function takeFromWindow(sent: TypedAhead): void {
  const typed = sent.map((one) =>
    typeof one === "string" ? one : new KeyboardEvent("keydown", { ...one, bubbles: true, cancelable: true }),
  );
  // On a busy machine this window does not know yet what it is to show.
  if (!awaited.value && document.activeElement === document.body) leadToField(async () => true);
  const { activeElement: field } = document;
  if (awaited.value) awaited.value.typed.unshift(...typed);
  else if (isTextField(field)) enterBefore(typed, field);
}

async function enterBefore(typed: Awaited["typed"], field: HTMLInputElement | HTMLTextAreaElement): Promise<void> {
  if (field.selectionStart !== field.selectionEnd) return enter(typed); // in the place of the former search
  const behind = field.value.length - (field.selectionEnd ?? 0);
  const at = firstKey?.field === field ? firstKey.at : 0;
  field.setSelectionRange(at, at);
  await enter(typed);
  const end = field.value.length - behind;
  field.setSelectionRange(end, end);
}

/**
 * Calls `focus`, which focuses a field that has opened. If it was awaited, it gets what was typed meanwhile, as soon as
 * an input method has finished its word.
 */
export function takeTyped(focus: () => void): void {
  if (awaited.value) {
    awaited.value.focus = focus;
    handOver();
  } else focus();
}

/**
 * Answers a function for what has the awaited field, to be called when it is closed: if the field has not come by then,
 * the next keys are meant for the page again.
 */
export function leavingField(): () => void {
  const own = awaited.value;
  return () => own && own === awaited.value && end(own);
}

function holdKeys(): Awaited {
  const { activeElement: cameFrom, body } = document;
  standIn ??= makeStandIn({ pressed, wordEnded: handOver, left });
  standIn.holdKeys(topDialog() ?? body);
  return { running: 0, typed: [], pressedAt: Number.NEGATIVE_INFINITY, cameFrom };
}

function pressed(event: KeyboardEvent): void {
  const { key, ctrlKey, altKey, metaKey } = event;
  if (!awaited.value || !standIn || ctrlKey || altKey || metaKey) return;
  awaited.value.pressedAt = performance.now();
  if (!ACTING_KEYS.has(key) && (key !== "Backspace" || standIn.field.value)) return;
  event.preventDefault();
  event.stopPropagation();
  awaited.value.typed.push(standIn.takeText(), event);
}

async function handOver(): Promise<void> {
  const own = awaited.value;
  if (!own?.focus || !standIn || standIn.isComposing()) return;
  own.focus();
  if (standIn.hasFocus()) return; // a hidden field cannot have it
  const typed = [...own.typed, standIn.remove()];
  awaited.value = undefined;
  await enter(typed);
}

/** The next real key comes after all of these, because nothing here waits for more than the page's own updates. */
async function enter(typed: Awaited["typed"]): Promise<void> {
  for (const one of typed) {
    if (typeof one !== "string") press(one);
    else if (one) document.execCommand("insertText", false, one);
    await nextTick();
  }
}

function press(event: KeyboardEvent): void {
  const { activeElement } = document;
  const isUnused = activeElement?.dispatchEvent(new KeyboardEvent(event.type, event));
  if (!isUnused || event.key !== "Tab") return;
  // The browser moves the focus only for real keys.
  const fields = [...document.querySelectorAll<HTMLElement>(TEXT_FIELDS)].filter((field) => field.checkVisibility());
  fields[fields.indexOf(activeElement as HTMLElement) + (event.shiftKey ? -1 : 1)]?.focus();
}

/** The field does not come. The rest of what is being typed for it must not get into another one. */
function giveUp(own: Awaited): void {
  if (awaited.value !== own || own.running > 0 || own.focus) return;
  const pause = own.pressedAt + PAUSE_MS - performance.now();
  if (pause > 0) setTimeout(giveUp, pause, own);
  else end(own);
}

function end({ cameFrom }: Awaited): void {
  const hadFocus = standIn?.hasFocus();
  awaited.value = undefined;
  standIn?.remove();
  if (hadFocus && cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true });
}

/** Whoever has put the focus elsewhere has turned to something else. Another window may have it for a moment. */
function left(): void {
  const own = awaited.value;
  if (!own || topDialog() || standIn?.hasFocus()) return;
  if (document.activeElement === document.body) standIn?.field.focus({ preventScroll: true });
  else end(own);
}

/** A field that is there before its dialog has opened could not have the focus until now. */
watch(topDialog, handOver, { flush: "post" });

beforeModal((dialog) => {
  if (!awaited.value || !standIn?.hasFocus()) return undefined;
  if (standIn.isComposing() && dialog.querySelector(TEXT_FIELDS)) standIn.moveInto(dialog);
  return awaited.value.cameFrom;
});
