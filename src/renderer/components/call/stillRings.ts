import { FAILED } from "../../../common/codes/serverError.ts";
import { showOnlyIf } from "../../lib/firstShowing.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { useUser } from "../../store/modules/User.ts";
import { isPastRinging } from "./members.ts";

/**
 * Whether somebody in the room still waits for this person's answer. A window that rings asks once it listens, and is
 * neither seen nor heard before: while it opened, the other one may have given up, or the person may have begun to
 * talk elsewhere.
 */
export function stillRings(roomId: string): Promise<boolean> {
  const rings = ask(roomId);
  showOnlyIf(rings);
  return rings;
}

async function ask(roomId: string): Promise<boolean> {
  const { code, memberList = [] } = await requestInTime("voip/getCurrentRoom", { roomId });
  return code !== FAILED && !isPastRinging(memberList, useUser().currUserInfo.userId);
}
