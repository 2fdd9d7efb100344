import { computed, nextTick, onScopeDispose, ref, watch } from "vue";
import { useRoute, useRouter } from "vue-router";
import { ipcInvokeSync, ipcSend } from "../../../bridge/pageHelpers.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { WorkbenchMode, WorkbenchType } from "../../../common/workbench.ts";
import { checkOutLinkOauth, leavesClient, setOwnWorkbench } from "../../lib/browserWindows.ts";
import { Event } from "../../lib/event.ts";
import { tellFailure } from "../../lib/links/clicks.ts";
import { useBus, usePushes, useWindowMessages } from "../../lib/listening.ts";
import { getSwitch } from "../../lib/switches.ts";
import { topDialog } from "../../lib/topLayer.ts";
import { closeLostTabs, moveWorkbenchOut } from "../../store/browserTabs.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";
import { homeTagOf } from "../../store/modules/workbench/tags.ts";
import { isWebTab, pathOf, type TabName, tabBeside, tabNames, tabOf, tabs } from "./tabs.ts";
import { useWebApps } from "./webApps.ts";

/** Changes of applications come in groups, so they are handled together after this time. */
const APPS_SETTLED_AFTER_MS = 2000;

const PRESSED_FOR_MS = 500;

/** The tabs of the main window, and all ways to change between them. */
export function useTabs() {
  const route = useRoute();
  const router = useRouter();
  const workbench = useWorkbench();
  const { apps, offered, requestH5App, load } = useWebApps();
  const current = computed(() => tabOf(route.path));
  const isOffered = (tab: TabName) => offered.value.some(({ name }) => name === tab);

  async function show(tab: TabName): Promise<void> {
    if (tab === current.value) return;
    Event.$emit("routerWillchange");
    await router.replace(pathOf(tab));
  }

  /** Handles a click on a tab. */
  function open(tab: TabName): void {
    const address = (isWebTab(tab) && apps[tab]?.homeUrl) || "";
    if (isWebTab(tab) && !apps[tab]) return;
    if (leavesClient(address)) return void checkOutLinkOauth(address).catch(tellFailure);
    if (tab === "workbench") useMessage().fetchAllNewApps();
    if (isOut(tab)) showWindowOf(tab);
    else show(tab);
  }

  /** Whether the tab's workbench is in a window of its own. */
  function isOut(tab: TabName): boolean {
    const type = tabs[tab].workbench;
    return type !== undefined && workbench.workbenchModeMap[type] === WorkbenchMode.singleMode;
  }

  /** The tab whose window has just been brought to the front. */
  const pressed = ref<TabName>();
  let release: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(release));

  function showWindowOf(tab: TabName): void {
    moveWorkbenchOut(tabs[tab].workbench!, homeTagOf(isWebTab(tab) ? apps[tab] : undefined));
    pressed.value = tab;
    clearTimeout(release);
    release = setTimeout(() => {
      pressed.value = undefined;
    }, PRESSED_FOR_MS);
  }

  watch(
    () => current.value && (isOut(current.value) || (isWebTab(current.value) && !apps[current.value])),
    (hasGone) => hasGone && show("message"),
  );
  useBus("closeCurrentComponent", () => void show("message"));
  const tabFor = (type: WorkbenchType) => tabNames.find((name) => tabs[name].workbench === type);
  useBus("showWorkbench", (type) => {
    const tab = tabFor(type);
    if (tab) show(tab);
  });

  watch(
    current,
    (tab) => {
      const type = tab && tabs[tab].workbench;
      if (type) workbench.SET_CURRENT_WORKBENCH({ type });
      setOwnWorkbench(workbench.currentWorkbench ?? undefined, Boolean(type));
      ipcSend("bindCmdOrCtrlW", !type);
    },
    { immediate: true },
  );

  // The organisation chooses the first tab. If that is known late, it is only opened when the person has not begun to
  // do something.

  let isFirstTabDue = true;
  const keepTab = () => {
    isFirstTabDue = false;
  };
  watch(current, keepTab);
  for (const use of ["keydown", "pointerdown"]) {
    addEventListener(use, keepTab, { capture: true });
    onScopeDispose(() => removeEventListener(use, keepTab, { capture: true }));
  }

  async function loadTabs(): Promise<void> {
    const [choice] = await Promise.all([getSwitch(FeatureSwitchKey.pcFocusTab), load()]);
    const first = firstTabs[Number(choice)]?.find(isOffered);
    if (!first || !isFirstTabDue || !current.value) return;
    keepTab();
    open(first);
  }
  loadTabs();

  let settled: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(settled));

  async function readApps(): Promise<void> {
    useMessage().updateAppConversationStatus();
    if (workbench.hasApps) keepTab(); // the client was started long ago
    loadTabs();
    workbench.updateCurrAppInfo();
    await workbench.getWorkbenchApps(true);
    for (const type of Object.values(WorkbenchType)) await closeLostTabs(type);
  }

  usePushes(({ eventName }) => {
    switch (eventName) {
      case "workbench/appChange":
      case "workbench/appHiddenStateChanged":
        clearTimeout(settled);
        settled = setTimeout(readApps, APPS_SETTLED_AFTER_MS);
        break;
      case "workbench/TabIconDownLoadFinish":
        requestH5App();
        break;
      case "config/watermarkUpdate":
        load();
        break;
    }
  });

  useWindowMessages({
    switchWorkbenchInlineMode({ workbenchData, needRouter }) {
      if (!workbenchData) return;
      const { workbench: type, tags, currentTag = null } = workbenchData;
      if (type) {
        workbench.SET_WORKBENCH_WIN_MODE({ type, mode: WorkbenchMode.inlineMode });
        workbench.UPDATE_TAGS({ type, tags });
        workbench.SET_CURRENTTAG({ type, tag: currentTag });
      }
      if (!needRouter) return;
      workbench.SET_CURRENT_WORKBENCH({ type: type ?? null });
      const tab = type && tabFor(type);
      if (tab) open(tab);
    },
  });

  function switchByKeys(event: KeyboardEvent): void {
    const leadsToTextBox = event.key === "F6" && !event.repeat;
    if (!leadsToTextBox && !(event.ctrlKey && event.key === "Tab")) return;
    event.preventDefault();
    event.stopPropagation();
    if (topDialog()) return;
    if (leadsToTextBox) {
      // The same key leads to a window that rings (`appKeys.ts`). The open tab stays open then.
      if (!ipcInvokeSync("is_ringing")) write();
      return;
    }
    // The focused element would be hidden, or keep the focus in the side navigation.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    show(tabBeside(current.value, event.shiftKey ? -1 : 1, isOut));
  }
  addEventListener("keydown", switchByKeys, { capture: true });
  onScopeDispose(() => removeEventListener("keydown", switchByKeys, { capture: true }));

  /** Focuses the text box. The open chat may be that of an application in the workbench. */
  async function write(): Promise<void> {
    if (!useMessage().currentWorkbenchConversationId) await show("message");
    await nextTick(); // only visible elements can get the focus
    Event.$emit("currConversationClick");
  }

  return { current, pressed, offered, apps, show, open };
}

/** The first tab by the organisation's number: the first of these that exists. */
const firstTabs: Record<number, TabName[]> = {
  2: ["contact"],
  3: ["h5WorkbenchInline", "workbench"],
  4: ["tabH5AppInline"],
};
