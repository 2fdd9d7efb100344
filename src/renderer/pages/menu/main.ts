/**
 * The page that draws all menus. It is separate, because it is loaded at the start and should contain nothing of other
 * pages.
 */
import "../../styles/tokens.css";
import "../../styles/base.css";
import "./menu.css";
import { createApp } from "vue";
import { openPageChannel } from "../../../bridge/pageChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import { logUncaughtFaults } from "../../lib/log.ts";
import MenuPage from "./MenuPage.vue";

const host = openPageChannel();
installPageHelpers(host);
logUncaughtFaults();
document.documentElement.lang = new URLSearchParams(location.search).get("lang") ?? "";
createApp(MenuPage).mount("#app");
host.hearNews();
