import type { RemoteOperation } from "../../../bridge/media.ts";
import { HOT_KEY_CODE, KEY_TYPE, MOUSE_TYPE, OPERATION_TYPE } from "../../../common/codes/remote.ts";

/** A position on the other screen. */
export interface Position {
  xPos: number;
  yPos: number;
}

type Held = Pick<KeyboardEvent, "metaKey" | "altKey" | "ctrlKey" | "shiftKey">;

const MOVES_EVERY_MS = 50;
const WHEEL_RESTS_FOR_MS = 500;

const { LeftButtonDown, MiddleButtonDown, RightButtonDown } = MOUSE_TYPE;
const DOWN = [LeftButtonDown, MiddleButtonDown, RightButtonDown];

/**
 * Sends mouse and key operations to the other computer, in their order: a click must not come before the wheel steps
 * that have scrolled to its target.
 */
export function createOperations(send: (operations: RemoteOperation[]) => void) {
  let waiting: RemoteOperation[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const heldKeys = new Set<number>();
  const heldButtons = new Set<number>();
  let last: Position = { xPos: 0, yPos: 0 };

  function sendWaiting(): void {
    clearTimeout(timer);
    const operations = waiting;
    waiting = [];
    if (operations.length > 0) send(operations);
  }

  function sendIn(ms: number): void {
    clearTimeout(timer);
    timer = setTimeout(sendWaiting, ms);
  }

  const isMoving = () => waiting.some((one) => one.opType === OPERATION_TYPE.mouse && one.mouseOp === MOUSE_TYPE.Move);
  const mouse = (mouseOp: number, position: Position) => ({ opType: OPERATION_TYPE.mouse, mouseOp, ...position });
  const key = (keyOp: KEY_TYPE, keyCode: number) => ({ opType: OPERATION_TYPE.key, keyOp, keyCode });

  function press(button: number, isDown: boolean, position: Position): void {
    const down = DOWN[button] ?? LeftButtonDown;
    sendWaiting();
    last = position;
    if (isDown) heldButtons.add(down);
    else heldButtons.delete(down);
    send([mouse(isDown ? down : down + 1, position)]);
  }

  function type(keyOp: KEY_TYPE, keyCode: number, held: Held): void {
    const modifiers = [
      ...(held.metaKey ? [HOT_KEY_CODE.META] : []),
      ...(held.altKey ? [HOT_KEY_CODE.ALT] : []),
      ...(held.ctrlKey ? [HOT_KEY_CODE.CTRL] : []),
      ...(held.shiftKey ? [HOT_KEY_CODE.SHIFT] : []),
    ];
    const codes = [...modifiers, keyCode];
    sendWaiting();
    for (const code of codes) {
      if (keyOp === KEY_TYPE.DOWN) heldKeys.add(code);
      else heldKeys.delete(code);
    }
    send(codes.map((code) => key(keyOp, code)));
  }

  return {
    press,
    type,
    /** Several moves in a row are sent as one. */
    move(position: Position): void {
      last = position;
      if (isMoving()) return;
      waiting.push(mouse(MOUSE_TYPE.Move, position));
      sendIn(MOVES_EVERY_MS);
    },
    turnWheel(wheelData: number, position: Position): void {
      waiting.push({ ...mouse(MOUSE_TYPE.Wheel, position), wheelData });
      if (!isMoving()) sendIn(WHEEL_RESTS_FOR_MS);
    },
    /** Releases all keys and buttons there, because this window will not be told when they are released here. */
    release(): void {
      sendWaiting();
      const operations = [
        ...[...heldButtons].map((down) => mouse(down + 1, last)),
        ...[...heldKeys].map((code) => key(KEY_TYPE.UP, code)),
      ];
      heldButtons.clear();
      heldKeys.clear();
      if (operations.length > 0) send(operations);
    },
  };
}
