import { defineAsyncComponent } from "vue";

const EmptyTab = defineAsyncComponent(() => import("../pages/home/EmptyTab.vue"));

export const loadMessagePage = () => import("../pages/message/MessagePage.vue");

/** What the main window's tabs show. Each page's code is loaded when its tab is first opened. */
export const tabPages = {
  message: defineAsyncComponent(loadMessagePage),
  contact: defineAsyncComponent(() => import("../pages/contacts/ContactsPage.vue")),
  workbench: EmptyTab,
  h5WorkbenchInline: EmptyTab,
  tabH5AppInline: EmptyTab,
};
