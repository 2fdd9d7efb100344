import type { MemberChange } from "../../../bridge/pushes.ts";
import { memberChangeIn } from "../../components/call/members.ts";
import { usePushes } from "../../lib/listening.ts";

/**
 * Handles pushes about this window's room. Before its id is known, they are ignored, because other calls may concern
 * the same people.
 */
export function useRoomNews(
  room: () => string | undefined | Promise<string | undefined>,
  hear: (change: MemberChange) => void,
): void {
  usePushes(async ({ eventName, eventData }) => {
    if (eventName !== "voip/memberChange") return;
    const roomId = await room();
    const change = roomId && memberChangeIn(eventData.data, roomId);
    if (change) hear(change);
  });
}
