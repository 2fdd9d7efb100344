import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";

export async function setClipboardData({ params: { data } }: ScriptCall): Promise<ScriptAnswer> {
  if (data === undefined || data === null) return failed();
  await ipcInvoke("write_clipboard", String(data));
  return ok();
}

/**
 * The clipboard may contain a password, so the person has to allow reading it, except for the organisation's own sites.
 */
export async function getClipboardData({ origin }: ScriptCall, { view }: ScriptHost): Promise<ScriptAnswer> {
  if (!(await view()?.mayUse(origin, "clipboard-read"))) return failed();
  const data = await ipcInvoke("read_clipboard");
  return data ? ok({ data }) : failed();
}
