/** The screen to choose a part of has a page of its own: it waits from the start on, so it carries nothing of the others. */
import "../../styles/tokens.css";
import "../../styles/base.css";
import { createApp } from "vue";
import { openPageChannel } from "../../../bridge/pageChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import { logUncaughtFaults } from "../../lib/log.ts";
import { loadTranslations, t } from "../../lib/translator.ts";
import CapturePage from "./CapturePage.vue";

installPageHelpers(openPageChannel());
logUncaughtFaults();
await loadTranslations(location.search);
document.title = t("截图");
createApp(CapturePage).mount("#app");
