import type { Size } from "../bridge/geometry.ts";
import type { RemoteOperation } from "../bridge/media.ts";
import { MOUSE_TYPE, OPERATION_TYPE } from "./codes/remote.ts";

/** More than half a second of fast scrolling produces. */
const MOST_AT_ONCE = 2000;
const LAST_KEY_CODE = 255;
const LARGEST_SIDE = 32_767;
/** The distance of a hundred steps of the wheel. */
const FARTHEST_TURN = 12_000;

const LARGEST_PICTURE: Size = { width: LARGEST_SIDE, height: LARGEST_SIDE };

/**
 * Checks input that another computer has sent. It is accepted as a whole or not at all. `picture` is the size to which
 * positions refer.
 */
export function areOperations(given: unknown, picture: unknown = LARGEST_PICTURE): given is RemoteOperation[] {
  return (
    isPicture(picture) &&
    Array.isArray(given) &&
    given.length <= MOST_AT_ONCE &&
    given.every((one) => isRecord(one) && isOperation(one, picture))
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

const isPicture = (given: unknown): given is Size =>
  isRecord(given) && isWhole(given.width, 1, LARGEST_SIDE) && isWhole(given.height, 1, LARGEST_SIDE);

const isRecord = (given: unknown): given is Record<string, unknown> => typeof given === "object" && given !== null;

const isWhole = (given: unknown, least: number, most: number) =>
  Number.isInteger(given) && Number(given) >= least && Number(given) <= most;
