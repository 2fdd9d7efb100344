import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { KEY_TYPE } from "../../../common/codes/remote.ts";
import { createOperations } from "./operations.ts";

type Operations = ReturnType<typeof createOperations>;

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const NONE = { metaKey: false, altKey: false, ctrlKey: false, shiftKey: false };
const [SHIFT, CTRL] = [
  { ...NONE, shiftKey: true },
  { ...NONE, ctrlKey: true },
];
const at = (xPos: number) => ({ xPos, yPos: 5 });
const rest = (ms: number) => vi.advanceTimersByTime(ms);

/**
 * The operations that were sent, in a short form for each batch: "down1@7", "move@3", "wheel-4@3", "key17+", "key17-".
 */
function run(act: (operations: Operations) => void): string[] {
  const sent: string[] = [];
  const names = ["move", "wheel", "down0", "up0", "down1", "up1", "down2", "up2"];
  const operations = createOperations((batch) => {
    const told = batch.map((one) =>
      one.opType === 0
        ? `${names[one.mouseOp]}${one.wheelData ?? ""}@${one.xPos}`
        : `key${one.keyCode}${one.keyOp === 0 ? "+" : "-"}`,
    );
    sent.push(told.join(" "));
  });
  act(operations);
  return sent;
}

test.each<[string, (to: Operations) => void, string[]]>([
  [
    "a press of each button",
    (to) => [0, 1, 2, 4].map((button) => to.press(button, true, at(7))),
    [..."0120"].map((n) => `down${n}@7`),
  ],
  ["two quick moves", (to) => [to.move(at(1)), rest(10), to.move(at(2)), rest(39)], []],
  ["the first of them, 50 ms later", (to) => [to.move(at(1)), rest(10), to.move(at(2)), rest(500)], ["move@1"]],
  [
    "the wheel, when it has come to rest",
    (to) => [...[1, 2, 3].map((step) => [to.turnWheel(step, at(3)), rest(499)]), rest(1)],
    ["wheel1@3 wheel2@3 wheel3@3"],
  ],
  [
    "a click after the wheel has been turned",
    (to) => [to.turnWheel(4, at(3)), rest(100), to.press(0, true, at(3)), to.press(0, false, at(3)), rest(900)],
    ["wheel4@3", "down0@3", "up0@3"],
  ],
  [
    "a move, the wheel and a key in their order",
    (to) => [to.move(at(1)), to.turnWheel(4, at(2)), to.type(KEY_TYPE.DOWN, 65, NONE), rest(900)],
    ["move@1 wheel4@2", "key65+"],
  ],
  [
    "Shift alone",
    (to) => [to.type(KEY_TYPE.DOWN, 16, SHIFT), to.type(KEY_TYPE.UP, 16, NONE)],
    ["key16+ key16+", "key16-"],
  ],
  [
    "Ctrl+C",
    (to) => [to.type(KEY_TYPE.DOWN, 67, CTRL), to.type(KEY_TYPE.UP, 67, CTRL)],
    ["key17+ key67+", "key17- key67-"],
  ],
  [
    "what is still held when the window loses the focus, and that once",
    (to) => [
      ...[to.press(2, true, at(1)), to.type(KEY_TYPE.DOWN, 65, CTRL), to.move(at(9)), to.release(), to.release()],
      rest(900),
    ],
    ["down2@1", "key17+ key65+", "move@9", "up2@9 key17- key65-"],
  ],
])("operations sent to the other computer: %s", (_, act, sent) => {
  expect(run(act)).toEqual(sent);
});
