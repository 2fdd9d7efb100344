import { request } from "../../../bridge/ipcBridge.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { manifest } from "../../../common/manifest.ts";

const { version } = manifest;

/** The user agent by which web applications recognise the client. Nothing when the browser's own has to be used. */
export async function userAgentFor(hasSignIn: boolean, agency: string): Promise<string | undefined> {
  const { code, data } = await request("features/switch", { key: FeatureSwitchKey.useragentAddAgency });
  if (code !== 0) return undefined;
  const own = `${navigator.userAgent} kelvo/${version} qzlocal/1.0 dezaziduze/${version} MVDrive/2.0`;
  return [own, hasSignIn && "Quillet/1.0.0", data.data === true && `organization/${agency}`].filter(Boolean).join(" ");
}
