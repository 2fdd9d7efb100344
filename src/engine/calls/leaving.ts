import { ExitReason, VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import type { Context } from "../context.ts";
import { statusIn } from "./records.ts";
import { leave } from "./rooms.ts";

/**
 * Leaves the rooms in which this person has hung up or refused. It is tried again until the organisation's file can be
 * written.
 */
export function leaveRooms({ organisation, session }: Context): void {
  const { userId: me, roomsToLeave } = session;
  const places = [...roomsToLeave].filter((roomId) => me && statusIn(organisation, roomId, me));
  if (me && places.length > 0) {
    organisation.commit((change) => {
      for (const roomId of places) {
        const isIn = statusIn(change, roomId, me) === Status.kEnterStatus;
        leave(change, roomId, me, isIn ? ExitReason.kQUIT_HANGSUP : ExitReason.kREJECT_HANGSUP);
      }
    });
  }
  roomsToLeave.clear();
}
