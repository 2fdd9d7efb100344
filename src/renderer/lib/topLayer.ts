import { type InjectionKey, inject, provide, shallowReactive } from "vue";
import { focusWithoutRing } from "./focusRing.ts";

/** Open modal dialogs, the uppermost one last. */
const modalDialogs = shallowReactive<HTMLDialogElement[]>([]);

/** What had the focus without a ring when a dialog was opened over it. */
const clickedBefore = new WeakMap<HTMLDialogElement, Element>();

type TextField = HTMLInputElement | HTMLTextAreaElement;
/** Where the cursor was when a dialog was opened. The browser gives a field the focus back, but not always its cursor. */
const cursorIn = new WeakMap<Element, [number | null, number | null]>();
const isTextField = (element: Element | null): element is TextField =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && element.selectionStart !== null);

export const topDialog = (): HTMLDialogElement | undefined => modalDialogs.at(-1);

/** What gets the focus when a dialog closes, if the element that had it is gone by then. */
const returnsTo = new WeakMap<HTMLDialogElement, Element>();
let askBefore: (dialog: HTMLDialogElement) => Element | null | undefined = () => undefined;

/** Calls `ask` before a dialog takes the focus. Its answer gets the focus back if what has it now does not last. */
export function beforeModal(ask: typeof askBefore): void {
  askBefore = ask;
}

export function openModal(dialog: HTMLDialogElement): void {
  const lasting = askBefore(dialog);
  if (lasting) returnsTo.set(dialog, lasting);
  const below = document.activeElement;
  if (below && !below.matches(":focus-visible")) clickedBefore.set(dialog, below);
  const field = lasting ?? below;
  if (isTextField(field)) cursorIn.set(field, [field.selectionStart, field.selectionEnd]);
  dialog.showModal();
  modalDialogs.push(dialog);
}

/** Closes the dialog and returns the focus to the element that had it. No ring appears where none was. */
export function closeModal(dialog: HTMLDialogElement): void {
  const at = modalDialogs.indexOf(dialog);
  if (at >= 0) modalDialogs.splice(at, 1);
  dialog.close();
  const lasting = returnsTo.get(dialog);
  const isLost = document.activeElement === document.body || dialog.contains(document.activeElement);
  if (isLost && lasting instanceof HTMLElement) lasting.focus({ preventScroll: true });
  const below = document.activeElement;
  if (isTextField(below) && cursorIn.has(below)) below.setSelectionRange(...cursorIn.get(below)!);
  const hasNewRing = below === clickedBefore.get(dialog) && below?.matches(":focus-visible");
  if (hasNewRing && below instanceof HTMLElement) focusWithoutRing(below);
  clickedBefore.delete(dialog);
}

const IN_SIGHT: InjectionKey<() => boolean> = Symbol("in sight");

/**
 * To be called by components that keep hidden pages. The dialogs of a hidden page are hidden too: otherwise a modal one
 * would block the page in sight.
 */
export function providePageVisibility(isShown: () => boolean): void {
  const isAroundShown = usePageVisibility();
  provide(IN_SIGHT, () => isAroundShown() && isShown());
}

/** Whether the page of this component is visible. */
export const usePageVisibility = (): (() => boolean) => inject(IN_SIGHT, () => () => true, true);
