import { computed, shallowReactive, shallowRef } from "vue";
import type { TabApp } from "../../../bridge/commands/setting.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { WorkbenchApp } from "../../../bridge/workbench.ts";
import { localPicture } from "../../lib/localPicture.ts";
import { t } from "../../lib/translator.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";
import { type TabName, tabs, type WebTabName } from "./tabs.ts";

export interface OfferedTab {
  name: TabName;
  title: string;
  /** Icons of the organisation, used instead of the client's. */
  pictures?: { current?: string; other?: string };
}

/** Web applications that the organisation shows in place of the workbench, or in a tab of their own. */
export function useWebApps() {
  const store = useWorkbench();
  const apps = shallowReactive<Partial<Record<WebTabName, WorkbenchApp>>>({});
  const tabApp = shallowRef<TabApp>();

  /** After a failure the old state is kept. */
  async function requestH5App(): Promise<void> {
    const { code, data } = await request("setting/getPCTabAppInfo");
    if (code !== 0) return;
    const app = data.show ? await appOf(data, data.tab_title) : undefined;
    if (data.show && !app) return;
    tabApp.value = data;
    apps.tabH5AppInline = app;
  }

  /** After a failure the client's own workbench is shown. */
  async function requestH5Workbench(): Promise<void> {
    const { code, data } = await request("setting/getPCH5WorkbenchTabInfo");
    const app = code === 0 ? await appOf(data, t("工作台")) : undefined;
    apps.h5WorkbenchInline = app?.homeUrl ? app : undefined;
  }

  async function appOf(
    setting: Pick<TabApp, "appId" | "content_url">,
    title: string,
  ): Promise<WorkbenchApp | undefined> {
    const app = await store.getCorpAppInfo({ appId: Number(setting.appId), isForeReload: true });
    return app && { ...app, homeUrl: setting.content_url || app.homeUrl, appName: title || app.appName };
  }

  const offered = computed((): OfferedTab[] => {
    const names: TabName[] = ["message", "contact", apps.h5WorkbenchInline ? "h5WorkbenchInline" : "workbench"];
    const usual = names.map((name) => ({ name, title: tabs[name].title() }));
    return apps.tabH5AppInline && tabApp.value ? [...usual, tabOfItsOwn(tabApp.value, apps.tabH5AppInline)] : usual;
  });

  return {
    apps,
    offered,
    requestH5App,
    load: () => Promise.all([requestH5App(), requestH5Workbench()]),
  };
}

function tabOfItsOwn(setting: TabApp, app: WorkbenchApp): OfferedTab {
  const pictures = { current: localPicture(setting.select_icon), other: localPicture(setting.default_icon) };
  return {
    name: "tabH5AppInline",
    title: app.appName,
    pictures: setting.isCustomSetting ? pictures : undefined,
  };
}
