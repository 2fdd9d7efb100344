import { nextTick } from "vue";
import { hiddenEditor } from "../../lib/conversation/rules.ts";
import { topDialog } from "../../lib/topLayer.ts";
import { useMessage } from "../modules/Message.ts";
import { isFolder } from "./folders.ts";

/*
 * Whoever has chosen a chat writes on at once, however long it takes to open. Until its text box is there, the keys
 * belong to a field that nobody sees: from the box of the chat that is being left, words would go to the wrong people.
 */

type Take = (written: string) => void;

/** What somebody has asked for last. What was asked for before must not lead away from it any more. */
let latest: symbol | undefined;
let field: HTMLTextAreaElement | undefined;
let cameFrom: Element | null = null;
let isComposing = false;
let take: Take | undefined;

/** `open` says whether the chat is open then. It may lead to others that do the same. */
export async function leadToChat(open: (isWanted: () => boolean) => Promise<boolean>): Promise<boolean> {
  const own = Symbol();
  const isWanted = () => latest === own;
  latest = own;
  holdKeys();
  let isOpen = false;
  try {
    isOpen = await open(isWanted);
    await nextTick(); // the text box holds the words of this chat then, and has asked for the keys
  } finally {
    if (isWanted()) arrive(isOpen);
  }
  return isOpen;
}

/** Of a text box that wants the focus. It gets that with what was written ahead, at once where nobody waits for a chat. */
export function takeKeys(taker: Take): void {
  take = taker;
  handOver();
}

/** Somebody wants another chat instead, or none. */
export function stopWaiting(): void {
  latest = undefined;
  giveBack();
}

function holdKeys(): void {
  const { activeElement, body } = document;
  // Whoever goes from chat to chat by keys stays in the list.
  if (activeElement?.matches("[role=listbox]") || (field && activeElement === field)) return;
  field ??= makeField();
  // Somebody has turned to something else, and chosen anew from there.
  if (activeElement !== body) field.value = "";
  cameFrom = activeElement;
  // Outside of an open dialog nothing takes keys.
  (topDialog() ?? body).append(field);
  field.focus({ preventScroll: true });
}

function arrive(isOpen: boolean): void {
  latest = undefined;
  const { currentConversation } = useMessage();
  const isWritable = currentConversation && !isFolder(currentConversation) && !hiddenEditor(currentConversation);
  if (isOpen && topDialog()?.contains(cameFrom)) returnToDialog();
  else if (isOpen && isWritable) handOver();
  else giveBack();
}

/** Somebody was led to the chat from outside, and still writes in a dialog over it. */
function returnToDialog(): void {
  const written = field?.value;
  giveBack();
  if (written && document.activeElement === cameFrom) document.execCommand("insertText", false, written);
}

/** A box that is made only now takes the keys later, and an input method keeps them to the end of its word. */
function handOver(): void {
  if (latest || isComposing || !take) return;
  if (topDialog()) return; // below it the box would get the cursor, but no focus
  const [taker, written] = [take, field?.value ?? ""];
  take = undefined;
  dropField();
  taker(written);
}

function giveBack(): void {
  take = undefined;
  const isFocused = document.activeElement === field;
  const written = field?.value;
  dropField();
  if (!isFocused || !(cameFrom instanceof HTMLElement)) return;
  cameFrom.focus({ preventScroll: true });
  // Somebody looks for something else than a chat, and has written on.
  if (written && cameFrom instanceof HTMLInputElement) document.execCommand("insertText", false, written);
}

function dropField(): void {
  isComposing = false; // nobody tells the end of a word whose field goes
  if (!field) return;
  field.remove();
  field.value = "";
}

function makeField(): HTMLTextAreaElement {
  const made = document.createElement("textarea");
  made.tabIndex = -1;
  // Where the text box will be: there an input method shows its words.
  made.style = "position: fixed; right: 40%; bottom: 96px; width: 1px; height: 1px; padding: 0; border: 0; opacity: 0";
  // A dialog that is left gives the focus back to what somebody has used in it.
  made.addEventListener("focusin", (event) => event.stopPropagation());
  made.addEventListener("compositionstart", () => {
    isComposing = true;
  });
  made.addEventListener("compositionend", () => {
    isComposing = false;
    queueMicrotask(handOver); // the field has the word only then
  });
  return made;
}
