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

/** Returning to an application that is open already does not count as a use, unless a page's script returns to it. */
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

/**
 * Reports that a chat was opened in the page of messages. For an application's chat that is a use of the application.
 */
export async function reportEnterApp(chat: Readonly<ConversationRecord>, source: OpenSource): Promise<void> {
  const appId = isAppConversation(chat) ? getAppIdFromAppConv(chat) : 0;
  const app = await useWorkbench().getCorpAppInfo({ appId });
  if (app) reportAppOpen(app, source);
  else latest = undefined;
}
