/*
 * Keeps the proxy settings of this installation and finds the proxy that the environment names.
 * The password is stored encrypted under `sealedPassword` and decrypted again when the settings
 * are read; an empty one is stored as it is. "No proxy" is "none" in the command but an empty
 * `proxyType` in the store.
 */
import type { ProxySettings, ProxyType, SettingCommands } from "../../bridge/commands/setting.ts";
import type { Handlers } from "../context.ts";
import { recall, remember } from "../profile/facts.ts";
import { decryptSecret, encryptSecret } from "./vault.ts";

/**
 * Leaving out `proxyPassword` makes the compiler reject code that would store it in plain text.
 */
export interface StoredProxy extends Omit<ProxySettings, "proxyPassword"> {
  proxyType: "" | ProxyType;
  sealedPassword: string;
}

type ProxyCommand = "setting/getProxyInfo" | "setting/setProxy" | "settings/getSystemBrowserProxy";

const NO_PROXY: StoredProxy = {
  proxyType: "",
  proxyUseBrowser: false,
  proxyServerAddress: "",
  proxyServerPort: 0,
  proxyAccount: "",
  sealedPassword: "",
  proxyIm: true,
  proxyInnerBrowser: true,
  proxyVoip: true,
};

export const proxy: Handlers<Pick<SettingCommands, ProxyCommand>> = {
  "setting/getProxyInfo": (_, { installation, dataDir, log }) => {
    // Taking `sealedPassword` out keeps it from the answer, which spreads `stored`.
    const { sealedPassword, ...stored } = recall(installation, "proxy") ?? NO_PROXY;
    let proxyPassword = "";
    try {
      if (sealedPassword) proxyPassword = decryptSecret(dataDir, sealedPassword);
    } catch {
      // The other settings are still returned, with an empty password.
      log.note(3, "[engine] the proxy's password cannot be read any more: its key has gone");
    }
    return {
      ...stored,
      proxyPassword,
      proxyHasSmartProxy: false,
      proxySamrtServerAddress: "",
      proxySmartServerPort: 0,
      proxyHeaderSmartProxyFlag: "",
    };
  },

  "setting/setProxy": ({ proxyType, proxyPassword, ...settings }, { installation, dataDir }) =>
    remember(installation, "proxy", {
      ...settings,
      proxyType: proxyType === "none" ? "" : proxyType,
      sealedPassword: proxyPassword && encryptSecret(dataDir, proxyPassword),
    }),

  "settings/getSystemBrowserProxy": () => systemProxy(process.env),
};

/** The proxy from the environment, which browsers use where the desktop has no setting. */
export function systemProxy(env: NodeJS.ProcessEnv): { ip: string; port: number } {
  const { https_proxy, HTTPS_PROXY, http_proxy, HTTP_PROXY } = env;
  // `||` also passes over variables that are set but empty. The https ones come first.
  const named = https_proxy || HTTPS_PROXY || http_proxy || HTTP_PROXY || "";
  // Values such as "proxy:3128" have no scheme, and "proxy:" would be read as one.
  const address = URL.parse(named.includes("://") ? named : `http://${named}`);
  if (!address) return { ip: "", port: 0 };
  return { ip: address.hostname, port: Number(address.port) || (address.protocol === "https:" ? 443 : 80) };
}
