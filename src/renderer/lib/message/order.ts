import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { bigIntMoreThanOther } from "../../../common/bigIntTool.ts";

/** Greater than any 64-bit id. */
const NOT_NUMBERED_YET = "18446744073709551616";

type Placed = Pick<PageMessage, "sendTime" | "serverId" | "messageId">;

/** The oldest first. Messages that the engine has not accepted yet come last within the same second. */
export function messageSort(a: Placed, b: Placed): number {
  return a.sendTime - b.sendTime || compareIds(serverPlace(a), serverPlace(b)) || compareIds(a.messageId, b.messageId);
}

export { messageSort as isMessageMoreThanOther };

function serverPlace({ serverId }: Placed): string {
  return Number(serverId) ? serverId : NOT_NUMBERED_YET;
}

export function compareIds(a: string, b: string): number {
  return bigIntMoreThanOther(a, b) ?? 0;
}
