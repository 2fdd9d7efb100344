import { isForInputMethod } from "./keyboard.ts";

/** Keys for a menu that is on its way. Without `send` they are kept, because the client does not know the menu yet. */
interface Typed {
  kept: string[];
  send?(key: string): void;
}

/** Whoever has seen no menu by then writes on. */
const LONGEST_MS = 1000;

let typed: Typed | undefined;

// Registered when the page starts, so that it comes before all others: these would use the keys for what has the focus.
globalThis.addEventListener?.(
  "keydown",
  (event) => {
    if (!typed || isForInputMethod(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (typed.send) typed.send(event.key);
    else typed.kept.push(event.key);
  },
  true,
);
// Whoever clicks has turned to something else.
globalThis.addEventListener?.(
  "pointerdown",
  () => {
    typed = undefined;
  },
  true,
);

/** Whether the event that is being handled came from a key: one for menus, or one that presses a button. */
export function isHandlingKey(): boolean {
  const { event } = globalThis;
  if (!event || event instanceof KeyboardEvent) return event !== undefined;
  if (!(event instanceof MouseEvent)) return false;
  return event.type === "contextmenu" ? event.button !== 2 : event.type === "click" && event.detail === 0;
}

/**
 * Somebody who opens a menu by a key presses the next keys at once. They are meant for the menu, which gets the keyboard
 * only a moment later. Takes them until `end`; a call meanwhile belongs to the same menu and gets those kept so far.
 */
export function takeKeysForMenu() {
  const mine: Typed = { kept: typed?.kept.splice(0) ?? [] };
  typed = mine;
  const end = () => {
    if (typed === mine) typed = undefined;
  };
  setTimeout(end, LONGEST_MS);
  return {
    sendTo(send: (key: string) => void) {
      mine.send = send;
      for (const key of mine.kept.splice(0)) send(key);
    },
    end,
  };
}
