import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { bigIntMoreThanOther } from "../../../common/bigIntTool.ts";

/** Greater than any 64-bit id. */
const NOT_NUMBERED_YET = "18446744073709551616";

type Placed = Pick<PageMessage, "sendTime" | "serverId" | "messageId" | "sequence">;

/**
 * The order in which everybody sees the messages of a conversation. Those without a number go by their time, and come
 * last within the same second if the engine has not accepted them yet.
 */
export function messageSort(a: Placed, b: Placed): number {
  if (a.sequence && b.sequence) return a.sequence - b.sequence;
  return a.sendTime - b.sendTime || compareIds(serverPlace(a), serverPlace(b)) || compareIds(a.messageId, b.messageId);
}

export { messageSort as isMessageMoreThanOther };

function serverPlace({ serverId }: Placed): string {
  return Number(serverId) ? serverId : NOT_NUMBERED_YET;
}

export function compareIds(a: string, b: string): number {
  return bigIntMoreThanOther(a, b) ?? 0;
}
