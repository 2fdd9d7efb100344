/** The screen to choose a part of has a page of its own: it waits from the start on, so it carries nothing of the others. */
import "../../styles/tokens.css";
import "../../styles/base.css";
import { createApp } from "vue";
import { openPageChannel } from "../../../bridge/pageChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import { loadTranslations, t } from "../../lib/translator.ts";
import CapturePage from "./CapturePage.vue";

installPageHelpers(openPageChannel());
await loadTranslations(location.search);
document.title = t("截图");
createApp(CapturePage).mount("#app");
