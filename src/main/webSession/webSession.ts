import type { ShellWebSession } from "../../shell/webSession.ts";
import { runCallSpec } from "../callSpec.ts";
import type { AskInWindow } from "../dialogWindow.ts";
import type { NativeBridge } from "../nativeBridge.ts";
import { openExternal } from "../openExternal.ts";
import type { RequestTable } from "../requestTable.ts";
import { createClicks } from "./clicks.ts";
import { injectCookies } from "./cookies.ts";
import { createPagePermissions } from "./permissions.ts";
import { accountFor, proxyFor } from "./proxy.ts";
import { createJudge } from "./requests.ts";
import { Tickets } from "./tickets.ts";

interface Surroundings {
  table: RequestTable;
  session: ShellWebSession;
  bridge: Pick<NativeBridge, "addonInvoke" | "onPageCommand" | "writeMainLog">;
  ask: AskInWindow;
}

/** Serves what all web pages in the client share: cookies, storage, permissions and the proxy. */
export function serveWebSession({ table, session, bridge, ask }: Surroundings): void {
  const { addonInvoke: invoke, writeMainLog: log } = bridge;
  const tickets = new Tickets(invoke);
  const spendClick = createClicks();
  bridge.onPageCommand("workbench/replaceUrl", ({ userId }, answer) => tickets.keep(userId, answer));

  const { realAddress, ...judges } = createJudge({
    invoke,
    tickets,
    setCookies: session.setCookies,
    openOutside: openExternal,
    isTrusted,
    spendClick,
    log,
  });
  async function isTrusted(origin: string): Promise<boolean> {
    if (tickets.isOwn(origin)) return true;
    const { code, data } = await invoke("workbench/getWorkbenchApps");
    const apps = code === 0 ? Object.values(data.groupAppMap).flat() : [];
    const homes = await Promise.all(apps.map(({ homeUrl }) => realAddress(homeUrl)));
    return homes.some((home) => URL.parse(home)?.origin === origin);
  }

  const permissions = createPagePermissions({
    ask,
    inSight: session.inSight,
    isTrusted,
  });

  async function proxy() {
    const set = proxyFor((await invoke("setting/getProxyInfo")).data);
    const rules = set.mode === "server" ? `${set.scheme}://${set.host}:${set.port}` : "";
    log(`[sessionProxy] set proxy proxyRules:${rules} mode:${set.mode}`);
    return set;
  }
  const renewProxy = async () => session.setProxy(await proxy());
  bridge.onPageCommand("setting/setProxy", renewProxy);
  bridge.onPageCommand("setting/getProxyInfo", renewProxy); // a page sends this when the proxy of the engine has changed

  session.serve({
    ...judges,
    async proxyAccount(origin) {
      log("[sessionProxy] login auth proxy");
      return accountFor((await invoke("setting/getProxyInfo")).data, origin);
    },
    mayUse: permissions.mayUse,
    visitEnded: permissions.endVisit,
    proxy,
  });

  function clear(): Promise<void> {
    tickets.clear();
    return session.clear();
  }

  const manager = {
    clearDefaultStorageData: clear,
    injectCookies: (cookies: unknown) => injectCookies(session, cookies, log),
  };

  table.answer({
    may_web_page: ({ window }, view, origin, use) => permissions.mayUse({ window, view, origin, permissions: [use] }),
    spend_web_click: (_, view, uses) => spendClick(view, uses),
    invoke_session_manager: (_, spec) => runCallSpec(manager, spec),
    logoutUser: () => {
      clear().catch((error) => log(`[webSession] something of web pages is left: ${error}`));
      return true;
    },
  });
}
