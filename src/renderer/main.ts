/*
 * Starts a page: it opens the channel to the host, builds the Vue application with its store and
 * router, sets up the page-wide listeners, and mounts once the data for the first drawing is
 * there. Everything up to the `await` runs in one go; the mount and what follows wait for the four
 * loads together. Time format and font size are asked for last and do not hold up the drawing.
 */
import "./styles/tokens.css";
import "./styles/base.css";
import { createApp } from "vue";
import { request } from "../bridge/ipcBridge.ts";
import { openPageChannel } from "../bridge/pageChannel.ts";
import { installPageHelpers } from "../bridge/pageHelpers.ts";
import App from "./App.vue";
import { installAppKeys } from "./appKeys.ts";
import { hearAppMessages } from "./appMessages.ts";
import { $dialog, dialog } from "./components/dialog/dialog.ts";
import { dialogBox } from "./components/dialogWindow/dialogBox.ts";
import { $toast } from "./components/toast/toast.ts";
import { drag } from "./components/topBar/drag.ts";
import { appHelper } from "./lib/appHelper.ts";
import { offerEditMenus } from "./lib/contextMenu.ts";
import { tellFirstUse } from "./lib/firstUse.ts";
import { keepRingsAsTheyWere } from "./lib/focusRing.ts";
import { registGlobalHandler } from "./lib/links/clicks.ts";
import { ipcWriteLog, logUncaughtFaults } from "./lib/log.ts";
import { followPressed } from "./lib/movedClicks.ts";
import { loadSendKey } from "./lib/sendKey.ts";
import { setTimeformat } from "./lib/times.ts";
import { loadTranslations } from "./lib/translator.ts";
import { getGeneralSetting } from "./lib/userSettingService.ts";
import { router } from "./router/index.ts";
import { openStore, pinia } from "./store/index.ts";
import { useSetting } from "./store/modules/Setting.ts";
import { passOnSelectedWords } from "./store/selectedWords.ts";
import { unitMixin } from "./store/unitMixin.ts";

const host = openPageChannel();
installPageHelpers(host);
logUncaughtFaults();
addEventListener("popstate", () => ipcWriteLog(`[popstate] curr:${router.currentRoute.value.path}`));

const app = createApp(App).use(pinia).use(router).directive("drag", drag);
// Vue hands errors from components to this handler, and `reportError` raises them as the window's
// `error` event, as if nothing had caught them.
app.config.errorHandler = reportError;
appHelper.init({ $dialog, dialog, dialogBox, $toast, unitName: unitMixin.unitName });
hearAppMessages();
installAppKeys();
keepRingsAsTheyWere();
registGlobalHandler();
offerEditMenus();
followPressed();
passOnSelectedWords();
tellFirstUse();

// Mounted only when route, texts and state are there, so that the page is drawn once. The key that sends is known then.
await Promise.all([loadTranslations(location.search), openStore(), loadSendKey(), router.isReady()]);
// Not reached when one of the four promises rejects, because `Promise.all` then rejects too.
app.mount("#app");
host.hearNews();

// A refused answer leaves the time format as it was.
request("utils/getTimeformat").then(({ code, data }) => code === 0 && setTimeformat(data.timeformat));
// Settings without a size pass on 0.
getGeneralSetting().then(({ fontSize = 0 }) => useSetting().SET_FONTSIZE(fontSize));
