import { nextTick, shallowRef, watch } from "vue";
import type { ConversationId } from "../../../bridge/ids.ts";
import { ask } from "../../lib/appHelper.ts";
import { hiddenEditor } from "../../lib/conversation/rules.ts";
import { Event } from "../../lib/event.ts";
import { hasInputMethod } from "../../lib/keyboard.ts";
import { sendsWithControl } from "../../lib/sendKey.ts";
import { makeStandIn, type StandIn } from "../../lib/standIn.ts";
import { topDialog } from "../../lib/topLayer.ts";
import { t } from "../../lib/translator.ts";
import { isFieldAwaited } from "../../lib/typingAhead.ts";
import { useMessage } from "../modules/Message.ts";
import { addToChat, type Written } from "./addingToChat.ts";

/*
 * Lets people write as soon as they have chosen a conversation, however long it takes to open. Until its text box is
 * ready, an invisible field takes the keys. In the text box of the previous conversation, the text could be sent to the
 * wrong people.
 */

/** Most people have begun to write by then. */
const WRITES_WITHIN_MS = 400;

/** A file or picture that was pasted, or words, which the key that sends may have ended. */
export type Step = { pasted: DataTransfer } | { words: string; isEnded: boolean };

/** A person's choice of a conversation, from the key or click until its text box has the keys. */
export interface Opening {
  /** Unknown until the engine has found or created the conversation. */
  id?: ConversationId;
  /** What was written for it and has not reached it yet. */
  written: Written;
  /** What was done from the first pasted file or picture on. Only the text box can take it. */
  behind: Step[];
  /** The element with the focus while the conversation is being opened. */
  holder: Element | null;
  /** When it was chosen, by the page's clock. */
  since: number;
  /** Nested calls that are still at work. */
  running: number;
  isOpen: boolean;
  /** The person was in this conversation before. */
  isReturn?: boolean;
}

/** Says whether to go on: the person has not chosen anything else, or has written something for this conversation. */
export type IsWanted = () => boolean;
type Open = (isWanted: IsWanted, opening: Opening) => Promise<boolean>;
type Take = (written: string, behind: Step[]) => void;

/** The last choice. Earlier ones must not open their conversation any more. */
let current: Opening | undefined;
/** The choice of which a call is a part. */
let around: Opening | undefined;
let standIn: StandIn | undefined;
let cameFrom: Element | null = null;
let take: Take | undefined;

/**
 * Steps that begin with a pasted file or picture, for conversations that the person has left before they were open. Only
 * a text box can read it, and adds all of them.
 */
export const stepsLeft = shallowRef<readonly { id: ConversationId; steps: Step[] }[]>([]);

/** `open` answers whether the conversation is open in the end. */
export async function leadToChat(open: Open): Promise<boolean> {
  const opening = around ?? begin();
  opening.running += 1;
  // A dialog that has closed has taken the field with it.
  if (opening === current && document.activeElement === document.body) holdKeys(opening);
  let isOpen = false;
  try {
    isOpen = await open(() => opening === current || hasText(opening), opening);
    await nextTick(); // by then the text box contains the draft of this conversation and has asked for the focus
  } finally {
    opening.running -= 1;
    opening.isOpen ||= isOpen;
    if (opening.running === 0) {
      if (opening === current) arrive(opening);
      else if (!opening.isOpen) tellOfUnsent(opening);
    }
  }
  return isOpen;
}

/**
 * Calls of `leadToChat` that are made before `act` returns belong to this choice. All others count as a new choice of
 * the person.
 */
export function asPartOf<Result>(opening: Opening | undefined, act: () => Result): Result {
  const before = around;
  around = opening;
  try {
    return act();
  } finally {
    around = before;
  }
}

/**
 * Called as soon as it is known which conversation was chosen. Answers whether it should still be opened. If not, it
 * gets what was written for it.
 */
export function aimAt(id: ConversationId, opening: Opening): boolean {
  opening.id = id;
  if (opening === current) return true;
  deposit(opening);
  return false;
}

/**
 * Called by a text box that wants the focus. It gets the text written so far, at once if no conversation is being
 * opened.
 */
