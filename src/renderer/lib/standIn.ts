import { isForInputMethod } from "./keyboard.ts";

/** Longer than a busy input method needs for a letter. */
const LETTER_WITHIN_MS = 300;

/** What a second click does by itself. */
const OF_SECOND_CLICK = ["mousedown", "dblclick"] as const;

export type StandIn = ReturnType<typeof makeStandIn>;

interface Hearers {
  /** Gets the keys that no input method uses. */
  pressed(event: KeyboardEvent): void;
  /** The field itself can only take words. */
  pasted?(event: ClipboardEvent): void;
  /** An input method has finished its word, which would be lost with the focus. */
  wordEnded(): void;
  /** The focus has gone elsewhere. */
  left?(): void;
}

/** An invisible field that has the keys until the one for which somebody types is ready. */
export function makeStandIn({ pressed, pasted, wordEnded, left }: Hearers) {
  const field = document.createElement("textarea");
  let isComposing = false;
  let letterDue: ReturnType<typeof setTimeout> | undefined;

  function setComposing(is: boolean): void {
    clearTimeout(letterDue);
    isComposing = is;
  }

  function endWord(): void {
    setComposing(false);
    queueMicrotask(wordEnded); // the field contains the word only after the event
  }

  field.tabIndex = -1;
  // At the place of the text box, because input methods show their candidates there.
  field.style = "position: fixed; right: 40%; bottom: 96px; width: 1px; height: 1px; padding: 0; border: 0; opacity: 0";
  // Dialogs remember the last focused element to restore it when they close, which must not be this field.
  field.addEventListener("focusin", (event) => event.stopPropagation());
  if (pasted) field.addEventListener("paste", pasted);
  if (left) field.addEventListener("blur", () => setTimeout(left));
  field.addEventListener("compositionstart", () => setComposing(true));
  field.addEventListener("compositionend", endWord);
  field.addEventListener("keydown", (event) => {
    if (!isForInputMethod(event)) pressed(event);
    else if (!event.isComposing) {
      // An input method takes a key at first, and shows its letter a moment later.
      setComposing(true);
      letterDue = setTimeout(endWord, LETTER_WITHIN_MS);
    }
  });

  /**
   * The first click of a double click has led to this field, and often closed what was clicked. The second one is not
   * meant for what was below that.
   */
  function clickedAgain(event: MouseEvent): void {
    if (event.detail < 2 || document.activeElement !== field) return;
    event.preventDefault(); // the focus stays
    event.stopPropagation();
  }

  function takeText(): string {
    const text = field.value;
    field.value = "";
    return text;
  }

  return {
    field,
    takeText,
    isComposing: (): boolean => isComposing,
    hasFocus: (): boolean => document.activeElement === field,
    /** Takes the keys from the page, or from its uppermost dialog: others have none. */
    holdKeys(place: HTMLElement): void {
      field.autofocus = false;
      for (const type of OF_SECOND_CLICK) addEventListener(type, clickedAgain, true);
      place.append(field);
      field.focus({ preventScroll: true });
    },
    /** Moves into a dialog that is about to open, and keeps the keys there. No word that is being composed is lost. */
    moveInto(dialog: HTMLDialogElement): void {
      dialog.moveBefore(field, dialog.firstChild); // all other ways to move an element take the focus from it
      field.autofocus = true;
    },
    /** Removes the field, and answers what was typed. A word that is being composed ends as it is. */
    remove(): string {
      if (isComposing) field.blur();
      setComposing(false);
      for (const type of OF_SECOND_CLICK) removeEventListener(type, clickedAgain, true);
      field.remove();
      return takeText();
    },
  };
}
