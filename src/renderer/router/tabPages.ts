import { defineAsyncComponent } from "vue";

/** What the main window's tabs show. Each page's code is loaded when its tab is first opened. */
export const tabPages = {
  message: defineAsyncComponent(() => import("../pages/message/MessagePage.vue")),
  contact: defineAsyncComponent(() => import("../pages/home/EmptyTab.vue")),
  workbench: defineAsyncComponent(() => import("../pages/home/EmptyTab.vue")),
};