export function takeKeys(taker: Take): void {
  take = taker;
  if (current) handOverSoon();
  else handOver();
}

/**
 * Keys that were pressed while the page was busy come first. An input method loses the letter that it is working on when
 * the focus changes, so the field keeps the focus for the moment in which people begin to write.
 */
function handOverSoon(): void {
  const isAwaited = current && hasInputMethod() && standIn?.hasFocus();
  setTimeout(handOver, isAwaited ? current!.since + WRITES_WITHIN_MS - performance.now() : 0);
}

/** Gives up the chosen conversation, because the person turns to something else. */
export function stopWaiting(): void {
  const left = current;
  if (!left) return;
  const isFocused = standIn?.hasFocus();
  current = undefined;
  take = undefined;
  takeOut(left);
  if (isFocused) returnFocus();
  deposit(left);
}

function begin(): Opening {
  stopWaiting();
  const opening: Opening = {
    written: { messages: [], rest: "" },
    behind: [],
    holder: null,
    since: performance.now(),
    running: 0,
    isOpen: false,
  };
  current = opening;
  holdKeys(opening);
  return opening;
}

const hasText = ({ written: { messages, rest }, behind }: Opening): boolean =>
  messages.length > 0 || rest !== "" || behind.length > 0;

/** Whether anything was written since this choice. */
export const hasWritten = (opening: Opening): boolean =>
  hasText(opening) || (opening === current && standIn !== undefined && standIn.field.value !== "");

function deposit(opening: Opening): void {
  const { id, written, behind } = opening;
  if (!id || !hasText(opening)) return;
  addToChat(id, written);
  opening.written = { messages: [], rest: "" };
  if (behind.length > 0) stepsLeft.value = [...stepsLeft.value, { id, steps: behind.splice(0) }];
}

function holdKeys(opening: Opening): void {
  const { activeElement, body } = document;
  opening.holder = activeElement;
  // Somebody who moves through the list by keys keeps the focus there, unless the list goes as soon as the chat opens.
  if (activeElement?.matches("[role=listbox]:not([data-goes])")) return;
  standIn ??= makeStandIn({ pressed, pasted, wordEnded: handOver });
  cameFrom = activeElement;
  standIn.holdKeys(topDialog() ?? body);
  opening.holder = standIn.field;
}

function arrive(opening: Opening): void {
  const { currentConversation } = useMessage();
  if (opening.isOpen && topDialog()?.contains(cameFrom)) returnToDialog(opening);
  else if (!opening.isOpen || !currentConversation) giveBack(opening);
  else if (hiddenEditor(currentConversation)) turnToSheet(opening);
  else if (take || opening.holder === standIn?.field) handOverSoon();
  else current = undefined; // somebody moves through a list by keys, and the text box does not ask for them
}

/**
 * A notification or link has opened the conversation while the person writes in a dialog, which keeps the focus until it
 * closes.
 */
function returnToDialog(opening: Opening): void {
  const taker = take;
  const written = end(opening);
  take = taker;
  if (written && document.activeElement === cameFrom) document.execCommand("insertText", false, written);
}

/**
 * Passes the text to the text box. Does nothing until the box exists, and until an input method has finished its word.
 */
function handOver(): void {
  if (!take || standIn?.isComposing() || (current && current.running > 0)) return;
  // While a dialog is open, the text box would get the cursor but not the focus.
  if (topDialog() || isFieldAwaited.value) return;
  const [taker, opening] = [take, current];
  take = undefined;
  current = undefined;
  if (!opening) {
    taker("", []);
    return;
  }
  const openId = useMessage().currentConversationId || undefined;
  opening.id ??= openId;
  const hasKeys = opening.id === openId && [opening.holder, document.body].includes(document.activeElement);
  takeOut(opening);
  const { rest } = opening.written;
  const behind = hasKeys ? opening.behind.splice(0) : [];
  // Whoever has put the focus elsewhere meanwhile keeps it, and finds the text in the draft.
  if (hasKeys) opening.written.rest = "";
  deposit(opening);
  if (hasKeys) taker(rest, behind);
}

