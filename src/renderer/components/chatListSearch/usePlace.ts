/*
 * Turns a changing person into a line such as "Sales/Clerk" that follows both the person and later
 * changes of the organisation, and is empty when there is nothing to show.
 */
import { type Ref, ref, watch } from "vue";
import type { UserInRow } from "../../../bridge/people.ts";
import { usePushes } from "../../lib/listening.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { departmentRows } from "../profileCard/cardTexts.ts";
import { visibleFields } from "../profileCard/visibleFields.ts";

/** A person's main department and position, in one line. */
export function usePlace(person: () => Readonly<UserInRow> | undefined): Readonly<Ref<string>> {
  const place = ref("");
  async function read(): Promise<void> {
    const asked = person();
    const found = asked && (await userPool.getByUserId(asked.userId, { needDeparts: true }));
    // Another person may have come during the wait. The watcher has then begun a reading of its
    // own, so this older answer must not overwrite it.
    if (asked !== person()) return;
    const isPositionShown = found ? visibleFields(found, useUser().currUserInfo.userId).position : false;
    const [main] = departmentRows(found?.allDepartmentInfo, isPositionShown);
    place.value = main ? [main.name, main.job].filter(Boolean).join("/") : "";
  }
  watch(person, read, { immediate: true });
  usePushes(({ eventName }) => {
    if (eventName === "profile/organizationUpdateEnd") read();
  });
  return place;
}
