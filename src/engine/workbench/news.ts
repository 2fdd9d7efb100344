import { createHash } from "node:crypto";
import type { WorkbenchCommands } from "../../bridge/commands/workbench.ts";
import type { WorkbenchGroup } from "../../bridge/workbench.ts";
import type { Context } from "../context.ts";
import type { Push } from "../events.ts";
import { appsOf, chosenApps } from "./apps.ts";
import { tabAppFor, webWorkbenchFor } from "./tabs.ts";

type Listed = WorkbenchCommands["workbench/getWorkbenchApps"]["data"];

/**
 * Applications of this person. From now on the client is told when they change. The list may have a change before its
 * event is heard. The client is told then too, because who asked for the list may not do all that follows from it.
 */
export function listedApps(context: Context): Listed {
  for (const push of appNews(context)) context.push(push);
  const listed = currentApps(context);
  context.session.seenApps ??= fingerprintOf(context, listed);
  return listed;
}

/** Returns the changes since the client was last told. Nothing if it has never asked. */
export function appNews(context: Context): Push[] {
  const { session } = context;
  if (!session.userId || session.seenApps === undefined) return [];
  const current = fingerprintOf(context, currentApps(context));
  if (session.seenApps === current) return [];
  session.seenApps = current;
  return [{ eventName: "workbench/appChange", eventData: {} }];
}

function currentApps(context: Context): Listed {
  const appGroupList = context.organisation.rows<WorkbenchGroup>`
    SELECT id AS groupId, name FROM app_groups ORDER BY place, id`;
  const listed = appsOf(context);
  const byGroup = Map.groupBy(listed, ({ group }) => group);
  const byId = new Map(listed.map(({ app }) => [app.appId, app]));
  return {
    appGroupList,
    groupAppMap: Object.fromEntries(
      appGroupList.map(({ groupId }) => [groupId, (byGroup.get(groupId) ?? []).map(({ app }) => app)]),
    ),
    commonAppList: chosenApps(context).flatMap((id) => byId.get(id) ?? []),
  };
}

function fingerprintOf(context: Context, listed: Listed): string {
  const known = [listed, tabAppFor(context), webWorkbenchFor(context)];
  return createHash("sha256").update(JSON.stringify(known)).digest("base64url");
}
