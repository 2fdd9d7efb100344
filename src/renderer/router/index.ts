import { createRouter, createWebHashHistory } from "vue-router";
import { windowPages } from "./windowPages.ts";

/** Each page's code is loaded when its route is entered. */
export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    { path: "/", redirect: "/login" },
    { path: "/login", name: "login", component: () => import("../pages/start/StartPage.vue") },
    { path: "/new", component: () => import("../pages/window/ChildWindowHost.vue"), props: { pages: windowPages } },
    /** Nothing but the title bar. */
    { path: "/browsertopbar", name: "browsertopbar", component: { render: () => null } },
  ],
});
