/** Menus have a page of their own: it waits from the start on, so it carries nothing of the others. */
import "../../styles/tokens.css";
import "../../styles/base.css";
import "./menu.css";
import { createApp } from "vue";
import { openPageChannel } from "../../../bridge/pageChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import { logUncaughtFaults } from "../../lib/log.ts";
import MenuPage from "./MenuPage.vue";

installPageHelpers(openPageChannel());
logUncaughtFaults();
document.documentElement.lang = new URLSearchParams(location.search).get("lang") ?? "";
createApp(MenuPage).mount("#app");
