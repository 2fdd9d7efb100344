import type { Launch, WorkbenchCommands } from "../../bridge/commands/workbench.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { AppId, WorkbenchApp, WorkbenchGroup } from "../../bridge/workbench.ts";
import { getConversationTypeByConversationId } from "../../common/conversationKind.ts";
import { i18n } from "../../common/translator.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { peopleCalled } from "../profile/webIds.ts";
import { signInFor, withTicket } from "../sites/tickets.ts";

export const workbench: Handlers<WorkbenchCommands> = {
  "workbench/getWorkbenchApps": (_, context) => {
    const appGroupList = context.organisation.rows<WorkbenchGroup>`
      SELECT id AS groupId, name FROM app_groups ORDER BY place`;
    const groupAppMap = Object.fromEntries(appGroupList.map(({ groupId }) => [groupId, appsOf(context, groupId)]));
    return { appGroupList, groupAppMap, commonAppList: [] };
  },

  "workbench/getCorpAppInfo": ({ appid }, { organisation }) => {
    const app = organisation.row<StoredApp>`
      SELECT id AS appId, agent AS appOpenId, name, description, icon AS iconUrl, home_url AS homeUrl
      FROM apps WHERE id = ${appid}`;
    if (!app) throw new Refusal(FAILED);
    return recordOf(app);
  },

  "workbench/checkOAuth": async ({ url }, context) => {
    const redirectUrl = await signInFor(context, url);
    return { needOAuth: redirectUrl !== "", redirectUrl };
  },

  "workbench/replaceUrl": ({ userId, url }, context) => {
    if (userId !== context.me) throw new Refusal(FAILED);
    return withTicket(context, url);
  },

  "workbench/checkLaunchCode": ({ launch_code }, context) => {
    const launch = context.organisation.row<{ kind: Launch["type"]; agent: number; accounts: string }>`
      SELECT kind, agent, accounts FROM launch_codes WHERE code = ${launch_code} AND runs_out > unixepoch()`;
    if (!launch) throw new Refusal(FAILED, i18n.t("链接已失效"));
    const accounts: string[] = JSON.parse(launch.accounts);
    const found = new Map(peopleCalled(context, accounts).map(({ given, found }) => [given, found as UserId]));
    const people = accounts.map((account) => ({ user_id: account, vid: found.get(account) ?? ("" as const) }));
    const [{ user_id, vid } = { user_id: "", vid: "" as const }] = people;
    return { type: launch.kind, vid, user_id, multi_users: people, agentid: String(launch.agent) };
  },

  /** Each answer is read from the organisation's file: there is nothing to catch up with. */
  "workbench/syncCorpApp": () => {},
};

type StoredApp = Pick<WorkbenchApp, "appId" | "appOpenId" | "name" | "description" | "iconUrl" | "homeUrl">;

const OWN_PICTURES: unknown[] = Object.values(WorkbenchAppId);

function appsOf({ organisation }: Context, group: number): WorkbenchApp[] {
  const apps = organisation.rows<StoredApp>`
    SELECT id AS appId, agent AS appOpenId, name, description, icon AS iconUrl, home_url AS homeUrl
    FROM apps WHERE app_group = ${group} ORDER BY place`;
  return apps.map(recordOf);
}

function recordOf(app: StoredApp): WorkbenchApp {
  return {
    ...app,
    appName: app.name,
    appType: OWN_PICTURES.includes(app.appId) ? 1 : 0,
    iconRealUrl: "",
    conversationId: conversationOf(app.appId),
    customStyleType: 0,
    customStyleInfo: { keyWord: [] },
    menu: [],
  };
}

/** Some applications are known by a kind of conversation of their own. */
function conversationOf(app: AppId): ConversationId {
  const own = `Y:${app}` as ConversationId;
  return getConversationTypeByConversationId(own) ? own : (`O:${app}` as ConversationId);
}
