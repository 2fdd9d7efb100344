import type { Size } from "../bridge/geometry.ts";
import type { RemoteOperation } from "../bridge/media.ts";
import { MOUSE_TYPE, OPERATION_TYPE } from "./codes/remote.ts";

/** Half a second of the quickest wheel. */
const MOST_AT_ONCE = 1000;
const LAST_KEY_CODE = 255;
const LARGEST_SIDE = 32767;
/** As if somebody turned a wheel by a hundred steps at once. */
const FARTHEST_TURN = 12_000;

interface Given {
  operations: RemoteOperation[];
  /** In which their positions count. */
  picture: Size;
}

/** Another computer may send anything. What it wants done here is done whole or not at all. */
export function isPlayable({ operations, picture }: { [Name in keyof Given]: unknown }): boolean {
  return (
    isRecord(picture) &&
    isWhole(picture.width, 1, LARGEST_SIDE) &&
    isWhole(picture.height, 1, LARGEST_SIDE) &&
    Array.isArray(operations) &&
    operations.length <= MOST_AT_ONCE &&
    operations.every((one) => isRecord(one) && isOperation(one, picture as unknown as Size))
  );
}

function isOperation({ opType, ...operation }: Record<string, unknown>, { width, height }: Size): boolean {
  if (opType === OPERATION_TYPE.key)
    return isWhole(operation.keyOp, 0, 1) && isWhole(operation.keyCode, 1, LAST_KEY_CODE);
  const { mouseOp, xPos, yPos, wheelData } = operation;
  return (
    opType === OPERATION_TYPE.mouse &&
    isWhole(mouseOp, MOUSE_TYPE.Move, MOUSE_TYPE.RightButtonUp) &&
    isWhole(xPos, 0, width - 1) &&
    isWhole(yPos, 0, height - 1) &&
    (mouseOp !== MOUSE_TYPE.Wheel || (typeof wheelData === "number" && Math.abs(wheelData) <= FARTHEST_TURN))
  );
}

const isRecord = (given: unknown): given is Record<string, unknown> => typeof given === "object" && given !== null;

const isWhole = (given: unknown, least: number, most: number) =>
  Number.isInteger(given) && (given as number) >= least && (given as number) <= most;
