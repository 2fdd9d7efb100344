/*
 * Opens an application of the workbench by the agent id that a page gives. Some ids are handled by
 * the client itself and are tried first: the drive's programs, the meeting and the assistant. The
 * rest are looked up by a request, then opened in place of the page or handed on as an event.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import type { AppId } from "../../../../bridge/workbench.ts";
import { WorkbenchAgentId, WorkbenchAppId } from "../../../../common/workbench.ts";
import { caboraIpc } from "../../../lib/drive/caboraIpc.ts";
import { Event } from "../../../lib/event.ts";
import { useCabora } from "../../../store/modules/Cabora.ts";
import { useWorkbench } from "../../../store/modules/Workbench.ts";
import { extendedAddress } from "../../../store/modules/workbench/tags.ts";
import { onAppClick } from "../../../store/openingApps.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";

const DRIVE = new Map<number, () => Promise<unknown>>([
  [WorkbenchAgentId.notaro, caboraIpc.openNotaro],
  [WorkbenchAgentId.cabora, caboraIpc.openCabora],
]);

const notFound = () => failed("app not found");

/** Opens an application in place of the page, or as the workbench does. */
export async function openEnterpriseApp({ params, isThere }: ScriptCall, host: ScriptHost): Promise<ScriptAnswer> {
  const agentId = Number.parseInt(textOf(params.agentid), 10);
  if (!textOf(params.agentid)) return failed("params_empty");
  const workbench = useWorkbench();
  // The search for the meeting application below needs the list, so it is loaded once if it is
  // missing.
  if (!workbench.hasApps) await workbench.getWorkbenchApps();

  const openDrive = DRIVE.get(agentId);
  if (openDrive) {
    if (!useCabora().shouldShowCaboraApp) return notFound();
    await openDrive();
    return ok();
  }
  const meeting = workbench.getAppById(WorkbenchAppId.KELVOMeetingAppId);
  // If the workbench does not list the meeting application, its id goes on to the request like an
  // ordinary one.
  if (agentId === WorkbenchAgentId.meeting && meeting) {
    await onAppClick(meeting);
    return ok();
  }

  // Later spreads win, so `webviewOption` comes from the host even if the page has sent a field of
  // that name.
  const open = (app: { appId?: AppId }) =>
    Event.$emit("jsOpenEnterpriseApp", { ...params, ...app, webviewOption: host.option });
  if (agentId === WorkbenchAgentId.assistant) {
    open({});
    return ok();
  }

  const { code, data } = await request("workbench/getCorpAppInfoWithAgentId", { agentId });
  if (code !== 0) return notFound();
  const { appId, homeUrl } = data;
  // Without a home address there is nothing to load here, so the event is used even when the page
  // asked for its own window.
  if (params.open_type === "current_window" && homeUrl) {
    if (!isThere()) return failed(); // the person may be writing in the next page by now
    await host.loadUrl(extendedAddress(homeUrl, textOf(params.extended_param)));
  } else open({ appId });
  return ok();
}
