import { nextTick } from "vue";
import { hiddenEditor } from "../../lib/conversation/rules.ts";
import { Event } from "../../lib/event.ts";
import { topDialog } from "../../lib/topLayer.ts";
import { useMessage } from "../modules/Message.ts";

/*
 * Lets people write as soon as they have chosen a conversation, however long it takes to open. Until its text box is
 * ready, an invisible field takes the keys. In the text box of the previous conversation, the text could be sent to the
 * wrong people.
 */

type Take = (written: string) => void;

/** Identifies the last request. Earlier ones must not open their conversation any more. */
let latest: symbol | undefined;
let field: HTMLTextAreaElement | undefined;
let cameFrom: Element | null = null;
let isComposing = false;
let take: Take | undefined;

/** `open` answers whether the conversation is open in the end. It may call this function again. */
export async function leadToChat(open: (isWanted: () => boolean) => Promise<boolean>): Promise<boolean> {
  const own = Symbol();
  const isWanted = () => latest === own;
  latest = own;
  holdKeys();
  let isOpen = false;
  try {
    isOpen = await open(isWanted);
    await nextTick(); // by then the text box contains the draft of this conversation and has asked for the focus
  } finally {
    if (isWanted()) arrive(isOpen);
  }
  return isOpen;
}

/**
 * Called by a text box that wants the focus. It gets the text written so far, at once if no conversation is being
 * opened.
 */
export function takeKeys(taker: Take): void {
  take = taker;
  handOver();
}

/** Gives up the requested conversation, because something else is opened. */
export function stopWaiting(): void {
  latest = undefined;
  giveBack();
}

function holdKeys(): void {
  const { activeElement, body } = document;
  // Somebody who moves through the list by keys keeps the focus there.
  if (activeElement?.matches("[role=listbox]") || (field && activeElement === field)) return;
  field ??= makeField();
  // The person has used another element since, so the text written before is dropped.
  if (activeElement !== body) field.value = "";
  cameFrom = activeElement;
  // While a dialog is open, elements outside of it cannot have the focus.
  (topDialog() ?? body).append(field);
  field.focus({ preventScroll: true });
}

function arrive(isOpen: boolean): void {
  latest = undefined;
  const { currentConversation } = useMessage();
  if (isOpen && topDialog()?.contains(cameFrom)) returnToDialog();
  else if (!isOpen || !currentConversation) giveBack();
  else if (hiddenEditor(currentConversation)) turnToSheet();
  else handOver();
}

/** A notification or link has opened the conversation while the person writes in a dialog, which keeps the focus. */
function returnToDialog(): void {
  const written = field?.value;
  giveBack();
  if (written && document.activeElement === cameFrom) document.execCommand("insertText", false, written);
}

/**
 * Passes the text to the text box. Does nothing until the box exists, and until an input method has finished its word.
 */
function handOver(): void {
  if (latest || isComposing || !take) return;
  if (topDialog()) return; // while a dialog is open, the text box would get the cursor but not the focus
  const [taker, written] = [take, field?.value ?? ""];
  take = undefined;
  dropField();
  taker(written);
}

/** Where there is no text box, the messages of the conversation or the rows of the folder get the keys. */
function turnToSheet(): void {
  const isFocused = document.activeElement === field;
  take = undefined;
  dropField();
  // From a field for text, the browser would hand on the ring even after a click.
  if (isFocused) Event.$emit("currConversationClick", { focusVisible: false });
}

function giveBack(): void {
  take = undefined;
  const isFocused = document.activeElement === field;
  const written = field?.value;
  dropField();
  if (!isFocused || !(cameFrom instanceof HTMLElement)) return;
  cameFrom.focus({ preventScroll: true });
  // The person has typed on in a search field from which no conversation was opened.
  if (written && cameFrom instanceof HTMLInputElement) document.execCommand("insertText", false, written);
}

function dropField(): void {
  isComposing = false; // there is no `compositionend` when the field is removed
  if (!field) return;
  field.remove();
  field.value = "";
}

function makeField(): HTMLTextAreaElement {
  const made = document.createElement("textarea");
  made.tabIndex = -1;
  // At the place of the text box, because input methods show their candidates there.
  made.style = "position: fixed; right: 40%; bottom: 96px; width: 1px; height: 1px; padding: 0; border: 0; opacity: 0";
  // Dialogs remember the last focused element to restore it when they close, which must not be this field.
  made.addEventListener("focusin", (event) => event.stopPropagation());
  made.addEventListener("compositionstart", () => {
    isComposing = true;
  });
  made.addEventListener("compositionend", () => {
    isComposing = false;
    queueMicrotask(handOver); // the field contains the word only after the event
  });
  return made;
}
