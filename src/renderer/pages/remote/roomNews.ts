import type { MemberChange } from "../../../bridge/pushes.ts";
import { memberChangeIn } from "../../components/call/members.ts";
import { usePushes } from "../../lib/listening.ts";

/** What happens in the room of this window, once it is known: others may ring for the same people. */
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
