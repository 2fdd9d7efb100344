import { createRouter, createWebHashHistory } from "vue-router";
import { loadFieldParts } from "../lib/fieldParts.ts";
import { loadMessagePage, loadWorkbench, tabPages } from "./tabPages.ts";
import { windowPages } from "./windowPages.ts";

const LOADED_AHEAD_AFTER_MS = 3000;

/** Each page's code is loaded when its route is entered. */
export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    {
      path: "/",
      redirect: "/login",
      component: () => import("../components/loginGlobal/LoginGlobal.vue"),
      children: [
        { path: "login", name: "login", component: () => import("../pages/login/LoginPage.vue") },
        { path: "domain", name: "domain", component: () => import("../pages/login/DomainPage.vue") },
        { path: "modify", name: "modify", component: () => import("../pages/login/ModifyPage.vue") },
        { path: "loginEquip", name: "loginEquip", component: () => import("../pages/login/DevicePage.vue") },
        { path: "verifyInfo", name: "verifyInfo", component: () => import("../pages/login/VerifyInfoPage.vue") },
        { path: "verifyForm", name: "verifyForm", component: () => import("../pages/login/ApplicationPage.vue") },
        { path: "verifyResult", name: "verifyResult", component: () => import("../pages/login/VerifyResultPage.vue") },
        {
          path: "home",
          redirect: "/home/message",
          component: loadFrame,
          props: { pages: tabPages },
          // The frame shows the tabs' pages itself: a router view would unmount the page that is left.
          children: Object.keys(tabPages).map((tab) => ({ path: tab, name: tab, components: {} })),
        },
      ],
    },
    { path: "/new", component: () => import("../pages/window/ChildWindowHost.vue"), props: { pages: windowPages } },
    { path: "/dialog", component: () => import("../pages/dialog/DialogWin.vue") },
    /** A window that has only a title bar. */
    { path: "/browsertopbar", name: "browsertopbar", component: { render: () => null } },
  ],
});

/** Loads the page that the frame opens on together with the frame, not after it. */
async function loadFrame() {
  const [frame] = await Promise.all([import("../pages/home/SideNav.vue"), loadMessagePage()]);
  setTimeout(() => requestIdleCallback(loadAhead), LOADED_AHEAD_AFTER_MS);
  return frame;
}

/** Once the page is idle: then the first click on the workbench or the first search need not wait for their code. */
async function loadAhead() {
  await loadWorkbench();
  await loadFieldParts();
}
