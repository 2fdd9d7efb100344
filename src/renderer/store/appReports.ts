import type { ConversationRecord } from "../../bridge/conversation.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { WorkbenchTag } from "../../bridge/workbench.ts";
import type { ValueOf } from "../../common/valueOf.ts";
import { COMMON_GROUP, WorkbenchAppId } from "../../common/workbench.ts";
import { getAppIdFromAppConv, isAppConversation } from "../lib/conversation/rules.ts";
import { useWorkbench } from "./modules/Workbench.ts";
import { isConversationTag } from "./modules/workbench/tags.ts";

// The organisation counts how its applications are used.

/** Where an application was opened from. */
export const OpenSource = { workbench: 1, message: 2, search: 3, jsApi: 4 } as const;
export type OpenSource = ValueOf<typeof OpenSource>;

type App = Partial<Omit<WorkbenchTag, "tagId">>;

let latest: { appId: App["appId"]; source: OpenSource } | undefined;

export function reportAppClick({ appId, groupId }: App): void {
  if (appId) request("workbench/reportAppClick", { isCommonApp: Number(groupId) === COMMON_GROUP ? 1 : 0 });
}

/** Going back to what was open is no new use, unless a page's script does it. */
export function reportAppOpen(app: App, source: OpenSource = OpenSource.workbench): void {
  const { appId } = app;
  if (!appId) return;
  if (source !== OpenSource.jsApi) {
    if (latest?.appId === appId && latest.source === source) return;
    latest = { appId, source };
  }
  if (appId === WorkbenchAppId.KELVOAPPHome) return;
  const landingType = isConversationTag(app) ? 1 : 2;
  request("workbench/reportAppEvent", { eventType: 3, appId: Number(appId), landingType });
}

/** A chat opens among the messages. That of an application is a use of it. */
export async function reportEnterApp(chat: Readonly<ConversationRecord>, source: OpenSource): Promise<void> {
  const appId = isAppConversation(chat) ? getAppIdFromAppConv(chat) : 0;
  const app = await useWorkbench().getCorpAppInfo({ appId });
  if (app) reportAppOpen(app, source);
  else latest = undefined;
}
