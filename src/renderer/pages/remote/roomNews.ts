import type { UserId } from "../../../bridge/ids.ts";
import type { MemberChange } from "../../../bridge/pushes.ts";
import { usePushes } from "../../lib/listening.ts";

/** What happens in the room that is shared with this person. A window also hears of others that ring for the own one. */
export function useRoomNews(peerId: UserId | "", hear: (change: MemberChange) => void): void {
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "voip/memberChange") return;
    const change = read(eventData.data);
    if (change?.memberList.some(({ userId }) => userId === peerId)) hear(change);
  });
}

/** It comes as text or as a record. */
function read(data: string | MemberChange | undefined): MemberChange | undefined {
  if (typeof data !== "string") return data;
  try {
    return JSON.parse(data);
  } catch {
    return undefined;
  }
}
