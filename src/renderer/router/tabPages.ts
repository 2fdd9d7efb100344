import { defineAsyncComponent } from "vue";

export const loadWorkbench = () => import("../pages/workbench/WorkbenchPage.vue");
const WorkbenchPage = defineAsyncComponent(loadWorkbench);

export const loadMessagePage = () => import("../pages/message/MessagePage.vue");

/** What the main window's tabs show. Each page's code is loaded when its tab is first opened. */
export const tabPages = {
  message: defineAsyncComponent(loadMessagePage),
  contact: defineAsyncComponent(() => import("../pages/contacts/ContactsPage.vue")),
  workbench: WorkbenchPage,
  h5WorkbenchInline: WorkbenchPage,
  tabH5AppInline: WorkbenchPage,
};
