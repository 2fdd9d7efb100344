/*
 * Keeps the departments pushed for the last ten people and hands them to profile cards on demand.
 * A push about the signed-in person also updates their own record in the user store and in the
 * pool.
 */
import { toRaw } from "vue";
import { ipcSendMsgByWinId } from "../../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import { Event } from "../../lib/event.ts";
import { useWindowMessage } from "../../lib/listening.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";

type Told = Pushes["profile/queryedLocalUserInfo"]["departmentInfos"];

const MOST_PEOPLE = 10;

/**
 * In a hidden directory the engine sends the departments of a person by a push. They are kept here for that person's
 * card.
 */
export function usePushedDepartments() {
  const user = useUser();
  let latest: Told = [];

  // Only the first entry of a push is used, and an empty or missing list changes nothing.
  function take([told]: Told = []): void {
    if (!told) return;
    const at = latest.findIndex(({ userId }) => userId === told.userId);
    // A person already listed keeps their place and gets the new data. Somebody new goes to the
    // front, and the eleventh entry drops off the end.
    latest = at < 0 ? [told, ...latest].slice(0, MOST_PEOPLE) : latest.with(at, told);
    if (told.userId !== user.currUserInfo.userId) return;
    const me = { ...toRaw(user.currUserInfo), allDepartmentInfo: told.allDepartmentInfo } as UserRecord;
    user.setCurrUserInfo(me);
    userPool.updateToUserPool(me);
  }

  useWindowMessage("getHiddenUserDepartment", (asker) => {
    // With a window id the list goes to that window. The local event is sent in either case, for a
    // card within this window.
    if (asker) ipcSendMsgByWinId(asker, "hiddenUserDepartments", latest);
    Event.$emit("hiddenUserDepartments", latest);
  });

  return { take };
}
