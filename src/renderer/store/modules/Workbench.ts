import { defineStore } from "pinia";
import { reactive, toRefs } from "vue";
import { appActions } from "./workbench/apps.ts";
import { startState } from "./workbench/state.ts";
import { tabMutations } from "./workbench/tabs.ts";

/** The organisation's applications, and the tabs in which they are open. */
export const useWorkbench = defineStore("Workbench", () => {
  const state = reactive(startState());
  return {
    ...toRefs(state),
    ...appActions(state),
    ...tabMutations(state),

    RESET_WORKBENCH_STATE(): void {
      Object.assign(state, startState());
    },
  };
});
