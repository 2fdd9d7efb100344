import { type Ref, ref, watch } from "vue";
import type { UserInRow } from "../../../bridge/people.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "../../store/modules/User.ts";
import { departmentRows } from "../profileCard/cardTexts.ts";
import { visibleFields } from "../profileCard/visibleFields.ts";

/** Leaves room for the post. */
const LONGEST_DEPARTMENT = 15;

/** Somebody's main department and their post there, in one line. */
export function usePlace(person: () => Readonly<UserInRow> | undefined): Readonly<Ref<string>> {
  const place = ref("");
  watch(
    person,
    async (asked) => {
      const found = asked && (await userPool.getByUserId(asked.userId, { needDeparts: true }));
      if (asked !== person()) return;
      const isPositionShown = found ? visibleFields(found, useUser().currUserInfo.userId).position : false;
      const [main] = departmentRows(found?.allDepartmentInfo, isPositionShown);
      place.value = main ? [shortened(main.name), main.job].filter(Boolean).join("/") : "";
    },
    { immediate: true },
  );
  return place;
}

const shortened = (name: string) =>
  name.length > LONGEST_DEPARTMENT ? `${name.slice(0, LONGEST_DEPARTMENT)}...` : name;
