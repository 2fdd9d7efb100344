import type { WorkbenchApp, WorkbenchTag } from "../../../../bridge/workbench.ts";
import { WorkbenchAppId } from "../../../../common/workbench.ts";
import { t } from "../../../lib/translator.ts";

type Tag = Partial<WorkbenchTag>;

/** The tab of an application. A key figure with an address of its own opens in a tab beside the application's. */
export function buildTag(app: WorkbenchApp | WorkbenchTag, keyFigure?: { jumpUrl: string }): WorkbenchTag {
  const { tagId = app.appId!, ...tag } = app;
  if (!app.customStyleType || !keyFigure?.jumpUrl) return { ...tag, tagId };
  return { ...tag, subApp: { ...keyFigure }, tagId: `${app.appId}$&&$${keyFigure.jumpUrl}` };
}

/** The first tab of a workbench: the application that the organisation has put there, else the list of all. */
export function homeTagOf(app?: WorkbenchApp): WorkbenchTag {
  const { KELVOAPPHome } = WorkbenchAppId;
  if (app) return { ...app, tagId: app.appId, isAppHome: true };
  return { tagId: KELVOAPPHome, appId: KELVOAPPHome, appName: t("工作台"), isAppHome: true };
}

/** Empty for a tab that is no web page. */
export const addressOf = ({ subApp, homeUrl }: Tag): string => subApp?.jumpUrl || homeUrl || "";

/** Adds parameters that a web page passes to the application it opens. */
export function extendedAddress(homeUrl: string, further: string): string {
  return homeUrl && further ? `${homeUrl}${homeUrl.includes("?") ? "" : "?"}${further}` : homeUrl;
}

export const isLocalHomeTag = ({ isAppHome, appId }: Tag): boolean =>
  Boolean(isAppHome) && appId === WorkbenchAppId.KELVOAPPHome;

export const isMeetingTag = ({ appId }: Tag): boolean => Number(appId) === WorkbenchAppId.KELVOMeetingAppId;

export const isWebTag = (tag: Tag): boolean => addressOf(tag) !== "";

/** An application that is used through its conversation. */
export const isConversationTag = (tag: Tag): boolean => !isWebTag(tag) && !tag.isAppHome && !isMeetingTag(tag);
