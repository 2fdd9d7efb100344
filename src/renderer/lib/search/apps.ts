/*
 * Joins the applications that the engine finds with matching ones from the workbench map.
 * `searchWorkbench` first gets conversation ids, then loads those conversations and hands them to
 * `filterAppsInAll`, which appends the map's missing applications as rows built by
 * `conversationOfApp`.
 */
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { AppId, WorkbenchApp } from "../../../bridge/workbench.ts";
import { inTime } from "../../../common/inTime.ts";
import { loadKeySearch } from "../conversation/peopleKeys.ts";
import { ipcGetAppConversationsByIds } from "../conversation/requests.ts";
import { getConversationTypeByConversationId, getCorpAppConversationIdFromAppId } from "../conversation/rules.ts";
import { requestInTime } from "../requestInTime.ts";
import { MOST, withoutRepeats } from "./merging.ts";

export type AppMap = Record<AppId, WorkbenchApp>;

/** Adds applications of the workbench without messages, which the engine's search leaves out. */
export async function filterAppsInAll(
  found: readonly ConversationInRow[],
  keyword: string,
  appMap: AppMap,
): Promise<ConversationInRow[]> {
  const isWhole = found.some(({ creatorId }) => creatorId === "0"); // the engine has searched all applications
  // Numbers and texts never match in a `Set`, so ids are turned into strings here and in the
  // filter below.
  const known = new Set(found.map(({ creatorId }) => String(creatorId)));
  const isCalled = await loadKeySearch();
  const missing = Object.values(appMap)
    .filter(({ appId }) => !isWhole && !known.has(String(appId)))
    .filter(({ appName, storedName = "" }) => isCalled(`${appName} ${storedName}`, keyword))
    .sort((one, other) => one.appId - other.appId);
  // A found row may have an empty `creatorId`, which `known` cannot match to its application. The
  // conversation id then removes the copy, and the found row wins because it comes first: with O:2
  // found that way and applications 1, 2 and 3 matching, the result is O:2, O:1, O:3.
  return withoutRepeats([...found, ...missing.map(conversationOfApp)]);
}

function conversationOfApp(app: WorkbenchApp): ConversationInRow {
  const conversationId = getCorpAppConversationIdFromAppId(app.appId)!;
  const { appOpenId, appName, iconUrl, iconRealUrl } = app;
  return {
    conversationId,
    conversationType: getConversationTypeByConversationId(conversationId),
    name: appName,
    appInfo: { appId: String(app.appId), appOpenId, appName, iconUrl, iconRealUrl },
    creatorId: String(app.appId) as UserId,
    isDefaultName: false,
    titleIdList: [],
    memberList: [],
    count: 0,
    flag: 0,
    externalType: "none",
    isNotInConversation: false,
  };
}

/** Searches only the workbench. Without an answer of the engine, the applications known here are searched. */
export async function searchWorkbench(keyword: string, appMap: AppMap): Promise<Answer> {
  const { code, data } = await requestInTime("conversation/search", {
    searchType: "workbench",
    keyword,
    appConversationCount: MOST,
  });
  const ids = code === 0 ? (data.applicationConversationIdList ?? []) : [];
  // Without ids there is no second request, and the empty list is no failure. A missing answer to
  // the second request is one, which `!found` reports below.
  const found = ids.length > 0 ? await inTime(ipcGetAppConversationsByIds(ids, "workbench")) : [];
  return { hasFailed: code !== 0 || !found, apps: await filterAppsInAll(found ?? [], keyword, appMap) };
}

interface Answer {
  hasFailed: boolean;
  apps: ConversationInRow[];
}
