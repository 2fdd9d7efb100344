/*
 * Loads the workbench's applications, arranges them in groups and by id, and fills in their icons.
 * The list is stored first with the icons known locally; missing ones are looked up afterwards and
 * written into each copy of the application. Single applications are kept in a separate map, which
 * also serves the open conversation. Loading needs a signed-in person, and this is checked again
 * after an answer arrives, before anything is stored.
 */
import { computed } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AppId, WorkbenchApp } from "../../../../bridge/workbench.ts";
import { COMMON_GROUP } from "../../../../common/workbench.ts";
import { fileCache } from "../../../lib/fileCache.ts";
import { fileInLocal } from "../../../lib/filePathUtil.ts";
import { t } from "../../../lib/translator.ts";
import { useUser } from "../User.ts";
import type { AppGroup, WorkbenchState } from "./state.ts";

type Icon = Pick<WorkbenchApp, "appId" | "iconUrl" | "iconRealUrl">;

/** The list of applications, with their icons. */
export function appActions(state: WorkbenchState) {
  // A function and not a fixed value, because the answer can change while a request is under way.
  const isSignedIn = () => Boolean(useUser().currUserInfo.userId);

  function SET_WORKBENCHAPPS(apps: Partial<Pick<WorkbenchState, "appGroupList" | "appGroupMap" | "appMap">>): void {
    // Parts that are not given become empty, so calling this with an empty object clears the list.
    // `iconMaps` is untouched, which lets a reloaded list find its icons again.
    Object.assign(state, { appGroupList: [], appGroupMap: {}, appMap: {} }, apps);
  }

  function UPDATE_ICON_MAP({ iconUrl, iconRealUrl }: Omit<Icon, "appId">): void {
    state.iconMaps[iconUrl] = iconRealUrl;
  }

  function UPDATE_WORKBENCHAPPS_ICON({ appId, iconRealUrl }: Omit<Icon, "iconUrl">): void {
    // An application in several groups exists as several objects, one for each group, and all of
    // them need the new icon. The entry in `appMap` may be missing, hence the optional access
    // below.
    for (const app of [state.appMap[appId], ...Object.values(state.appGroupMap).flat()]) {
      if (app?.appId === appId) app.iconRealUrl = iconRealUrl;
    }
  }

  async function syncCorpApp(): Promise<void> {
    if (isSignedIn()) await request("workbench/syncCorpApp");
  }

  /** The local file of an icon that was fetched before. */
  const iconOf = ({ iconUrl, iconRealUrl }: WorkbenchApp) => fileInLocal(iconRealUrl) ?? state.iconMaps[iconUrl] ?? "";

  /** `withIcons`: also fetches missing icons, without waiting for them. */
  async function getWorkbenchApps(withIcons = false): Promise<void> {
    if (!isSignedIn()) return;
    const { code, data } = await request("workbench/getWorkbenchApps", {});
    // Somebody may have signed out meanwhile.
    if (code !== 0 || !isSignedIn()) return;
    const { appGroupList = [], groupAppMap = {}, commonAppList = [] } = data;
    const common = { groupId: COMMON_GROUP, name: t("常用应用"), isCommonApp: true };
    // The most used applications become a group of their own, placed first, unless the answer
    // already has a group under that id or there are none.
    const hasCommon = commonAppList.length > 0 && !groupAppMap[COMMON_GROUP];
    const groups = hasCommon ? [common, ...appGroupList] : appGroupList;
    const listed = Object.entries(hasCommon ? { ...groupAppMap, [COMMON_GROUP]: commonAppList } : groupAppMap);
    // Each application is copied for its group, because `groupId` differs between groups while
    // `tagId` is the same everywhere.
    const appGroupMap = Object.fromEntries(
      listed.map(([groupId, apps]) => [
        groupId,
        apps.map((app) => ({ ...app, groupId, tagId: app.appId, iconRealUrl: iconOf(app) })),
      ]),
    );
    SET_WORKBENCHAPPS({
      appGroupList: groups.flatMap((group): AppGroup[] => {
        // Groups without applications are dropped here, since there is no first one to take the
        // style from.
        const first = appGroupMap[group.groupId]?.[0];
        return first ? [{ ...group, groupType: first.customStyleType }] : [];
      }),
      appGroupMap,
      appMap: byId(appGroupMap),
    });
    // Going through `appMap` asks once for each application, even when it is listed in several
    // groups.
    if (withIcons) for (const app of Object.values(state.appMap)) updateWorkbenchIcon(app);
  }

  async function updateWorkbenchIcon({ appId, iconUrl, iconRealUrl }: Icon): Promise<void> {
    // An icon that was found is not looked up again. A lookup that found nothing stores an empty
    // string, which is falsy, so the next call tries once more.
    if (!iconUrl || state.iconMaps[iconUrl]) return;
    const icon = { appId, iconUrl, iconRealUrl: iconRealUrl || (await findLocalAvatarPath(iconUrl)) };
    UPDATE_ICON_MAP(icon);
    UPDATE_WORKBENCHAPPS_ICON(icon);
  }

  function SET_CORPAPPINFOMAP({ corpAppInfo }: { corpAppInfo: WorkbenchApp }): void {
    const menu = corpAppInfo.menu.map((item) => ({ ...item, value: item.url }));
    state.corpAppInfoMap[corpAppInfo.appId] = { ...corpAppInfo, menu, tagId: corpAppInfo.appId };
  }

  /** Also finds an application that the workbench does not list. Nothing when the organisation does not have it. */
  async function getCorpAppInfo({
    appId,
    isForeReload = false,
  }: {
    appId: AppId;
    isForeReload?: boolean;
  }): Promise<WorkbenchApp | undefined> {
    if (!appId || !isSignedIn()) return undefined;
    // A forced reload skips the stored entry but does not remove it, so it stays in place if the
    // request fails.
    if (!isForeReload && state.corpAppInfoMap[appId]) return state.corpAppInfoMap[appId];
    const { code, data } = await request("workbench/getCorpAppInfo", { appid: appId });
    if (code !== 0 || !isSignedIn()) return undefined;
    SET_CORPAPPINFOMAP({ corpAppInfo: { ...data, iconRealUrl: fileInLocal(data.iconRealUrl) ?? "" } });
    return state.corpAppInfoMap[appId];
  }

  /** Reads the application of the open conversation again, because it may have changed. */
  async function updateCurrAppInfo(): Promise<void> {
    // Without a current workbench this is null, and a tab without an application gives NaN. Both
    // are falsy, so no request is made.
    const appId = state.currentWorkbench && Number(state.currentTagMap[state.currentWorkbench]?.appId);
    if (appId) await getCorpAppInfo({ appId, isForeReload: true });
  }

  return {
    hasApps: computed(() => Object.keys(state.appMap).length > 0),
    getAppById: (appId: AppId): WorkbenchApp | undefined => state.appMap[appId],
    // Searches only the applications that were stored one by one, not the listed groups. One that
    // has not been looked up yet gives null.
    getAppByConversationId: (id: ConversationId): WorkbenchApp | null =>
      Object.values(state.corpAppInfoMap).find(({ conversationId }) => conversationId === id) ?? null,

    SET_WORKBENCHAPPS,
    UPDATE_ICON_MAP,
    UPDATE_WORKBENCHAPPS_ICON,
    SET_CORPAPPINFOMAP,

    getCorpAppInfo,
    updateCurrAppInfo,
    syncCorpApp,
    getWorkbenchApps,
    updateWorkbenchIcon,
    findLocalAvatarPath,
  };
}

/** Empty when there is no picture: views then draw their own. */
async function findLocalAvatarPath(iconUrl: string): Promise<string> {
  return fileInLocal(await fileCache.getAvatarFromCache(iconUrl, false)) ?? "";
}

/** Applications by id. One that is in several groups is taken from its own group, not from the most used ones. */
function byId({ [COMMON_GROUP]: common = [], ...others }: WorkbenchState["appGroupMap"]): WorkbenchState["appMap"] {
  // `fromEntries` lets the later entry win, so the common group has to come first. If application
  // 7 is in the common group and in another one, the object from the other group stays. An
  // application that is only in the common group is kept from there.
  return Object.fromEntries([...common, ...Object.values(others).flat()].map((app) => [app.appId, app]));
}
