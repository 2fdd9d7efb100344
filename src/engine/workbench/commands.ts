import type { Launch, SignedPage, WorkbenchCommands } from "../../bridge/commands/workbench.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { AppId } from "../../bridge/workbench.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { policy } from "../profile/policies.ts";
import { peopleCalled } from "../profile/webIds.ts";
import { countUse } from "../setting/organisation.ts";
import { signInFor, ticketFor, withTicket } from "../sites/tickets.ts";
import { appFor, appOfAgent } from "./apps.ts";
import { answerOf } from "./liveApps.ts";
import { fetchMedia, keepMedia } from "./media.ts";
import { appNews, listedApps } from "./news.ts";
import { isSignedWith } from "./signatures.ts";
import { sayAsApp } from "./speaking.ts";
import { mayUse } from "./users.ts";

export const workbench: Handlers<WorkbenchCommands> = {
  "workbench/getWorkbenchApps": (_, context) => listedApps(context),

  "workbench/getCorpAppInfo": ({ appid }, context) => appFor(context, appid),

  "workbench/getCorpAppInfoWithAgentId": ({ agentId }, context) => appFor(context, appOfAgent(context, agentId)),

  "workbench/checkJsAPI": ({ appid, jsapilist, ...page }, context) => {
    const { functions } = signingApp(context, Number(appid), page);
    const allowed: unknown[] = JSON.parse(functions);
    return { jsAPIList: jsapilist.filter((name) => allowed.includes(name)) };
  },

  "workbench/checkJsAppConf": ({ agentid, corpid, ...page }, context) => {
    const { organisation } = context;
    if (corpid !== policy(organisation, "home")) throw new Refusal(FAILED);
    const appid = appOfAgent(context, agentid);
    signingApp(context, appid, page);
    return { appid };
  },

  "workbench/exchangeSt": async ({ url }, context) => {
    const { st, cst, deviceid } = await ticketFor(context, url);
    return { userId: context.me, st, cst, deviceid };
  },

  "workbench/checkAgentUsersVisible": ({ userList, agentId }, context) => {
    const app = Number(agentId) === 0 ? undefined : appOfAgent(context, agentId); // 0: no particular application
    const people = new Map(peopleCalled(context, userList).map(({ given, found }) => [given, found as UserId]));
    const listOf = (account: string) => {
      const person = people.get(account);
      if (!person) return "invalid_list";
      return app === undefined || mayUse(context.organisation, person, app) ? "visible_list" : "invisible_list";
    };
    return { visible_list: [], invisible_list: [], invalid_list: [], ...Object.groupBy(userList, listOf) };
  },

  "workbench/jsApiUploadMedia": async ({ path }, context) => ({ mediaId: await keepMedia(context, path) }),

  "workbench/jsApiDownloadMedia": async ({ meidaId }, context) => ({ mediaId: await fetchMedia(context, meidaId) }),

  "workbench/reportAppClick": ({ isCommonApp }, { organisation }) =>
    organisation.commit((change) => countUse(change, isCommonApp ? "app/common" : "app/listed")),

  "workbench/reportAppEvent": (event, context) => {
    const { organisation, me } = context;
    const app = Number(event.appId);
    organisation.commit((change) => {
      if (!mayUse(change, me, app)) throw new Refusal(FAILED);
      if (event.eventType === 3) return countUse(change, `app/${app}`);
      const answer = answerOf(app, { change, person: me, key: event.key });
      if (!answer) throw new Refusal(FAILED);
      sayAsApp(change, app, [me], answer);
    });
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

  "workbench/syncCorpApp": (_, context) => {
    for (const push of appNews(context)) context.push(push);
  },
};

/** Checks the signature of a page. Only the application's server knows the secret for it. */
function signingApp({ organisation, me }: Context, app: AppId, page: SignedPage): { functions: string } {
  const found = organisation.row<{ secret: string; functions: string }>`
    SELECT secret, functions FROM apps WHERE id = ${app} AND secret <> ''`;
  if (!found || !isSignedWith(found.secret, page) || !mayUse(organisation, me, app)) throw new Refusal(FAILED);
  return found;
}
