/** Sets the applications in the workbench, whatever the organisation really has. */
import type { Page } from "playwright-core";
import type { ConversationId } from "../src/bridge/ids.ts";
import type { WorkbenchApp } from "../src/bridge/workbench.ts";
import { ask } from "./engine.ts";

export type OfferedApp = Partial<WorkbenchApp> & { appName: string };

/**
 * The groups by name, in their order. The name "" stands for the most used applications. Each application's id is its
 * position among all of them.
 */
export async function offer(page: Page, groups: Record<string, OfferedApp[]>): Promise<void> {
  let appId = 500;
  const lists = Object.entries(groups).map(([name, apps], at) => ({
    group: { groupId: at + 1, name },
    apps: apps.map((app) => ({ ...recordOf(++appId), ...app })),
  }));
  const others = lists.filter(({ group }) => group.name);
  const data = {
    appGroupList: others.map(({ group }) => group),
    groupAppMap: Object.fromEntries(others.map(({ group, apps }) => [group.groupId, apps])),
    commonAppList: lists.find(({ group }) => !group.name)?.apps ?? [],
  };
  await ask(page, "debug/disturb", { command: "workbench/getWorkbenchApps", code: 0, data });
}

function recordOf(appId: number): Omit<WorkbenchApp, "appName"> {
  return {
    appId,
    appOpenId: 3_000_000 + appId,
    name: "",
    description: "",
    appType: 0,
    iconUrl: "",
    iconRealUrl: "",
    homeUrl: "",
    conversationId: `O:${appId}` as ConversationId,
    customStyleType: 0,
    customStyleInfo: { keyWord: [] },
    menu: [],
  };
}

export const named = (...names: string[]): OfferedApp[] => names.map((appName) => ({ appName }));
