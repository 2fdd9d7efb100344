import "./styles/tokens.css";
import "./styles/base.css";
import { createApp } from "vue";
import { openPageChannel } from "../bridge/pageChannel.ts";
import { installPageHelpers } from "../bridge/pageHelpers.ts";
import { loadTranslations } from "./lib/translator.ts";
import StartPage from "./pages/start/StartPage.vue";

installPageHelpers(openPageChannel());
await loadTranslations(location.search);
createApp(StartPage).mount("#app");
