import { request } from "../../../../bridge/ipcBridge.ts";
import type { WebPageRights } from "../../../../bridge/webView.ts";
import type { AppId } from "../../../../bridge/workbench.ts";
import { useWorkbench } from "../../../store/modules/Workbench.ts";

/** The application as which each site in a view has identified itself. */
export function createAgents(known: WebPageRights["agents"] = []) {
  const apps = new Map(known);
  let isWanted: Promise<boolean> | undefined;

  async function idOf(origin: string): Promise<number> {
    const appId = apps.get(origin);
    const app = appId === undefined ? undefined : await useWorkbench().getCorpAppInfo({ appId });
    return app?.appOpenId ?? 0;
  }

  return {
    known: () => [...apps],
    remember: (origin: string, app: AppId) => void apps.set(origin, app),
    /**
     * The engine's id of the application, or 0. Nothing when the organisation requires pages to identify themselves and
     * this one has not.
     */
    async idFor(origin: string): Promise<number | undefined> {
      isWanted ??= request("profile/getIsForceAgentConfig").then(
        ({ isForceAgentConfig }) => isForceAgentConfig === true,
      );
      return (await idOf(origin)) || ((await isWanted) ? undefined : 0);
    },
  };
}

export type Agents = ReturnType<typeof createAgents>;
