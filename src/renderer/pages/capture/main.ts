/**
 * The page for choosing a part of the screen. It is separate, because it is loaded at the start and should contain
 * nothing of other pages.
 */
import "../../styles/tokens.css";
import "../../styles/base.css";
import { createApp } from "vue";
import { openPageChannel } from "../../../bridge/pageChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import { logUncaughtFaults } from "../../lib/log.ts";
import { loadTranslations, t } from "../../lib/translator.ts";
import CapturePage from "./CapturePage.vue";

const host = openPageChannel();
installPageHelpers(host);
logUncaughtFaults();
await loadTranslations(location.search);
document.title = t("截图");
createApp(CapturePage).mount("#app");
host.hearNews();
