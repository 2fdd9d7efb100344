/*
 * Creates one reactive state and passes the same object to the mutations and to each group of
 * actions that needs it, so what one of them writes the others see.
 */
import { defineStore } from "pinia";
import { reactive, toRefs } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import { userPool } from "../../lib/userPool.ts";
import { organisationActions } from "./user/organisation.ts";
import { pausedCounts } from "./user/pausedCounts.ts";
import { peopleActions } from "./user/people.ts";
import { signInActions } from "./user/signIn.ts";
import { mutationsOf, startState } from "./user/state.ts";

/** The signed-in person, their colleagues and their organisation. */
export const useUser = defineStore("User", () => {
  const state = reactive(startState());
  const mutations = mutationsOf(state);
  const people = peopleActions(state, mutations);
  // The pool gets a function and not the id itself, so it finds the current person even after
  // another one signs in.
  userPool.connect({ ...people, currentUserId: () => state.currUserInfo.userId });
  return {
    ...toRefs(state),
    ...mutations,
    ...people,
    ...organisationActions(state, mutations),
    ...signInActions(state, mutations),
    ...pausedCounts,
    // Gives undefined for somebody who is not in the map.
    getUserInfoById: (userId: UserId) => state.userInfoMap[userId],
  };
});
