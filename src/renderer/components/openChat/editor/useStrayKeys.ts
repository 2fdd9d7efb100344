import { onScopeDispose } from "vue";
import { commandKey, isForInputMethod } from "../../../lib/keyboard.ts";
import { hasAsked } from "../../../lib/lastDone.ts";
import { topDialog } from "../../../lib/topLayer.ts";

const MESSAGES = "[role=log]";
const MEMBERS = "[role=tree]";
const LISTS = `:is(${MESSAGES}, ${MEMBERS})`;
/** What opens above the page has the keys until it closes. */
const ABOVE = ":is(dialog, [role=dialog], [popover])";
const BUTTONS = `button:not(${ABOVE} *, [role=listbox] *)`;
const IN_CARD = "[data-card] *";
/** Keys that scroll the messages, open the picked one, or move the focus. Enter is not among them: it sends. */
const KEYS_OF_LISTS = new Set([" ", "Tab", "ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End"]);
/** Keys that write nothing by themselves. */
const SILENT_KEYS = new Set(["Shift", "Control", "Alt", "Meta", "CapsLock", "ContextMenu"]);

/**
 * Lets people write after a click beside the text box, by giving it the focus when the click ends, or when the dialog,
 * card or window closes that it has opened. It cannot wait for the first letter, because an input method would miss that
 * one. Keys that the messages or members use are passed back to them, until the text box gets the focus in another way:
 * then the returned function has to be called. Space and Enter open a card that was clicked until something is written.
 */
export function useStrayKeys(isInSight: () => boolean, focus: () => void, hasText: () => boolean): () => void {
  /** The list, or the element outside of them, on which a mouse button is held. */
  let clicked: Element | null = null;
  /** The one on which it was released, until the click has ended. */
  let released: Element | null = null;
  /** Whether the person has clicked since they have moved the focus by keys. */
  let isLedByPointer = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The list that had the focus before the click, until something is written. */
  let listLeft: HTMLElement | undefined;
  /** The part of a card in it that had the focus itself. */
  let cardLeft: HTMLElement | undefined;
  /** Selects the copied words again, from which a click with Shift goes on. */
  let selectAgain: (() => void) | undefined;
  /** The list that was passed a key, until the key is released. */
  let listWithKeyDown: HTMLElement | undefined;

  function forget(): void {
    listLeft = undefined;
    cardLeft = undefined;
    selectAgain = undefined;
    released = null;
    clearTimeout(timer);
  }

  function mousePressed({ target, shiftKey, detail }: MouseEvent): void {
    const [left, goOn] = [listLeft, selectAgain];
    forget();
    isLedByPointer = true;
    clicked = target instanceof Element ? (target.closest(LISTS) ?? target) : null;
    // A menu takes the pointer over, so the page does not hear that the button is released.
    if (!clicked || clicked !== left) return;
    listLeft = left;
    if (shiftKey) goOn?.();
    // The first click has led back to the text box. While text is selected there, the browser selects no word here.
    else if (detail === 2) getSelection()?.removeAllRanges();
  }

  /** Selected text, dialogs and buttons keep the focus. */
  function focusTextBox(list: HTMLElement): void {
    if (!isInSight() || topDialog() || getSelection()?.isCollapsed === false) return;
    const card = focusedCard();
    if (!card && !hasFocus(list) && !isTextBox(document.activeElement)) return;
    focus();
    listLeft = list;
    cardLeft = card;
  }

  /** For somebody whose clicks have left the focus with a button, or with nothing. */
  function leaveButton(): void {
    const { activeElement, body } = document;
    const isNowhere = activeElement === body && getSelection()?.isCollapsed !== false;
    if (!isLedByPointer || !isInSight() || topDialog() || !(isNowhere || activeElement?.matches(BUTTONS))) return;
    const card = focusedCard();
    focus();
    if (!card) return;
    listLeft = card.closest<HTMLElement>(LISTS) ?? undefined;
    cardLeft = card;
  }

  /** Dialogs, cards and searches give the focus back to the button that has opened them. */
  function focused(): void {
    if (!clicked) setTimeout(leaveButton);
  }

  /** A drag ends elsewhere, and the release that the page may still get belongs to no click. */
  function dragged(): void {
    clicked = null;
  }

  function mouseReleased({ button }: MouseEvent): void {
    // The menu of a name copies it, for which it has to stay selected.
    released = button === 0 || clicked?.matches(LISTS) ? clicked : null;
    clicked = null;
    if (released) timer = setTimeout(clickEnded); // after the click, which picks a message
  }

  function clickEnded(): void {
    const place = released;
    forget();
    if (place instanceof HTMLElement && place.matches(LISTS)) focusTextBox(place);
    else if (!place?.closest(ABOVE)) leaveButton();
  }

  function handBack(event: Event, list: HTMLElement, again: Event): void {
    listLeft = undefined;
    getSelection()?.removeAllRanges();
    list.focus({ preventScroll: true, focusVisible: false });
    event.stopPropagation();
    // The browser's own action for the key would happen in the text box.
    if (!list.dispatchEvent(again)) event.preventDefault();
  }

  /** As the browser does it for a button that has the focus. */
  function openCard(event: KeyboardEvent, card: HTMLElement): void {
    hasAsked(); // the key has come to the text box, but was no letter
    event.preventDefault();
    event.stopPropagation();
    if (!event.repeat) card.click();
  }

  function keyPressed(event: KeyboardEvent): void {
    // Arrow keys lead from message to message, and to the buttons in them. In a dialog or card Tab only leads to its
    // next field: what opened it was clicked all the same.
    const place = event.target instanceof Element ? event.target : document.body;
    if (event.key === "Tab" ? !place.closest(ABOVE) : place.closest(LISTS)) isLedByPointer = false;
    if (released && isTextBox(event.target)) clickEnded(); // on a busy page the key comes before the timer
    if (!listLeft || SILENT_KEYS.has(event.key)) return;
    const isText = isForInputMethod(event) || (event.key === " " && hasText());
    const isFromBox = !isText && isTextBox(event.target);
    if (isFromBox && cardLeft?.isConnected && opens(event) && !hasText()) openCard(event, cardLeft);
    else if (isFromBox && isOfList(event, listLeft)) {
      listWithKeyDown = listLeft;
      handBack(event, listLeft, new KeyboardEvent(event.type, event));
    } else listLeft = undefined;
  }

  function keyReleased(): void {
    // Somebody who moves through the members by keys goes on with them, and Enter opens a chat.
    if (listWithKeyDown?.matches(MESSAGES) && hasFocus(listWithKeyDown)) focusTextBox(listWithKeyDown);
    listWithKeyDown = undefined;
  }

  function menuWanted(event: MouseEvent): void {
    if (listLeft && isTextBox(event.target)) handBack(event, listLeft, new MouseEvent(event.type, event));
  }

  /** Selected text keeps the focus only until it is copied, because an input method would miss the next letter. */
  function copied(): void {
    const [from, selection] = [document.activeElement, getSelection()];
    if (!from || !isFree(from) || !isInSight() || selection?.isCollapsed !== false) return;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    // The text is read from the selection during this event, and the selection ends with the focus.
    setTimeout(() => {
      focus();
      listLeft = from.closest<HTMLElement>(LISTS) ?? undefined;
      cardLeft = undefined;
      selectAgain = () => selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset);
    });
  }

  /** For somebody who has reached the messages by keys, or has selected text in them or above them. */
  function pressedElsewhere(event: KeyboardEvent): void {
    const { target, key } = event;
    if (event.defaultPrevented || !isInSight() || !(target instanceof Element)) return;
    // A button with a menu still has the focus when that closes.
    const isLeft = isLedByPointer && !target.closest(LISTS) && target.matches(BUTTONS);
    if (!writes(event) && !(isLeft && KEYS_OF_LISTS.has(key))) return;
    // The browser writes the letter into the element that has the focus after this event.
    if (isFree(target)) focus();
  }

  const listening = new AbortController();
  const first = { capture: true, signal: listening.signal };
  addEventListener("mousedown", mousePressed, first);
  addEventListener("mouseup", mouseReleased, first);
  addEventListener("dragstart", dragged, first);
  addEventListener("keydown", keyPressed, first);
  addEventListener("keyup", keyReleased, first);
  addEventListener("focusin", focused, first);
  addEventListener("contextmenu", menuWanted, first);
  addEventListener("copy", copied, first);
  addEventListener("keydown", pressedElsewhere, { signal: listening.signal });
  onScopeDispose(() => {
    listening.abort();
    forget();
  });
  return forget;
}

