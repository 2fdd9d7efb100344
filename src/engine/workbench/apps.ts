import type { AppId, AppMenuItem, WorkbenchApp } from "../../bridge/workbench.ts";
import { i18n } from "../../common/translator.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import { type Form, list, number, record, text } from "../forms.ts";
import { liveApps } from "./liveApps.ts";
import { conversationOf } from "./speaking.ts";

type Asked = Pick<Context, "organisation" | "me">;

interface StoredApp {
  id: AppId;
  agent: number;
  app_group: number;
  name: string;
  storedName: string;
  description: string;
  icon: string;
  home_url: string;
  style: WorkbenchApp["customStyleType"];
  menu: string;
  figures: string;
}

export interface ListedApp {
  group: number;
  app: WorkbenchApp;
}

const OWN_PICTURES: unknown[] = Object.values(WorkbenchAppId);

/** Applications that this person may see, in the order of the workbench. */
export function appsOf(asked: Asked): ListedApp[] {
  return storedApps(asked, null).map((app) => ({ group: app.app_group, app: recordOf(asked, app) }));
}

/** The application. Throws if this person may not use it. */
export function appFor(asked: Asked, id: AppId | string): WorkbenchApp {
  const [app] = storedApps(asked, Number(id));
  if (!app) throw new Refusal(FAILED);
  return recordOf(asked, app);
}

function storedApps({ organisation, me }: Asked, wanted: AppId | null): StoredApp[] {
  return organisation.rows<StoredApp>`
    SELECT apps.id, agent, app_group, app_name(apps.id, name) AS name, name AS storedName, description, icon, home_url, style, menu, (
      SELECT json_group_array(json_object('key', label, 'value', value, 'jumpUrl', address) ORDER BY place)
      FROM app_figures WHERE app_figures.app = apps.id) AS figures
    FROM app_users JOIN apps ON apps.id = app
    WHERE person = ${me} AND (${wanted} IS NULL OR app = ${wanted}) ORDER BY place, apps.id`;
}

/** Applications that the person has pinned, in their order. */
export function chosenApps({ organisation, me }: Asked): AppId[] {
  const chosen = organisation.rows<{ app: AppId }>`SELECT app FROM common_apps WHERE person = ${me} ORDER BY place`;
  return chosen.map(({ app }) => app);
}

/** The application that web pages know by this number. */
export function appOfAgent({ organisation }: Pick<Asked, "organisation">, agent: number | string): AppId {
  const app = organisation.row<{ id: AppId }>`SELECT id FROM apps WHERE agent = ${Number(agent)}`;
  if (!app) throw new Refusal(FAILED, i18n.t("找不到此应用"));
  return app.id;
}

function recordOf({ organisation, me }: Asked, app: StoredApp): WorkbenchApp {
  return {
    appId: app.id,
    appOpenId: app.agent,
    appName: app.name,
    name: app.name,
    storedName: app.storedName,
    description: app.description,
    appType: OWN_PICTURES.includes(app.id) ? 1 : 0,
    iconUrl: app.icon,
    iconRealUrl: "",
    homeUrl: app.home_url,
    conversationId: conversationOf(app.id),
    customStyleType: app.style,
    customStyleInfo: { keyWord: liveApps[app.id]?.figures?.(organisation, me) ?? JSON.parse(app.figures) },
    menu: menuIn(app.menu),
  };
}

const menuItem = (below: Form<AppMenuItem[]>): Form<AppMenuItem> =>
  record({ name: text(), type: number, url: text(), key: text(), subButtons: below });

/** A menu has two levels. */
const menu = list(menuItem(list(menuItem(() => []))));

/** The menu of an application. Empty if the application has stored something invalid. */
export function menuIn(stored: string): AppMenuItem[] {
  try {
    return menu(JSON.parse(stored));
  } catch {
    return [];
  }
}
