import type { WorkbenchApp, WorkbenchTag } from "../../bridge/workbench.ts";
import {
  checkOutLinkOauth,
  closeWritten,
  isForPhones,
  leavesClient,
  openBrowser,
  tellForPhones,
} from "../lib/browserWindows.ts";
import { tellFailure } from "../lib/links/clicks.ts";
import { $permission } from "../lib/permission/permission.ts";
import { OpenSource, reportAppClick, reportAppOpen } from "./appReports.ts";
import { useWorkbench } from "./modules/Workbench.ts";
import { addressOf, buildTag, isConversationTag, isMeetingTag, isWebTag } from "./modules/workbench/tags.ts";

export { buildTag };

/** Opens an application in a tab of the workbench in this window. */
export async function onAppClick(
  app: WorkbenchApp | WorkbenchTag,
  source: OpenSource = OpenSource.workbench,
): Promise<void> {
  const tag = buildTag(app);
  reportAppClick(tag);
  reportAppOpen(tag, source);
  if (leavesClient(addressOf(tag))) return openOutside(tag);
  if (isMeetingTag(tag) && !(await canOpenMeeting())) return;
  if (isForPhones(addressOf(tag))) return tellForPhones();
  const { currentWorkbench: type, workbenchTagsMap, setCurrTag } = useWorkbench();
  if (!type) return void (await openBrowser({ tag }));
  // Only scripts may lead an open tab to another address, because the person may have typed something there.
  const open =
    source === OpenSource.jsApi ? undefined : workbenchTagsMap[type]?.find(({ tagId }) => tagId === tag.tagId);
  if (!setCurrTag({ type, tag: open ?? tag })) closeWritten(tag);
}

/** Opens an application in a browser window, if it has a page or conversation. */
export async function onAppDbClick(app: WorkbenchApp | WorkbenchTag): Promise<void> {
  const tag = buildTag(app);
  const isOutside = leavesClient(addressOf(tag));
  if (!isOutside && !isWebTag(tag) && !isConversationTag(tag)) return onAppClick(tag);
  reportAppClick(tag);
  if (isOutside) await openOutside(tag);
  else await openBrowser({ tag, url: addressOf(tag) });
}

const openOutside = (tag: WorkbenchTag) => checkOutLinkOauth(addressOf(tag)).catch(tellFailure);

/** If meetings are not allowed, the person is told why. */
async function canOpenMeeting(): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const { ACTION, CODE, checkPermission } = $permission;
  checkPermission({ action: ACTION.meeting }, ({ code }) => resolve(code === CODE.success));
  return promise;
}