/** A click on a member can leave the focus with a part of the list. */
const hasFocus = (list: HTMLElement): boolean =>
  document.activeElement === list || (list.matches(MEMBERS) && list.contains(document.activeElement));

/** Whether nothing at this place takes letters, so that they are for the text box. */
const isFree = (place: Element): boolean =>
  (place === document.body || place.closest(LISTS) !== null || place.matches(BUTTONS)) &&
  !place.matches("input, textarea, [contenteditable]");

/** The part of a card that has the focus. */
function focusedCard(): HTMLElement | undefined {
  const { activeElement } = document;
  return activeElement instanceof HTMLElement && activeElement.matches(IN_CARD) && isFree(activeElement)
    ? activeElement
    : undefined;
}

const isTextBox = (target: EventTarget | null): boolean =>
  target instanceof Element && target.matches("[role=textbox][aria-multiline]");

const opens = ({ key, ctrlKey, altKey, metaKey, shiftKey }: KeyboardEvent): boolean =>
  (key === " " || key === "Enter") && !ctrlKey && !altKey && !metaKey && !shiftKey;

function isOfList(event: KeyboardEvent, list: HTMLElement): boolean {
  if (event.metaKey || (event.altKey && !list.matches(MEMBERS))) return false;
  return event.ctrlKey ? commandKey(event).toLowerCase() === "c" : KEYS_OF_LISTS.has(event.key);
}

function writes(event: KeyboardEvent): boolean {
  if (event.altKey || event.metaKey) return false;
  return event.ctrlKey ? commandKey(event).toLowerCase() === "v" : event.key.length === 1 && event.key !== " ";
}
