import { request } from "../../../../bridge/ipcBridge.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textsOf } from "./fields.ts";

/**
 * The address that an application has to sign. It is the page's, so a signature does not count for frames of other
 * sites.
 */
function signedAddress({ origin }: ScriptCall, { view }: ScriptHost): string | undefined {
  const url = view()?.currentUrl() ?? "";
  return URL.parse(url)?.origin === origin ? url : undefined;
}

/** Checks a page's signature. By "checkJsApi" the page learns which functions it may call then. */
export async function preVerifyJSAPI(call: ScriptCall, host: ScriptHost): Promise<ScriptAnswer> {
  const { verifyAppId, verifyTimestamp, verifyNonceStr, verifySignature, verifyJsApiList } = call.params;
  const url = signedAddress(call, host);
  if (!url) return ok();
  const { code, data } = await request("workbench/checkJsAPI", {
    appid: String(verifyAppId),
    timestamp: String(verifyTimestamp),
    noncestr: String(verifyNonceStr),
    url,
    signature: String(verifySignature),
    jsapilist: textsOf(verifyJsApiList),
  });
  if (code === 0) call.grant(data.jsAPIList ?? []);
  return ok();
}

export function checkJsApi({ params, mayCall }: ScriptCall): ScriptAnswer {
  return ok({ checkResult: Object.fromEntries(textsOf(params.jsApiList).map((name) => [name, mayCall(name)])) });
}

export async function agentConfig(call: ScriptCall, host: ScriptHost): Promise<ScriptAnswer> {
  const { agentid, corpid, timestamp, nonceStr, signature } = call.params;
  const url = signedAddress(call, host);
  if (!url) return failed();
  const { code, data } = await request("workbench/checkJsAppConf", {
    agentid: String(agentid),
    corpid: String(corpid),
    timestamp: String(timestamp),
    noncestr: String(nonceStr),
    url,
    signature: String(signature),
  });
  if (code !== 0) return failed();
  host.agents.remember(call.origin, data.appid);
  return ok();
}

/** Gives a ticket to the site that asks. Only the organisation's own sites get one. */
export async function exchangeST({ origin }: ScriptCall): Promise<ScriptAnswer | undefined> {
  const { code, data } = await request("workbench/exchangeSt", { url: origin });
  if (code !== 0) return undefined;
  const { userId: vid, st, deviceid, cst } = data;
  return ok({ err_code: 0, vid, st, deviceid, cst });
}