// A closed dialog returns the focus to what had it before the conversation was opened.
watch(topDialog, (dialog) => dialog || current || handOver(), { flush: "post" });

// A field that was awaited keeps the keys. If it has not come, they are free again.
watch(
  isFieldAwaited,
  (isAwaited) => {
    if (isAwaited || topDialog()) return;
    if (!current && document.activeElement !== document.body) take = undefined;
    handOver();
  },
  { flush: "post" },
);

/** Where there is no text box, the messages of the conversation or the rows of the folder get the keys. */
function turnToSheet(opening: Opening): void {
  const isFocused = standIn?.hasFocus();
  end(opening);
  // From a field for text, the browser would hand on the ring even after a click.
  if (isFocused) Event.$emit("currConversationClick", { focusVisible: false });
}

/** No conversation was opened: the person has typed on in a search field. */
function giveBack(opening: Opening): void {
  const isFocused = standIn?.hasFocus();
  const text = end(opening);
  if (!isFocused || !(cameFrom instanceof HTMLInputElement)) tellOfUnsent(opening);
  else if (text) document.execCommand("insertText", false, text);
}

/** There is no chat that could keep the text. */
function tellOfUnsent(opening: Opening): void {
  keepWords(opening);
  const { messages, rest } = opening.written;
  const a = [...messages, rest].join("\n").trim();
  const message = t("聊天没有打开，你写的内容未发送：{a}", { a });
  if (a) ask({ title: t("提示"), message, buttons: [t("确定")], isExpected: false });
}

/** Answers what was written. */
function end(opening: Opening): string {
  const isFocused = standIn?.hasFocus();
  current = undefined;
  take = undefined;
  takeOut(opening);
  keepWords(opening);
  if (isFocused) returnFocus();
  return [...opening.written.messages, opening.written.rest].join("\n");
}

function returnFocus(): void {
  if (cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true });
}

/** Moves the text from the field to the opening, and removes the field. */
function takeOut(opening: Opening): void {
  add(opening, standIn?.remove() ?? "");
}

function add({ written, behind }: Opening, words: string): void {
  if (behind.length > 0) behind.push({ words, isEnded: false });
  else written.rest += words;
}

/** Without a conversation, only words are left. Those of an office program were pasted with a picture of them. */
function keepWords({ written, behind }: Opening): void {
  for (const step of behind.splice(0)) {
    if ("pasted" in step) written.rest += step.pasted.getData("text/plain");
    else written.rest += step.isEnded ? `${step.words}\n` : step.words;
  }
}

/** Keeps files and pictures for the text box, with all that is typed after them, so that the order stays. */
function pasted(event: ClipboardEvent): void {
  const given = event.clipboardData;
  if (!current || !standIn || !given?.files.length) return;
  event.preventDefault();
  const copy = new DataTransfer(); // the browser empties its own one after the event
  for (const type of given.types) if (type !== "Files") copy.setData(type, given.getData(type));
  for (const file of given.files) copy.items.add(file);
  add(current, standIn.takeText());
  current.behind.push({ pasted: copy });
}

function pressed(event: KeyboardEvent): void {
  if (!current || !standIn) return;
  const hasModifier = event.ctrlKey || event.altKey || event.shiftKey || event.metaKey;
  // In a dialog the key belongs to that.
  if (event.key === "Escape" && !hasModifier && current.running > 0 && !topDialog()) {
    event.preventDefault(); // gives up the choice, not the window
    stopWaiting();
    return;
  }
  if (event.key === "Enter" && hasModifier === sendsWithControl.value) {
    event.preventDefault();
    const text = standIn.takeText();
    if (current.behind.length > 0) current.behind.push({ words: text, isEnded: true });
    // Whoever only presses Enter again out of impatience does not mean what is half-written in the text box.
    else if (text || !current.isReturn) current.written.messages.push(text);
  } else if (event.key === "Enter") {
    // The browser would break the line inside a file or picture at the end of the draft, where nothing is sent.
    event.preventDefault();
    standIn.field.setRangeText("\n", standIn.field.selectionStart, standIn.field.selectionEnd, "end");
  }
  handOver(); // the browser does what belongs to the key in the element that has the focus after this event
}
